import { Container, Inject, Service } from '../../core/dependencyInjection';
import { ignoreError } from '../../core/ignoreError';
import { whileBusy } from '../../core/whileBusy';
import { OnlineTaskCategory } from '../onlineTaskCategory';
import type { Sql } from '../repository/sql';
import { WebService } from '../webservice/webservice';
import { OnlineTasks } from './onlineTasks';

/** Saves failed calls at the back-end, where people can look at them. These are requests that the app has given up. */
@Service()
export class FailedCalls {
  @Inject(() => OnlineTasks) private readonly onlineTasks!: OnlineTasks;
  @Inject(() => WebService) private readonly webService!: WebService;

  constructor() {
    Container.fillInjectionsOf(this);
  }

  /**
   * Resolves when the call is recorded on the device. It is then sent, and repeated until it succeeds.
   *
   * @param statements are written in the same transaction
   */
  async saveFailedWebserviceCall(
    serviceName: string,
    methodName: string,
    requestParams: unknown,
    statements?: readonly Sql[],
  ): Promise<void> {
    const { result } = await this.onlineTasks.recordAndTry(
      OnlineTaskCategory.CATEGORY_FAILEDWEBSERVICE,
      { serviceName, methodName, requestParams },
      () =>
        whileBusy(false, () =>
          this.webService.saveFailedWebserviceCall(serviceName, methodName, requestParams),
        ),
      { statements },
    );
    result.catch(ignoreError);
  }
}

import { Container, Inject, Service } from '../../core/dependencyInjection';
import { ignoreError } from '../../core/ignoreError';
import { whileBusy } from '../../core/whileBusy';
import { OnlineTaskCategory } from '../onlineTaskCategory';
import type { Sql } from '../repository/sql';
import { WebService } from '../webservice/webservice';
import { OnlineTasks } from './onlineTasks';

/** What the back-end refuses for good goes where it keeps failed calls, for people to look at. */
@Service()
export class FailedCalls {
  @Inject(() => OnlineTasks) private readonly onlineTasks!: OnlineTasks;
  @Inject(() => WebService) private readonly webService!: WebService;

  constructor() {
    Container.fillInjectionsOf(this);
  }

  /**
   * Completes when the call is recorded on the device; its way to the back-end goes on from there.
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

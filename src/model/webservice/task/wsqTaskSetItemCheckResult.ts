import { Container } from '../../../core/dependencyInjection';
import { api } from '../api';
import { WebService } from '../webservice';
import { createReportTaskClass, TaskType } from './wsqTask';

/** Reports the result of a check of the device itself. */
export class SetItemCheckResultTask extends createReportTaskClass(
  TaskType.SetItemCheckResult,
  api.ItemCheck.SetItemCheckResultList,
) {
  static create(...check: Parameters<WebService['_genSetItemCheckResultData']>): SetItemCheckResultTask {
    return new SetItemCheckResultTask({
      params: Container.get(WebService)._genSetItemCheckResultData(...check),
    });
  }
}

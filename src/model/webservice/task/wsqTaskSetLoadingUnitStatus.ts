import { Container } from '../../../core/dependencyInjection';
import { api } from '../api';
import { WebService } from '../webservice';
import { createReportTaskClass, type Task, TaskType } from './wsqTask';

/** Reports the location and the state of swap bodies, trailers and other loading units. */
export class SetLoadingUnitStatusTask extends createReportTaskClass(
  TaskType.SetLoadingUnitStatus,
  api.LoadingUnit.SetLoadingStatusUnit,
) {
  static create(...units: Parameters<WebService['_genSetLoadingUnitStatusData']>): SetLoadingUnitStatusTask {
    return new SetLoadingUnitStatusTask({
      params: Container.get(WebService)._genSetLoadingUnitStatusData(...units),
    });
  }

  override async execute(): Promise<void> {
    if (this.parameters.params.Reqdata.LoadingUnitElementList.length) await super.execute();
  }

  override getParts(): Task[] {
    return this.divide('LoadingUnitElementList');
  }
}

/*
 * Builds a report task whose body is the item list made by the web service's request builder; an
 * empty list is never sent.
 */
import { Container } from '../../../core/dependencyInjection';
import { api } from '../api';
import { WebService } from '../webservice';
import { createReportTaskClass, type Task, TaskType } from './wsqTask';

/** Reports statuses of keys, devices and other items. */
export class SetMiscItemStatusTask extends createReportTaskClass(
  TaskType.SetMiscItemStatus,
  api.ItemStatus.SetMiscItemStatusList,
) {
  static create(...items: Parameters<WebService['_genSetMiscItemStatusData']>): SetMiscItemStatusTask {
    return new SetMiscItemStatusTask({
      params: Container.get(WebService)._genSetMiscItemStatusData(...items),
    });
  }

  /**
   * An empty list resolves here without reaching the inherited `execute`, so no request goes out.
   */
  override async execute(): Promise<void> {
    if (this.parameters.params.Reqdata.ItemStatusList.length) await super.execute();
  }

  override getParts(): Task[] {
    return this.divide('ItemStatusList');
  }
}

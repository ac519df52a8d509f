import { api } from '../api';
import { driverEventRequest } from '../requests/archiveEntries';
import { createReportTaskClass, TaskType } from './wsqTask';

/** Sends an event that the driver adds to the tachograph archive, even in training mode. */
export class InsertDriverEventTask extends createReportTaskClass(
  TaskType.InsertDriverEvent,
  api.Ddd.InsertDriverEvent,
  'DriverEvents',
) {
  static create(...event: Parameters<typeof driverEventRequest>): InsertDriverEventTask {
    return new InsertDriverEventTask({ params: driverEventRequest(...event) });
  }

  override executeTrainingMode(): Promise<void> {
    return this.execute();
  }
}

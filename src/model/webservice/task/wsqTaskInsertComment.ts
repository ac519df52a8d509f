import { api } from '../api';
import { commentRequest } from '../requests/archiveEntries';
import { createReportTaskClass, TaskType } from './wsqTask';

/** Sends the driver's comment on an entry of the tachograph archive, even in training mode. */
export class InsertCommentTask extends createReportTaskClass(
  TaskType.InsertComment,
  api.Ddd.InsertComment,
  'Comments',
) {
  static create(...comment: Parameters<typeof commentRequest>): InsertCommentTask {
    return new InsertCommentTask({ params: commentRequest(...comment) });
  }

  override executeTrainingMode(): Promise<void> {
    return this.execute();
  }
}

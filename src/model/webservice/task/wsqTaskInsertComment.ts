import { api } from '../api';
import { commentRequest } from '../requests/archiveEntries';
import { reportTask, TaskType } from './wsqTask';

/** What the driver says about an entry of the tachograph archive. It is sent in training mode, too. */
export class InsertCommentTask extends reportTask(TaskType.InsertComment, api.Ddd.InsertComment, 'Comments') {
  static create(...comment: Parameters<typeof commentRequest>): InsertCommentTask {
    return new InsertCommentTask({ params: commentRequest(...comment) });
  }

  override executeTrainingMode(): Promise<void> {
    return this.execute();
  }
}

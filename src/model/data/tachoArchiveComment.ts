import type { DateTime } from '../../core/date';
import { JSONProperty } from '../../core/json';
import { archiveTime, TachoArchiveRecord } from './tachoArchiveRecord';

/** A file attached to a comment. */
export class TachoArchiveCommentDocument extends TachoArchiveRecord {
  commentId = 0;
  content = '';
  fileHash = '';
  fileName = '';
  fileType = '';
  id = 0;
  @archiveTime() timestamp!: DateTime;
}

/** A comment on an activity, instruction, special activity or violation. */
export class TachoArchiveComment extends TachoArchiveRecord {
  activityHash = '';
  deletedByUser = '';
  @JSONProperty([TachoArchiveCommentDocument]) documentList: TachoArchiveCommentDocument[] = [];
  hash = '';
  instructionHash = '';
  specialActivityHash = '';
  subject = '';
  text = '';
  /** The author. */
  user = '';
  violationHash = '';
  @archiveTime() deletedTime!: DateTime;
  @archiveTime() timestamp!: DateTime;
}

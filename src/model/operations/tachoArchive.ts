import { type DateTime, moment } from '../../core/date';
import type { Image } from '../data/image';
import type { TachoArchiveLog } from '../data/tachoArchiveLog';
import type { Model } from '../model';
import { OnlineTaskCategory } from '../sending/onlineTaskCategory';
import type { TachoArchiveLogData } from '../webservice/operations/tachoArchive';
import { InsertCommentTask } from '../webservice/task/wsqTaskInsertComment';
import { InsertDriverEventTask } from '../webservice/task/wsqTaskInsertDriverEvent';
import { SetInstructionStatusTask } from '../webservice/task/wsqTaskSetInstructionStatus';
import type { OfDriver } from './driverRequests';

export interface ArchiveRequest {
  /** Only new instructions count. */
  updateOnly: boolean;
  /** ISO 8601, like `toTime`. */
  fromTime?: string | null;
  toTime?: string | null;
}

export interface ItemCommentRequest {
  type: string;
  itemHash: string;
  /** Stands for the hash of an organizer task. */
  itemId?: string | number;
}

/** Where the archive keeps each kind of entry that can be commented on. */
const itemLists: Partial<Record<string, Exclude<keyof TachoArchiveLog, 'commentList' | 'faultList'>>> = {
  instruction: 'instructionList',
  violation: 'violationList',
  organizerTask: 'organizerTaskList',
  specialActivity: 'specialActivitiesList',
  event: 'eventList',
  driverEvent: 'driverEventList',
};

/** What the back-end keeps of the driver's tachograph, and what he says about it. */
export const tachoArchive = {
  /** With both times, the archive holds nothing else afterwards. */
  getTachoArchiveLog(updateOnly: boolean, fromTime?: string | null, toTime?: string | null): Promise<void> {
    const category = OnlineTaskCategory.CATEGORY_TACHO_ARCHIVE_LOG;
    return this._requestOfDriver(category, { updateOnly, fromTime, toTime }, (request) =>
      this._fetchTachoArchiveLog(request),
    );
  },

  async _fetchTachoArchiveLog(request: ArchiveRequest & OfDriver): Promise<void> {
    const { no, updateOnly, fromTime, toTime } = request;
    const log = await this.webService.getTachoArchiveLog(updateOnly, no, fromTime, toTime);
    if (!this._isDriver(no)) return;
    await this._confirmInstructions(log);
    const isComplete = !updateOnly && !!fromTime && !!toTime;
    if (log || !updateOnly) await this.registration.saveTachoArchiveLogData(log, isComplete);
    this.router.routeTo('tachoArchiveUpdateInstructions');
  },

  /** Tells the back-end which instructions have arrived for the first time. */
  async _confirmInstructions(log?: TachoArchiveLogData): Promise<void> {
    const time = moment();
    const received = (log?.instructionList ?? []).filter(
      ({ receivedTimestamp }) => !receivedTimestamp.isValid(),
    );
    if (received.length === 0) return;
    for (const instruction of received)
      Object.assign(instruction, { status: 'RECEIVED', receivedTimestamp: time });
    await this.sendSetInstructionStatus(
      received.map(({ hash }) => hash),
      'RECEIVED',
      time,
    );
  },

  getTachoArchiveComments(commentHashes: string[]): Promise<void> {
    const category = OnlineTaskCategory.CATEGORY_TACHO_ARCHIVE_COMMENT;
    return this._requestOfDriver(category, { commentHashes }, (request) =>
      this._fetchTachoArchiveComments(request),
    );
  },

  async _fetchTachoArchiveComments({
    no,
    commentHashes,
  }: { commentHashes: string[] } & OfDriver): Promise<void> {
    const log = await this.webService.getTachoArchiveComments(commentHashes);
    if (log && this._isDriver(no)) await this.registration.saveTachoArchiveLogData(log);
  },

  getTachoArchiveCommentsForItem(type: string, itemHash: string, itemId?: string | number): Promise<void> {
    const category = OnlineTaskCategory.CATEGORY_TACHO_ARCHIVE_ITEM_COMMENT;
    return this._requestOfDriver(category, { type, itemHash, itemId }, (request) =>
      this._fetchTachoArchiveItemComments(request),
    );
  },

  async _fetchTachoArchiveItemComments(request: ItemCommentRequest & OfDriver): Promise<void> {
    const { no, type, itemHash, itemId } = request;
    const answer = await this.webService.getTachoArchiveCommentsForItem(type, itemHash, itemId);
    if (!this._isDriver(no)) return;
    const log = this.updateCommentHashesForItem(type, itemHash, itemId, answer);
    // Comments on an entry that is gone belong to nothing.
    if (log !== answer) await this.registration.saveTachoArchiveLogData(log);
  },

  /** Adds the entry that the comments are on, which now names them; without it the answer stays as it is. */
  updateCommentHashesForItem(
    type: string,
    itemHash: string,
    itemId: string | number | undefined,
    answer?: TachoArchiveLogData,
  ): TachoArchiveLogData | undefined {
    const list = itemLists[type];
    const hash = type === 'organizerTask' ? String(itemId) : itemHash;
    const stored = list && this.registration.getDriver().tachoArchiveLog?.[list];
    const item = stored?.find((entry) => entry.hash === hash)?.clone();
    if (!list || !item || !answer?.commentList) return answer;
    item.commentHashes = answer.commentList.map((comment) => comment.hash);
    return { ...answer, [list]: [item] };
  },

  /** @param signature of the driver, as it is drawn */
  sendSetInstructionStatus(
    hashes: string[],
    status: string,
    time: DateTime,
    signature?: string | null,
  ): Promise<void> {
    return this.webserviceQueue.enqueue(SetInstructionStatusTask.create(hashes, status, time, signature));
  },

  sendInsertDriverEvent(
    type: string,
    description: string,
    shortDescription: string,
    text: string,
    time: DateTime,
    driverNo: string,
    driverCardNo: string,
    vehicleRegNo: string,
    commentText: string,
    images?: readonly Image[] | null,
  ): Promise<void> {
    const task = InsertDriverEventTask.create(
      type,
      description,
      shortDescription,
      text,
      time,
      driverNo,
      driverCardNo,
      vehicleRegNo,
      commentText,
      images,
      this.geoModule.currentPosition(),
    );
    return this.webserviceQueue.enqueue(task);
  },

  /** @param subject a kind of entry; an organizer task is named by its id, the others by their hash */
  sendInsertComment(
    subject: string,
    hash: string,
    id: string | number | null | undefined,
    text: string,
    images?: readonly Image[] | null,
  ): Promise<void> {
    const position = this.geoModule.currentPosition();
    return this.webserviceQueue.enqueue(InsertCommentTask.create(subject, hash, id, text, images, position));
  },
} satisfies ThisType<Model>;

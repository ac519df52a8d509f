import { type DateTime, moment } from '../../core/date';
import { Container, Inject, Service } from '../../core/dependencyInjection';
import { Router } from '../../core/router';
import { whileBusy } from '../../core/whileBusy';
import type { Image } from '../data/image';
import type { TachoArchiveLog } from '../data/tachoArchiveLog';
import { OnlineTaskCategory } from '../onlineTaskCategory';
import { GeoModule } from '../positions/geoModule';
import { Registration } from '../registration/registration';
import { OnlineTasks } from '../sending/onlineTasks';
import { WebserviceQueue } from '../sending/webserviceQueue';
import type { TachoArchiveLogData } from '../webservice/operations/tachoArchiveOperations';
import type { DriverEvent } from '../webservice/requests/archiveEntries';
import { InsertCommentTask } from '../webservice/task/wsqTaskInsertComment';
import { InsertDriverEventTask } from '../webservice/task/wsqTaskInsertDriverEvent';
import { SetInstructionStatusTask } from '../webservice/task/wsqTaskSetInstructionStatus';
import { WebService } from '../webservice/webservice';
import { TaskTimers } from './taskTimers';

export interface ArchiveRequest {
  /** Whether to fetch only new instructions. */
  updateOnly: boolean;
  /** ISO 8601, like `toTime`. */
  fromTime?: string | null;
  toTime?: string | null;
}

export interface ItemCommentRequest {
  type: string;
  itemHash: string;
  /** The id of an organizer task, which is used instead of the hash. */
  itemId?: string | number;
}

/** The lists of the archive whose entries can have comments, by the type of the entry. */
const itemLists: Partial<Record<string, Exclude<keyof TachoArchiveLog, 'commentList' | 'faultList'>>> = {
  instruction: 'instructionList',
  violation: 'violationList',
  organizerTask: 'organizerTaskList',
  specialActivity: 'specialActivitiesList',
  event: 'eventList',
  driverEvent: 'driverEventList',
};

/** A request that is about one driver. */
export interface DriverRequest {
  no: string;
}

/**
 * Fetches the registered driver's tachograph archive and licence checks from the back-end, and sends what the driver
 * enters about them.
 */
@Service()
export class TachoArchive {
  @Inject(() => WebService) private readonly webService!: WebService;
  @Inject(() => Registration) private readonly registration!: Registration;
  @Inject(() => Router) private readonly router!: Router;
  @Inject(() => WebserviceQueue) private readonly webserviceQueue!: WebserviceQueue;
  @Inject(() => GeoModule) private readonly geoModule!: GeoModule;
  @Inject(() => TaskTimers) private readonly taskTimers!: TaskTimers;
  @Inject(() => OnlineTasks) private readonly onlineTasks!: OnlineTasks;

  constructor() {
    Container.fillInjectionsOf(this);
  }

  /**
   * Fetches the archive. If both times are given and `updateOnly` is false, the answer replaces everything that is
   * stored.
   */
  getTachoArchiveLog(updateOnly: boolean, fromTime?: string | null, toTime?: string | null): Promise<void> {
    const category = OnlineTaskCategory.CATEGORY_TACHO_ARCHIVE_LOG;
    return this.requestForDriver(category, { updateOnly, fromTime, toTime }, (request) =>
      this.fetchTachoArchiveLog(request),
    );
  }

  async fetchTachoArchiveLog(request: ArchiveRequest & DriverRequest): Promise<void> {
    const { no, updateOnly, fromTime, toTime } = request;
    const log = await this.webService.getTachoArchiveLog(updateOnly, no, fromTime, toTime);
    if (!this.isDriver(no)) return;
    this.registration.keepInstructionMarks(log?.instructionList);
    await this.confirmInstructions(log);
    const isComplete = !updateOnly && !!fromTime && !!toTime;
    if (log || !updateOnly) await this.registration.saveTachoArchiveLogData(log, isComplete);
    this.router.routeTo('tachoArchiveUpdateInstructions');
  }

  /** Confirms the instructions that have arrived for the first time. */
  private async confirmInstructions(log?: TachoArchiveLogData): Promise<void> {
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
  }

  getTachoArchiveComments(commentHashes: string[]): Promise<void> {
    const category = OnlineTaskCategory.CATEGORY_TACHO_ARCHIVE_COMMENT;
    return this.requestForDriver(category, { commentHashes }, (request) =>
      this.fetchTachoArchiveComments(request),
    );
  }

  async fetchTachoArchiveComments({
    no,
    commentHashes,
  }: { commentHashes: string[] } & DriverRequest): Promise<void> {
    const log = await this.webService.getTachoArchiveComments(commentHashes);
    if (log && this.isDriver(no)) await this.registration.saveTachoArchiveLogData(log);
  }

  getTachoArchiveCommentsForItem(type: string, itemHash: string, itemId?: string | number): Promise<void> {
    const category = OnlineTaskCategory.CATEGORY_TACHO_ARCHIVE_ITEM_COMMENT;
    return this.requestForDriver(category, { type, itemHash, itemId }, (request) =>
      this.fetchTachoArchiveItemComments(request),
    );
  }

  async fetchTachoArchiveItemComments(request: ItemCommentRequest & DriverRequest): Promise<void> {
    const { no, type, itemHash, itemId } = request;
    const answer = await this.webService.getTachoArchiveCommentsForItem(type, itemHash, itemId);
    if (!this.isDriver(no)) return;
    const log = this.updateCommentHashesForItem(type, itemHash, itemId, answer);
    // Ignores comments on an entry that no longer exists.
    if (log !== answer) await this.registration.saveTachoArchiveLogData(log);
  }

  /**
   * Returns the answer together with the entry to which its comments belong, because this entry has to contain the
   * hashes of the comments. Returns the answer unchanged if no such entry is stored.
   */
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
  }

  /** @param signature the driver's signature, as it was drawn */
  sendSetInstructionStatus(
    hashes: string[],
    status: string,
    time: DateTime,
    signature?: string | null,
  ): Promise<void> {
    return this.webserviceQueue.enqueue(SetInstructionStatusTask.create(hashes, status, time, signature));
  }

  sendDriverEvent(event: DriverEvent, commentText: string, images?: readonly Image[] | null): Promise<void> {
    const position = this.geoModule.currentPosition();
    return this.webserviceQueue.enqueue(InsertDriverEventTask.report(event, commentText, images, position));
  }

  /** Does the same as `sendDriverEvent`, for other apps of the family, which pass the values in this order. */
  sendInsertDriverEvent(
    type: string,
    description: string,
    shortDescription: string,
    text: string,
    timestamp: DateTime,
    driverNo: string,
    driverCardNumber: string,
    vehicleRegistrationNumber: string,
    commentText: string,
    images?: readonly Image[] | null,
  ): Promise<void> {
    const descriptions = { type, description, shortDescription, text, timestamp };
    const event = { ...descriptions, driverNo, driverCardNumber, vehicleRegistrationNumber };
    return this.sendDriverEvent(event, commentText, images);
  }

  /** @param subject the type of the entry; organizer tasks are identified by `id`, all others by `hash` */
  sendInsertComment(
    subject: string,
    hash: string,
    id: string | number | null | undefined,
    text: string,
    images?: readonly Image[] | null,
  ): Promise<void> {
    const position = this.geoModule.currentPosition();
    return this.webserviceQueue.enqueue(InsertCommentTask.create(subject, hash, id, text, images, position));
  }

  /** Returns the back-end's data of the driver whose licence has an NFC tag with this number. */
  driverLicenseCheck(serialNumber: string): ReturnType<WebService['driverLicenseCheck']> {
    const registration = this.registration.getRegistration();
    return whileBusy(false, () => this.webService.driverLicenseCheck(serialNumber, registration));
  }

  /** Asks the back-end when the driver has to show the licence next. */
  checkDriverLicenseTask(): Promise<void> {
    return this.requestForDriver(OnlineTaskCategory.CATEGORY_DRIVER_LICENSE, {}, (request) =>
      this.fetchDriverLicenseTask(request),
    );
  }

  async fetchDriverLicenseTask({ no }: DriverRequest): Promise<void> {
    const task = await this.webService.getDriverLicenseCheckTask(no);
    if (this.isDriver(no)) await this.registration.saveDriverLicenseCheckData(task);
    this.taskTimers.getNextDueDateForDriverLicenseCheck();
  }

  /**
   * Sends a request about the registered driver. It is repeated until it succeeds, or until another driver is
   * registered.
   */
  private async requestForDriver<Request extends object>(
    category: OnlineTaskCategory,
    request: Request,
    fetch: (request: Request & DriverRequest) => Promise<void>,
  ): Promise<void> {
    const no = this.registration.getDriverId();
    if (!no) return;
    const parameters = { ...request, no };
    const options = { replace: true, hasNewData: true };
    await whileBusy(false, () =>
      this.onlineTasks.tryUntilDone(category, parameters, () => fetch(parameters), options),
    );
  }

  /** Whether this driver is still registered. That may have changed before the back-end answered. */
  isDriver(no: string): boolean {
    return no === this.registration.getDriverId();
  }
}

/*
 * Asks the back-end for tours and sends it commands that reroute, activate or complete them. Where
 * the answer is to be merged, a method builds an `ask` function, and `fetchTours` sends the
 * driver's work if required, asks, matches the answer with the stored tours, decides on the
 * differences, saves, and returns a copy. `requestDataByRefId` runs this sequence itself, because
 * it needs extra steps between matching and saving. Other methods return the web service's answer
 * unmerged, and moving processes goes through the `WebserviceQueue`.
 */
import { moment } from '../../core/date';
import { Container, Inject, Service } from '../../core/dependencyInjection';
import { hasEntries } from '../../core/fields';
import { ignoreError } from '../../core/ignoreError';
import { listOf, type OneOrMore } from '../../core/oneOrMore';
import { whileBusy } from '../../core/whileBusy';
import { MdSettings } from '../../masterData/mdSettings';
import type { ComObject } from '../data/comObject';
import { GroupageSet } from '../data/groupage/groupageSet';
import { parentsOf, withDescendants } from '../data/groupage/removing';
import type { Task } from '../data/groupage/taskTypes';
import { OrderState } from '../data/orderState';
import { GroupageDataAddRepositoryMeta } from '../data/task/groupageDataAddRepositoryMeta';
import type { Transaction } from '../data/task/transaction';
import { forLevels } from '../data/taskLevel';
import { WorkTransmission } from '../driverWork/workTransmission';
import { Registration } from '../registration/registration';
import { WebserviceQueue } from '../sending/webserviceQueue';
import { StoredTexts } from '../storedTexts';
import { GroupageCache } from '../tourData/groupageCache';
import type { TourUpdate } from '../webservice/operations/tourOperations';
import type { UnitSearch } from '../webservice/operations/tourSearchOperations';
import { RerouteProcessTask } from '../webservice/task/wsqTaskRerouteProcess';
import type { Checkpoints, TourOptions } from '../webservice/tourRequest';
import { WebService } from '../webservice/webservice';
import { GroupageDataRequestMeta, requestOf } from './tourMerge/groupageDataRequestMeta';
import { type SaveOptions, TourMerging } from './tourMerging';

/**
 * One object serves two readers: the web service takes the tour options from it, and
 * `TourMerging.save` the save options. It may be null, so it is read with `?.`.
 */
export type RequestOptions = (TourOptions & SaveOptions) | null;

/**
 * Holds what differs between the requests that share `fetchTours`.
 */
interface TourRequest {
  sync?: boolean;
  /**
   * Whether the driver's work is sent before the back-end is asked. With "ifPossible", the back-end is asked even if
   * sending fails.
   */
  report?: 'first' | 'ifPossible';
  /**
   * A function rather than a promise, so that the request does not start before the driver's work
   * has been sent. A plain `GroupageSet` is later wrapped by `asUpdate`.
   */
  ask(): Promise<GroupageSet | TourUpdate>;
  /** Whether the driver has asked for the tour. */
  isPreload?: boolean;
  /**
   * Only handed on to `match`.
   */
  isOrderManagement?: boolean;
  /**
   * Wins over the value of the same name in `options`, which is used only if this one is null or
   * undefined.
   */
  noAcknowledgeStatus?: boolean;
  options?: SaveOptions | null;
}

/**
 * Returns whether the driver's work is sent before a search. Without that, a package that the driver has just added
 * could be found as another package. This cannot happen with `online`, because the answer is not stored.
 */
const reportFor = (online?: boolean) => (online ? undefined : 'ifPossible');

/**
 * Serves both as the interface name sent to the back-end and as the value compared with to set
 * `isOrderManagement`, so the two cannot drift apart.
 */
const ORDER_MANAGEMENT = 'OrderManagementProcessing';

/**
 * Lets an answer that only adds or changes tasks take the same path as a full update. The other
 * three entries share one empty set, so a task added to one of them would appear in all three.
 */
export function asUpdate(update: GroupageSet): TourUpdate {
  const none = new GroupageSet();
  return { update, delete: none, reroute: none, statusSync: none };
}

/**
 * Requests tours for the driver or a screen. Most answers are merged into the stored tours, and returned as copies
 * without deleted tasks.
 */
@Service()
export class TourRequests {
  /**
   * The classes are given as functions, so that each is looked up only when its function is
   * called. The fields have no initial value here; the constructor has them filled.
   */
  @Inject(() => WebService) private readonly webService!: WebService;
  @Inject(() => Registration) private readonly registration!: Registration;
  @Inject(() => MdSettings) private readonly mdSettings!: MdSettings;
  @Inject(() => WorkTransmission) private readonly workTransmission!: WorkTransmission;
  /**
   * Its steps build on one another: `match` returns the set that `decide` and then `save` work on.
   */
  @Inject(() => TourMerging) private readonly tourMerging!: TourMerging;
  @Inject(() => WebserviceQueue) private readonly webserviceQueue!: WebserviceQueue;
  @Inject(() => StoredTexts) private readonly texts!: StoredTexts;
  /**
   * Only `endMissing` needs it, to find what the device has at a checkpoint.
   */
  @Inject(() => GroupageCache) private readonly groupageCache!: GroupageCache;

  constructor() {
    Container.fillInjectionsOf(this);
  }

  /**
   * With `online` set, `report` is undefined, so the back-end is asked at once. Otherwise, the
   * driver's work is sent first, but a failure there does not stop the search.
   */
  requestInventoryByConsigneeShipmentNo(
    sync: boolean,
    numbers: OneOrMore<string>,
    online?: boolean,
  ): Promise<GroupageSet> {
    const ask = () => this.webService.getInventoryByConsigneeShipmentNo(numbers);
    return this.fetchTours({ sync, report: reportFor(online), ask, options: { online } });
  }

  requestInventoryByRefIdLabel(
    sync: boolean,
    labels: OneOrMore<string>,
    online?: boolean,
  ): Promise<GroupageSet> {
    const ask = () => this.webService.getInventoryByRefIdLabel(labels);
    return this.fetchTours({ sync, report: reportFor(online), ask, options: { online } });
  }

  requestInventoryListByComObjects(sync: boolean, online?: boolean, retoure?: boolean): Promise<GroupageSet> {
    // The same object goes to the web service and to `save`. The addressee is read now, not after
    // the driver's work has been sent.
    const options = { online, comObj: this.registration.getHubComObj(), retoure };
    return this.fetchTours({
      sync,
      report: reportFor(online),
      ask: () => this.webService.getInventoryListByComObjects(options),
      options,
    });
  }

  /** Requests the whole tour of the device. */
  requestGroupageServerData(
    sync = false,
    isTourTransfer = false,
    checkpoints?: Checkpoints,
    isForTomorrow = false,
    options?: RequestOptions,
  ): Promise<GroupageSet> {
    const isInUse = this.mdSettings.getSettings('core.groupage.useOrderManagementInterface');
    // The setting outranks the caller: if it is on, `interface: 'OrderData'` in the options still
    // gives 'OrderManagementProcessing'. If it is off, the caller's interface counts, and
    // 'OrderData' is used when none is given.
    const name = isInUse ? ORDER_MANAGEMENT : (options?.interface ?? 'OrderData');
    // `interface` comes after the spread, so the name chosen above replaces the one in `options`.
    // Spreading null or undefined adds nothing.
    const ask = () =>
      this.webService.getGroupageData(
        true,
        this.registration.getDeviceId(),
        checkpoints,
        isTourTransfer,
        { ...options, interface: name },
        isForTomorrow,
      );
    // Of the caller's options, only `noAcknowledgeStatus` is passed on for merging; `save` gets no
    // options here. The flag for order management follows the name, so it is also set when the
    // caller chose that interface without the setting.
    return this.fetchTours({
      sync,
      report: 'first',
      ask,
      isPreload: true,
      isOrderManagement: name === ORDER_MANAGEMENT,
      noAcknowledgeStatus: options?.noAcknowledgeStatus,
    });
  }

  requestCheckpointGroupageServerData(
    sync: boolean,
    checkpoints: Checkpoints | undefined,
    isTourTransfer: boolean,
    options?: RequestOptions,
  ): Promise<GroupageSet> {
    // The registration is read when the request is made, so a change that takes place while the
    // driver's work is being sent is included.
    const ask = () =>
      this.webService.getGroupageDataForComObjAndCheckpoint(
        checkpoints,
        isTourTransfer,
        this.registration.getRegistration(),
        options,
      );
    return this.fetchTours({ sync, report: 'first', ask, isPreload: true, options });
  }

  requestDataByRefIdLabelsAndState(
    sync: boolean,
    level: string,
    completeLevel: string,
    labels: OneOrMore<string>,
    checkpoint?: string | null,
    options?: RequestOptions,
    isPreload = false,
    isAdHoc = false,
  ): Promise<GroupageSet> {
    const ask = () =>
      this.webService.getGroupageServiceByRefIdLabelsAndState(
        level,
        completeLevel,
        labels,
        checkpoint,
        options,
        isAdHoc,
      );
    // `isPreload` only influences `decide`, while `isAdHoc` only reaches the web service. Neither
    // is derived from the other.
    return this.fetchTours({ sync, report: 'first', ask, isPreload, options });
  }

  requestDataByUnitIds(
    ids: readonly string[],
    search?: UnitSearch,
    options?: RequestOptions,
    sync = false,
  ): Promise<GroupageSet> {
    const ask = () => this.webService.getGroupageServiceByUnitIds(ids, search, options);
    // Without a `search`, this counts as a preload, as `!undefined` is true; only `adhoc: true`
    // turns it off.
    return this.fetchTours({ sync, report: 'first', ask, isPreload: !search?.adhoc, options });
  }

  requestDataByUnitRefIdLabelAndComObj(
    sync: boolean,
    label: string,
    checkpoint?: Checkpoints,
    options?: RequestOptions,
  ): Promise<GroupageSet> {
    const ask = () =>
      this.webService.getGroupageDataForUnitRefIdLabelAndComObj(
        label,
        checkpoint,
        this.registration.getRegistration(),
        options,
      );
    // Unlike the other preloads, this one goes on if the driver's work cannot be sent.
    return this.fetchTours({ sync, report: 'ifPossible', ask, isPreload: true, options });
  }

  /**
   * Runs a request from sending the driver's work to the merged copy. A rejection in any step
   * reaches the caller, except for the failed sending that 'ifPossible' allows.
   */
  private async fetchTours(request: TourRequest): Promise<GroupageSet> {
    const { sync, report, isPreload, isOrderManagement, options } = request;
    const ask = async () => {
      // Without `report`, nothing is sent, and awaiting undefined simply goes on. With 'first', a
      // rejection ends `ask` here, so the back-end is never asked while the driver's work is
      // unsent.
      const reporting = report && this.workTransmission.report();
      // With "ifPossible", a refusal is ignored: it pauses the queue for minutes, and the driver is waiting at the
      // ramp.
      await (report === 'ifPossible' ? reporting?.catch(ignoreError) : reporting);
      return request.ask();
    };
    const merge = async (answer: GroupageSet | TourUpdate) => {
      const update = answer instanceof GroupageSet ? asUpdate(answer) : answer;
      const set = this.tourMerging.match(update, { isOrderManagement });
      // `??` lets an explicit false in the request win: false there and true in `options` gives
      // false, whereas undefined there gives true.
      const noAcknowledgeStatus = request.noAcknowledgeStatus ?? options?.noAcknowledgeStatus;
      this.tourMerging.decide(set, isPreload, noAcknowledgeStatus);
      // Awaited before the copy is made, so that a failed save rejects and the caller does not get
      // tours that were not stored.
      await this.tourMerging.save(set, options);
      return set.clone(true);
    };
    return whileBusy(sync, () => this.tourMerging.ask(ask, merge));
  }

  /** Requests a tour that the back-end makes from a template. It is not stored. */
  async requestCompleteRepOrderByTemplate(
    templateId: number | string,
    delayInMinutes?: number | null,
    sync = false,
  ): Promise<GroupageSet> {
    const settings = this.mdSettings.getSettings('core.masterData.reducedRepOrders');
    // If sending the driver's work fails, the template is not requested. The answer bypasses
    // `TourMerging`, so the stored tours stay as they are.
    return whileBusy(sync, async () => {
      await this.workTransmission.report();
      return this.webService.getCompleteRepOrder(
        templateId,
        settings.fillUserNameForRepOrderTemplates ? this.registration.getUserName() : undefined,
        settings.skipDeviceUserRestrictionsForRepOrderTemplates,
        delayInMinutes,
      );
    });
  }

  sendRetourOrder(sync: boolean, statusValue: string, comObj?: ComObject | null): Promise<GroupageSet> {
    // Falls back to the hub only for null or undefined; any given object is used, whatever it
    // contains.
    const addressee = comObj ?? this.registration.getHubComObj();
    return whileBusy(sync, () => this.webService.sendRetourOrder(statusValue, addressee));
  }

  completeRetourOrder(
    sync: boolean,
    statusValue: string,
    processLabel: string,
    comObj?: ComObject | null,
  ): Promise<GroupageSet> {
    // Here `hasEntries` decides whether the given addressee counts, which is a different test from
    // the one in `sendRetourOrder`.
    const addressee = hasEntries(comObj) ? comObj : this.registration.getHubComObj();
    return whileBusy(sync, () => this.webService.completeRetourOrder(statusValue, processLabel, addressee));
  }

  requestProcessesForPreloading(
    sync: boolean,
    checkpoints?: Checkpoints,
    options?: TourOptions | null,
    comObjs?: readonly ComObject[] | null,
  ): Promise<GroupageSet> {
    // Passes the registration service itself, not the result of `getRegistration()`. The driver's
    // work is not sent first, and the answer is not merged.
    return whileBusy(sync, () =>
      this.webService.getAvailableProcessesForPreloading(this.registration, checkpoints, options, comObjs),
    );
  }

  /** Moves stops to another addressee. */
  rerouteGroupageService(
    sync: boolean,
    stops: readonly Transaction[],
    comObj: ComObject | null,
  ): Promise<GroupageSet> {
    // The time is taken when the request is made, as `moment()` stands inside the function.
    return whileBusy(sync, () => this.webService.rerouteGroupageService(stops, comObj, moment()));
  }

  /**
   * Moves tours to this device. Returns the ids of the moved ones, or false if the device has no registered addressee.
   */
  requestRerouteProcessToTour(
    labels: OneOrMore<string>,
    comObjTypes?: readonly string[],
  ): Promise<string[] | false> {
    return this.rerouteProcesses(this.registration.getComObj(), false, labels, comObjTypes);
  }

  /**
   * Moves tours back to the back-end.
   *
   * @param useTaskIds whether `ids` are ids of tasks; otherwise, they are labels of tours
   */
  requestRerouteProcessToServer(
    ids: OneOrMore<string>,
    comObjTypes?: readonly string[],
    useTaskIds = false,
  ): Promise<string[] | false> {
    const { rerouteComObj } = this.registration.getRegistration();
    return this.rerouteProcesses(rerouteComObj, useTaskIds, ids, comObjTypes);
  }

  /**
   * Shared by both directions; they differ in the addressee and in whether `ids` are ids of tasks.
   * Callers must compare the result with false: an empty list means that the task was queued but
   * no ids came back.
   */
  private async rerouteProcesses(
    comObj: ComObject | null | undefined,
    useTaskIds: boolean,
    ids: OneOrMore<string>,
    comObjTypes?: readonly string[],
  ): Promise<string[] | false> {
    // Covers a missing addressee as well as an invalid one. Nothing is queued then.
    if (!comObj?.valid) return false;
    const task = RerouteProcessTask.create(comObj, useTaskIds, listOf(ids), comObjTypes);
    return this.webserviceQueue.enqueue(task, true);
  }

  /**
   * The parameter type is taken from the web service's method, so a change there applies here too.
   */
  rerouteUnassignedDataForProcess(
    request: Parameters<WebService['rerouteUnassignedDataForProcess']>[0],
  ): Promise<string> {
    return this.webService.rerouteUnassignedDataForProcess(request);
  }

  /**
   * Calls the web service directly, without `whileBusy` and without sending the driver's work
   * first.
   */
  requestActivateProcessForTransfer(
    _unused: unknown,
    labels: OneOrMore<string>,
    isTour?: boolean,
    options?: TourOptions | null,
  ): Promise<void> {
    return this.webService.activateProcessForTransfer(listOf(labels), isTour, options);
  }

  requestDeactivateProcessForTransfer(
    _unused: unknown,
    labels: OneOrMore<string>,
    isTour?: boolean,
    options?: TourOptions | null,
  ): Promise<void> {
    return this.webService.deactivateProcessForTransfer(listOf(labels), isTour, options);
  }

  /** Replaces the tasks of the device at a checkpoint by those of the back-end. The driver's work on them is kept. */
  async requestDataByRefId(
    sync: boolean,
    level: string,
    refId: string,
    checkpoint: string,
    options?: RequestOptions,
  ): Promise<GroupageSet> {
    // As with 'first', a failure to send the driver's work stops the request. Otherwise, the
    // answer could lack that work.
    const ask = async () => {
      await this.workTransmission.report();
      const lastTime = await this.texts.load('lastRequestTimeTour');
      return this.webService.getGroupageServiceByRefId(level, refId, checkpoint, options, lastTime);
    };
    const merge = async (answer: GroupageSet) => {
      // Must come before `endMissing`: compared with an empty answer, every task that the back-end
      // knows at the checkpoint would count as missing and be marked as deleted.
      if (answer.getItemCount() === 0) return answer;
      const set = this.tourMerging.match(asUpdate(answer));
      set.forEachItem((task) => {
        const request = requestOf(task);
        // Leaves tasks alone that are new to the device or that the answer does not ask to add.
        if (request.isLocallyUnkown || !request.addRequested) return;
        // Set before `decide` runs, so that tasks the device already has are replaced even if they
        // look unchanged.
        request.updateUnchangedTask = true;
        // The driver is notified up to and including ACCEPTED; only a later state makes the change
        // silent.
        request.silentUpdate = task.currentStatus.orderState > OrderState.ACCEPTED;
      });
      this.tourMerging.decide(set, false, options?.noAcknowledgeStatus);
      // Runs after `decide`, so that the added deletions are not matched or decided on, and before
      // `save`, so that they are stored.
      this.endMissing(set, answer, checkpoint);
      await this.tourMerging.save(set, options);
      return set.clone(true);
    };
    return whileBusy(sync, () => this.tourMerging.ask(ask, merge));
  }

  /**
   * Adds tasks to an update and marks them as deleted: the tasks that the device has at a checkpoint, but the back-end
   * no longer has.
   */
  private endMissing(set: GroupageSet, answer: GroupageSet, checkpoint: string): void {
    // Built from the answer, not from the merged set, because only the answer tells what the
    // back-end still has.
    const known = answer.getIdMap();
    // A task is not missing if the answer has another version of it: `decide` has already chosen between the versions.
    const groups = forLevels(
      (level) => new Set(Array.from(answer[level]() as readonly Task[], ({ taskGroupId }) => taskGroupId)),
    );
    // Compares within one level, by id or by group. If the device has task A1 of group G and the
    // answer has A2 of group G, A1 is named and stays. Without a group id, only the id counts;
    // otherwise, all tasks without a group would match each other.
    const isNamed = (task: Task): boolean => {
      const level = task.getLevel();
      return (
        !!known[level][task.hostTaskRefId] || (!!task.taskGroupId && groups[level].has(task.taskGroupId))
      );
    };
    const there = this.groupageCache._findTasks(this.groupageCache.getTasksToDeleteByCheckpoint(checkpoint));
    const missing = new Set(
      Array.from(withDescendants(there)).filter(
        // The back-end does not know tasks yet that the driver has just added.
        (task) => task.hostTaskRefId && !task.toTime && !isNamed(task),
      ),
    );
    // Taken once, so that all tasks deleted in this run end at the same time.
    const now = moment();
    // If a stop and its two packages are missing, only the stop is added, and
    // `markChildrenDeleted` covers the packages.
    for (const task of missing) {
      // A task below another missing task is deleted together with it, unless it also belongs to something else.
      if (parentsOf(task).some((parent) => missing.has(parent))) continue;
      // The clone keeps the cached task free of the end time and meta set below. The filter above
      // guarantees a `hostTaskRefId` for `_id`. The changes go to the object that `addItem`
      // returns, as that is the one in the set.
      const ending = set.addItem(Object.assign(task.clone(), { _id: task.hostTaskRefId }) as Task);
      const actions = { markDeleted: true, markChildrenDeleted: true, toTime: now };
      ending.toTime = now.toISOString();
      // These tasks did not come from `match`, so their meta is built here.
      ending.meta = {
        request: new GroupageDataRequestMeta(),
        repository: Object.assign(new GroupageDataAddRepositoryMeta(), actions),
      };
    }
  }
}

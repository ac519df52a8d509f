/*
 * Asks the web service for tours and related data, and merges the answers that are to become tours
 * of the device. The methods that fetch tours describe their request in a TourRequest and leave
 * the rest to _fetchTours, which asks, matches, decides and saves in that order. The others hand
 * the answer on without merging it. Moving tours between this device and the back-end goes through
 * the queue of the web service, and needs a valid addressee.
 */
import { moment } from '../../core/date';
import { hasEntries } from '../../core/fields';
import { listOf, type OneOrMore } from '../../core/oneOrMore';
import { whileBusy } from '../../core/whileBusy';
import type { ComObject } from '../data/comObject';
import { GroupageSet } from '../data/groupage/groupageSet';
import type { Transaction } from '../data/task/transaction';
import type { Model } from '../model';
import type { UnitSearch } from '../webservice/operations/tourSearches';
import type { TourUpdate } from '../webservice/operations/tours';
import { RerouteProcessTask } from '../webservice/task/wsqTaskRerouteProcess';
import type { Checkpoints, TourOptions } from '../webservice/tourRequest';
import type { WebService } from '../webservice/webservice';
import type { SaveOptions } from './tourMerging';

/**
 * One object holds both what the web service is asked and how the answer is saved. It may be null,
 * so it is read with optional chaining.
 */
export type RequestOptions = (TourOptions & SaveOptions) | null;

/**
 * The description that a request method gives to _fetchTours. Flags that are left out count as
 * false.
 */
interface TourRequest {
  sync?: boolean;
  /** The back-end has to know what the driver has done before it answers. */
  isAfterQueue?: boolean;
  /**
   * A function and not a promise, so that the request does not go out before the work of the
   * driver is reported.
   */
  ask(): Promise<GroupageSet | TourUpdate>;
  /** The driver has asked for his tour. */
  isPreload?: boolean;
  isOrderManagement?: boolean;
  /**
   * Goes before the value of the same name in the options, even when it is false.
   */
  noAcknowledgeStatus?: boolean;
  options?: SaveOptions | null;
}

const ORDER_MANAGEMENT = 'OrderManagementProcessing';

/**
 * Gives a plain set the shape of an update, so that both kinds of answer take the same way through
 * the merge. The three other parts share one empty set: what is added to one of them would appear
 * in all three.
 */
export function asUpdate(update: GroupageSet): TourUpdate {
  const none = new GroupageSet();
  return { update, delete: none, reroute: none, statusSync: none };
}

/** What the driver or a screen asks for becomes part of the stored tours. Each gives copies, without deleted tasks. */
export const tourRequests = {
  requestInventoryByConsigneeShipmentNo(
    sync: boolean,
    numbers: OneOrMore<string>,
    online?: boolean,
  ): Promise<GroupageSet> {
    const ask = () => this.webService.getInventoryByConsigneeShipmentNo(numbers);
    // With online set, the tasks are put in the cache and the save ends before anything is
    // written. As isPreload is left out, the merge goes by the settings for updates when it
    // decides what the driver has to confirm.
    return this._fetchTours({ sync, ask, options: { online } });
  },

  requestInventoryByRefIdLabel(
    sync: boolean,
    labels: OneOrMore<string>,
    online?: boolean,
  ): Promise<GroupageSet> {
    const ask = () => this.webService.getInventoryByRefIdLabel(labels);
    return this._fetchTours({ sync, ask, options: { online } });
  },

  requestInventoryListByComObjects(sync: boolean, online?: boolean, retoure?: boolean): Promise<GroupageSet> {
    // The same object serves twice: the web service gets all of it, and the save reads online from
    // it.
    const options = { online, comObj: this.registration.getHubComObj(), retoure };
    return this._fetchTours({
      sync,
      ask: () => this.webService.getInventoryListByComObjects(options),
      options,
    });
  },

  /** The whole tour of the device. */
  requestGroupageServerData(
    sync = false,
    isTourTransfer = false,
    checkpoints?: Checkpoints,
    isForTomorrow = false,
    options?: RequestOptions,
  ): Promise<GroupageSet> {
    const isInUse = this.mdSettings.getSettings('core.groupage.useOrderManagementInterface');
    // The setting wins over the interface that the caller names. With the setting off, a caller's
    // interface is used, and without one it is 'OrderData'.
    const name = isInUse ? ORDER_MANAGEMENT : (options?.interface ?? 'OrderData');
    // The chosen interface stands after the spread options, as it would otherwise be overwritten
    // by theirs.
    const ask = () =>
      this.webService.getGroupageData(
        true,
        this.registration.getDeviceId(),
        checkpoints,
        isTourTransfer,
        { ...options, interface: name },
        isForTomorrow,
      );
    // The interface decides on isOrderManagement, so it is also true when the caller named that
    // interface himself while the setting is off.
    return this._fetchTours({
      sync,
      isAfterQueue: true,
      ask,
      isPreload: true,
      isOrderManagement: name === ORDER_MANAGEMENT,
      noAcknowledgeStatus: options?.noAcknowledgeStatus,
    });
  },

  requestCheckpointGroupageServerData(
    sync: boolean,
    checkpoints: Checkpoints | undefined,
    isTourTransfer: boolean,
    options?: RequestOptions,
  ): Promise<GroupageSet> {
    const ask = () =>
      this.webService.getGroupageDataForComObjAndCheckpoint(
        checkpoints,
        isTourTransfer,
        this.registration.getRegistration(),
        options,
      );
    return this._fetchTours({ sync, isAfterQueue: true, ask, isPreload: true, options });
  },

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
    // Here the caller says whether it is a preload; unlike in the neighbouring requests, the
    // default is false.
    return this._fetchTours({ sync, isAfterQueue: true, ask, isPreload, options });
  },

  requestDataByUnitIds(
    ids: readonly string[],
    search?: UnitSearch,
    options?: RequestOptions,
    sync = false,
  ): Promise<GroupageSet> {
    const ask = () => this.webService.getGroupageServiceByUnitIds(ids, search, options);
    // A search marked as adhoc is not a preload. Without a search, or without that mark, it is
    // one.
    return this._fetchTours({ sync, isAfterQueue: true, ask, isPreload: !search?.adhoc, options });
  },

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
    // This request does not wait for the driver's work to be reported first.
    return this._fetchTours({ sync, ask, isPreload: true, options });
  },

  // The common way of all answers that are merged here. If a step fails, the promise rejects and
  // the later steps do not run; a failed request therefore leaves the stored tours as they were.
  async _fetchTours(request: TourRequest): Promise<GroupageSet> {
    const { sync, isAfterQueue, ask, isPreload, isOrderManagement, options } = request;
    return whileBusy(sync, async () => {
      if (isAfterQueue) await this.workTransmission.report();
      const answer = await ask();
      const update = answer instanceof GroupageSet ? asUpdate(answer) : answer;
      // Loading comes after the answer and before the matching, because from the matching until
      // the change of the stored tours is handed over there must be no wait. An await between the
      // next steps would let a second answer match against the same old state.
      await this._prepareMerge();
      const set = this._prepareGroupageUpdateDataSet(update, { isOrderManagement });
      // With ?? an explicit false in the request stands, even if the options say true.
      const noAcknowledgeStatus = request.noAcknowledgeStatus ?? options?.noAcknowledgeStatus;
      this._checkGroupageUpdateActionAllowed(set, isPreload, noAcknowledgeStatus);
      await this._saveGroupageUpdate(set, options);
      // The clone is made after the save, so it carries what deciding and saving have done to the
      // tasks.
      return set.clone(true);
    });
  },

  /** A tour that the back-end makes from a template. It is not stored. */
  async requestCompleteRepOrderByTemplate(
    templateId: number | string,
    delayInMinutes?: number | null,
    sync = false,
  ): Promise<GroupageSet> {
    const settings = this.mdSettings.getSettings('core.masterData.reducedRepOrders');
    return whileBusy(sync, async () => {
      await this.workTransmission.report();
      // The user name is sent if the setting asks for it, and is undefined otherwise.
      return this.webService.getCompleteRepOrder(
        templateId,
        settings.fillUserNameForRepOrderTemplates ? this.registration.getUserName() : undefined,
        settings.skipDeviceUserRestrictionsForRepOrderTemplates,
        delayInMinutes,
      );
    });
  },

  sendRetourOrder(sync: boolean, statusValue: string, comObj?: ComObject | null): Promise<GroupageSet> {
    // Just null and undefined are replaced by the hub here, whereas completeRetourOrder lets
    // hasEntries decide.
    const addressee = comObj ?? this.registration.getHubComObj();
    return whileBusy(sync, () => this.webService.sendRetourOrder(statusValue, addressee));
  },

  completeRetourOrder(
    sync: boolean,
    statusValue: string,
    processLabel: string,
    comObj?: ComObject | null,
  ): Promise<GroupageSet> {
    const addressee = hasEntries(comObj) ? comObj : this.registration.getHubComObj();
    return whileBusy(sync, () => this.webService.completeRetourOrder(statusValue, processLabel, addressee));
  },

  requestProcessesForPreloading(
    sync: boolean,
    checkpoints?: Checkpoints,
    options?: TourOptions | null,
    comObjs?: readonly ComObject[] | null,
  ): Promise<GroupageSet> {
    return whileBusy(sync, () =>
      this.webService.getAvailableProcessesForPreloading(this.registration, checkpoints, options, comObjs),
    );
  },

  /** Moves stops to another addressee. */
  rerouteGroupageService(
    sync: boolean,
    stops: readonly Transaction[],
    comObj: ComObject | null,
  ): Promise<GroupageSet> {
    // The time is taken when the request is made, not handed in by the caller.
    return whileBusy(sync, () => this.webService.rerouteGroupageService(stops, comObj, moment()));
  },

  /** Moves tours to this device. Gives the ids of those that were moved, or false when nobody is registered with it. */
  requestRerouteProcessToTour(
    labels: OneOrMore<string>,
    comObjTypes?: readonly string[],
  ): Promise<string[] | false> {
    return this._rerouteProcesses(this.registration.getComObj(), false, labels, comObjTypes);
  },

  /** Gives tours back. @param useTaskIds otherwise the ids are labels of tours */
  requestRerouteProcessToServer(
    ids: OneOrMore<string>,
    comObjTypes?: readonly string[],
    useTaskIds = false,
  ): Promise<string[] | false> {
    // The addressee for giving back is the rerouteComObj of the registration, not the one the
    // device is registered with.
    const { rerouteComObj } = this.registration.getRegistration();
    return this._rerouteProcesses(rerouteComObj, useTaskIds, ids, comObjTypes);
  },

  async _rerouteProcesses(
    comObj: ComObject | null | undefined,
    useTaskIds: boolean,
    ids: OneOrMore<string>,
    comObjTypes?: readonly string[],
  ): Promise<string[] | false> {
    // Without a valid addressee no task is created, and nothing enters the queue. Callers have to
    // tell this false from a list of ids.
    if (!comObj?.valid) return false;
    const task = RerouteProcessTask.create(comObj, useTaskIds, listOf(ids), comObjTypes);
    return this.webserviceQueue.enqueue(task, true);
  },

  // Passed on directly, without a busy marker and without touching the stored tours.
  rerouteUnassignedDataForProcess(
    request: Parameters<WebService['rerouteUnassignedDataForProcess']>[0],
  ): Promise<string> {
    return this.webService.rerouteUnassignedDataForProcess(request);
  },

  // The first parameter is ignored but keeps its place: the labels have to be the second argument.
  requestActivateProcessForTransfer(
    _unused: unknown,
    labels: OneOrMore<string>,
    isTour?: boolean,
    options?: TourOptions | null,
  ): Promise<void> {
    return this.webService.activateProcessForTransfer(listOf(labels), isTour, options);
  },

  requestDeactivateProcessForTransfer(
    _unused: unknown,
    labels: OneOrMore<string>,
    isTour?: boolean,
    options?: TourOptions | null,
  ): Promise<void> {
    return this.webService.deactivateProcessForTransfer(listOf(labels), isTour, options);
  },
} satisfies ThisType<Model>;

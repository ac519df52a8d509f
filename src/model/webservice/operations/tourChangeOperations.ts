import type { DateTime } from '../../../core/date';
import { isTruthy, keep } from '../../../core/fields';
import type { HostRecord } from '../../../core/objectSerializer';
import type { ComObject } from '../../data/comObject';
import type { GroupageSet } from '../../data/groupage/groupageSet';
import type { Task } from '../../data/groupage/taskTypes';
import type { Registration as RegistrationRecord } from '../../data/registrationRecord';
import type { Process } from '../../data/task/process';
import type { Transaction } from '../../data/task/transaction';
import type { Registration } from '../../registration/registration';
import { api } from '../api';
import type { ProcessingOptions } from '../processingOptions';
import { type HostTasks, newTasksRequest } from '../requests/newTasks';
import { statusEntriesOf, taskStatusRequest } from '../requests/taskStatuses';
import type { ProcessingToSend, TourContext, TrackingAddressees } from '../requests/tourContext';
import { sampleTours } from '../tourRequest';
import type { WebService } from '../webservice';

export type ReportedAdditions = [
  processings: readonly ProcessingToSend[],
  comObj: ComObject | null,
  user: string,
  /** ISO 8601. */
  time: string,
  registration: RegistrationRecord,
  options?: ProcessingOptions | null,
];

/**
 * A setting that names the addressee at which goods are stored after a status, and the addressee from which they were
 * removed: "HubComObj" or "DeviceComObj".
 */
interface TrackingRule {
  level?: string[];
  storageComObj?: string;
  removalComObj?: string;
}

type Holder = Pick<RegistrationRecord, 'comObj' | 'hubComObj'>;

const isHolder = (record: object): record is Holder => 'comObj' in record || 'hubComObj' in record;

/**
 * Returns the valid addressees of a registration by the names that settings use, such as "HubComObj".
 *
 * @param isOther whether `record` may be a single addressee, not only a whole registration
 */
function namedAddressees(record: Holder | ComObject, isOther: boolean): Record<string, ComObject | false> {
  if (!isHolder(record)) return isOther ? { HubComObj: record } : {};
  const { hubComObj, comObj } = record;
  return { HubComObj: hubComObj?.valid && hubComObj, DeviceComObj: comObj?.valid && comObj };
}

/**
 * Returns the lists of a request that moves stops to another addressee: the stops, their tours, and which stop belongs
 * to which tour. The lists name stops and tours by their ids in the set.
 */
function rerouteLists(stops: readonly Transaction[], addressee: HostRecord | null) {
  const pairs = stops.map((stop): [Process, Transaction] => [stop.process()[0]!, stop]);
  const end = ({ _id, checkpoint }: Task, Level: string) => ({
    Level,
    MappingId: String(_id),
    Checkpoint: checkpoint,
  });
  return {
    MappingElementList: pairs.map(([tour, stop]) => ({
      Parent: end(tour, 'PROCESS'),
      Child: end(stop, 'TRANSACTION'),
    })),
    ProcessElementList: pairs.map(([{ _id, checkpoint }]) => ({
      ComObj: addressee,
      MappingId: String(_id),
      Checkpoint: checkpoint,
    })),
    TransactionElementList: stops.map(({ _id, hostTaskRefId, taskRefId }) => ({
      MappingId: String(_id),
      TaskId: hostTaskRefId || taskRefId,
    })),
  };
}

/** Operations that send new tasks and statuses at once. Usually, the queue sends them instead. */
export const tourChanges = {
  _getTourContext(): TourContext {
    return {
      ...this._getRequestContext(),
      mdSettings: this.mdSettings,
      textOf: this._getMigrationDifferenceReasonText.bind(this),
      getTracking: this.getTrackingComObjList.bind(this),
    };
  },

  /** @param time ISO 8601 */
  _genAddGroupageServiceData(
    processings: readonly ProcessingToSend[],
    comObj: ComObject | null,
    user: string,
    time: string,
    _unused?: unknown,
    options?: ProcessingOptions | null,
  ) {
    return { params: newTasksRequest(processings, { comObj, user, time, options }, this._getTourContext()) };
  },

  /** @param newTasks the tasks that the same request adds */
  _genSetGroupageServiceStatusData(
    processings: readonly ProcessingToSend[],
    newTasks: HostTasks | null | undefined,
    registration: RegistrationRecord,
    options?: ProcessingOptions | null,
    uniqueRequestId?: string,
  ) {
    const context = this._getTourContext();
    return taskStatusRequest(processings, newTasks, registration, options, uniqueRequestId, context);
  },

  /** Returns a request with new tasks and their statuses. */
  _genAddAndSetGroupageServiceStatusData(
    ...[processings, comObj, user, time, registration, options]: ReportedAdditions
  ) {
    const { params } = this._genAddGroupageServiceData(processings, comObj, user, time, null, options);
    const { ForcePositionUpdate, GroupageService } = params.Reqdata;
    const statuses = this._genSetGroupageServiceStatusData(
      processings,
      GroupageService,
      registration,
      options,
    );
    return {
      Reqdata: {
        ForcePositionUpdate,
        AddGroupageService: GroupageService,
        SetGroupageServiceStatus: statusEntriesOf(statuses.Reqdata).map((entry) => entry.GroupageService),
      },
    };
  },

  /**
   * Sends new tasks with their statuses. Returns the tasks with the ids that the back-end has given them. Only `getId`
   * still returns their ids on the device.
   */
  async addAndSetGroupageServiceStatus(...additions: ReportedAdditions): Promise<GroupageSet | null> {
    if (this._trainingMode) return null;
    const request = this._genAddAndSetGroupageServiceStatusData(...additions);
    const { Response } = await this.client.request(api.OrderData.AddAndSetGroupageServiceStatus, request);
    return this.groupageWs.mapGroupageData(Response?.GroupageService, { keepMappingId: true });
  },

  async setGroupageStatus(
    processings: readonly ProcessingToSend[],
    options: ProcessingOptions | null | undefined,
    registration: RegistrationRecord,
    uniqueRequestId?: string,
  ): Promise<void> {
    if (this._trainingMode) return;
    await this.client.request(
      this.groupageWs.getServiceInterface(options?.interface, true).SetGroupageServiceStatusList,
      this._genSetGroupageServiceStatusData(processings, null, registration, options, uniqueRequestId),
    );
  },

  /** Moves stops to another addressee. Returns them with their new tours. */
  rerouteGroupageService(
    stops: readonly Transaction[],
    comObj: ComObject | null,
    time: DateTime,
  ): Promise<GroupageSet> {
    const GroupageService = {
      Timestamp: time.toISOString(),
      Source: this.deviceType,
      ...rerouteLists(stops, this._genWebServiceComObject(comObj)),
    };
    return this.readTours(api.OrderData.RerouteGroupageService, { GroupageService }, sampleTours);
  },

  /** Moves unassigned pickups to another tour. Returns the id of that tour. */
  async rerouteUnassignedDataForProcess({
    processRefIdLabel,
    processRefId,
    destinationComObj,
  }: {
    processRefIdLabel: string;
    processRefId: string;
    destinationComObj?: ComObject | null;
  }): Promise<string> {
    if (this._trainingMode) return '';
    const Reqdata = {
      DestinationProcessRefIdLabel: processRefIdLabel,
      SourceProcessRefId: processRefId,
      DestinationComObj: this._genWebServiceComObject(destinationComObj),
    };
    const { Response } = await this.client.request(api.OrderData.RerouteUnassignedPickup, { Reqdata });
    return Response?.DestinationProcessTaskId ?? '';
  },

  /**
   * Returns the addressee at which goods are stored after a status, and the addressee from which they were removed.
   *
   * @param isOther whether `registration` may be a single addressee, not only a whole registration
   */
  getTrackingComObjList(
    task?: Task | null,
    registration?: Registration | RegistrationRecord | ComObject | null,
    isOther = false,
  ): TrackingAddressees {
    if (!task?.checkpoint || !task.currentStatus || !registration) return {};
    const record = 'getRegistration' in registration ? registration.getRegistration() : registration;
    const { checkpoint, currentStatus } = task;
    const status = this.mdStatus.getStatus(checkpoint, task.getLevel(), currentStatus.value);
    const variant = status?.server.flags.movement ? 'movement' : 'nonMovement';
    const rule = this.mdSettings.getSettings<TrackingRule | undefined>(`tracking.${checkpoint}.${variant}`);
    const addressees = namedAddressees(record, isOther);
    return keep(isTruthy, {
      level: rule?.level,
      storageComObj: addressees[rule?.storageComObj ?? ''],
      removalComObj: addressees[rule?.removalComObj ?? ''],
    }) as TrackingAddressees;
  },
} satisfies ThisType<WebService>;

import { moment } from '../../../core/date';
import { isNotEmpty, isTruthy, keep } from '../../../core/fields';
import type { HostRecord } from '../../../core/objectSerializer';
import type { AddInfo } from '../../data/addInfo';
import type { GroupageSet } from '../../data/groupage/groupageSet';
import type { Task } from '../../data/groupage/taskTypes';
import type { Registration } from '../../data/registrationRecord';
import { forLevels, type TaskLevel } from '../../data/taskLevel';
import type { ProcessingOptions } from '../processingOptions';
import { hostDeviceMovement } from './deviceMovement';
import { hostGeoposition } from './geoposition';
import { hostAnonymous } from './hostAnonymous';
import { hostOrigin } from './hostOrigin';
import { hostCoSigners, hostSigner } from './hostSigners';
import { hostPackingExchangeSigner } from './hostStatusDetails';
import { type HostTasks, hostListOf } from './newTasks';
import { hostStatus, type Subject } from './statusFields';
import type { ProcessingToSend, TourContext } from './tourContext';
import { hostVehicleMovement } from './vehicleMovement';

/** The ids, within the request, of the tasks that it adds, and of the tasks to which they are added. */
type MappingIds = Record<TaskLevel, ReadonlySet<string>>;

/**
 * Returns the ids of the tour to which a task belongs. They are not sent: the queue uses them to find the processing
 * that the back-end has opened for the tour.
 */
const hostTour = ({ task, level }: Subject): HostRecord =>
  level === 'pro'
    ? { _ProRefId: task.refId, _ProTaskRefId: task.taskRefId }
    : { _ProRefId: task.pro_refId, _ProTaskRefId: task.pro_taskRefId };

function hostElement(subject: Subject, mappingIds?: MappingIds): HostRecord {
  const { taskRefId, hostTaskRefId } = subject.task;
  const isAdded = mappingIds?.[subject.level].has(taskRefId);
  return {
    Status: hostStatus(subject),
    ...hostTour(subject),
    ...(mappingIds && { MappingId: isAdded ? taskRefId : null }),
    ...(!isAdded && { TaskId: hostTaskRefId || taskRefId }),
  };
}

/**
 * Returns details that several statuses share: who has signed, where, and the mileage and consumption of the vehicle.
 */
function hostContainer(
  addInfo: AddInfo,
  level: TaskLevel,
  registration: Registration,
  context: TourContext,
): HostRecord {
  const position = hostGeoposition(addInfo.geoPos);
  return {
    StatusAddInfo: {
      ...keep(isTruthy, {
        Geoposition: position.Latitude && position,
        Signer: hostSigner(addInfo),
        Vehicle: hostVehicleMovement(addInfo, registration.vehicle),
        Device: hostDeviceMovement(addInfo, registration, context),
        SignerOfPackingExchange: hostPackingExchangeSigner(addInfo),
        Anonymous: hostAnonymous(addInfo.anonymous, `AnonymousStatus.${level}`, context),
      }),
      ...keep(isNotEmpty, { CoSignerList: hostCoSigners(addInfo) }),
      Origin: hostOrigin(registration, context),
      ContainerRefId: addInfo.refId,
    },
  };
}

/**
 * Returns the details that several statuses share (`hostContainer`), each of them only once, in the order of the
 * statuses.
 */
function hostContainers(
  sets: readonly GroupageSet[],
  registration: Registration,
  context: TourContext,
): HostRecord[] {
  const containers = new Map<string, HostRecord>();
  for (const set of sets)
    set.forEachItem(({ currentStatus: { addInfo } }, level) => {
      const { refId } = addInfo;
      if (refId && !containers.has(refId))
        containers.set(refId, hostContainer(addInfo, level, registration, context));
    });
  return [...containers.values()];
}

/** The statuses of one processing. */
export interface StatusEntry {
  GroupageService: HostRecord;
}

/** The list of statuses. Some interfaces need a record around it. */
export type StatusReqdata = StatusEntry[] | { StatusData: StatusEntry[]; DirectHostId?: string };

export const statusEntriesOf = (reqdata: StatusReqdata): StatusEntry[] =>
  Array.isArray(reqdata) ? reqdata : reqdata.StatusData;

function hostProcessing(
  processing: ProcessingToSend,
  fallback: Registration,
  options: ProcessingOptions,
  context: TourContext,
  mappingIds?: MappingIds,
): StatusEntry {
  const registration = processing.registration ?? fallback;
  const processingId = processing.hostProcessingRefId || processing.processingRefId;
  const { mdSettings } = context;
  const settings = {
    isTracked: mdSettings.getSettings('tracking.enable'),
    alwaysHasLabel: mdSettings.getSettings('core.groupage.generateJobRefIdLabelAlways'),
    alwaysHasZel3Label: mdSettings.getSettings('core.groupage.generateJobZel3RefIdLabelAlways'),
  };
  const lists = forLevels((): HostRecord[] => []);
  for (const set of processing.status)
    set.forEachItem((task: Task, level) => {
      const subject = { task, level, registration, processingId, options, settings, context };
      lists[level].push(hostElement(subject, mappingIds));
    });
  return {
    GroupageService: {
      ProcessingId: processingId,
      Timestamp: moment().toISOString(),
      ...keep(isNotEmpty, {
        ContainerElementList: hostContainers(processing.status, registration, context),
        ProcessElementList: lists.pro,
        TransactionElementList: lists.tra,
        JobElementList: lists.job,
        UnitElementList: lists.uni,
      }),
    },
  };
}

const findMappingIds = (tasks: HostTasks): MappingIds =>
  forLevels((level) => new Set(tasks[hostListOf(level)].map(({ MappingId }) => MappingId)));

/**
 * Returns a request with the statuses of tasks.
 *
 * @param newTasks the tasks that the same request adds; statuses refer to them by their mapping ids
 * @param registration used for processings that have none of their own
 */
export function taskStatusRequest(
  processings: readonly ProcessingToSend[],
  newTasks: HostTasks | null | undefined,
  registration: Registration,
  options: ProcessingOptions | null | undefined,
  uniqueRequestId: string | undefined,
  context: TourContext,
): { Reqdata: StatusReqdata; RequestBasisData: { UniqueRequestId?: string } } {
  const mappingIds = newTasks ? findMappingIds(newTasks) : undefined;
  const list = processings.map((processing) =>
    hostProcessing(processing, registration, options ?? {}, context, mappingIds),
  );
  const { interface: name = 'OrderData', directHostId } = options ?? {};
  return {
    Reqdata:
      name === 'OrderData' ? list : { StatusData: list, ...keep(isTruthy, { DirectHostId: directHostId }) },
    RequestBasisData: { UniqueRequestId: uniqueRequestId },
  };
}

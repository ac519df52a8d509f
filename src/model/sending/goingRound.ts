import type { HostRecord } from '../../core/objectSerializer';
import { readSafely } from '../../core/readSafely';
import type { WebserviceTaskRow } from '../repository/webserviceQueueData';
import { type StatusReqdata, statusEntriesOf } from '../webservice/requests/taskStatuses';
import { elementsOf, hostTaskId, type ReadValue } from '../webservice/task/hostIds';
import type { TaskType } from '../webservice/task/wsqTask';

/**
 * The dependencies of a request. `leaves` names what later requests may need of it, `awaits` what it needs of earlier
 * ones.
 *
 * Requests are sent in the order in which they were made. If one cannot be sent, later ones are still sent, except
 * those that await something that it leaves.
 */
interface Order {
  leaves?: readonly string[];
  awaits?: readonly string[];
}

/** Left by requests about tours, for those that have to wait for all of them. */
const TOURS = 'tours';
/** The ids that the back-end gives to tasks made on the device, and to processings that are open. */
const TOUR_IDS = 'ids of tours';
const MESSAGES = 'messages';
const MESSAGE_NUMBERS = 'numbers of messages';
const REGISTRATION = 'registration';

interface Parameters<Reqdata = Record<string, HostRecord[]>> {
  params: { Reqdata: Reqdata };
}

const free: Order = {};
const inLine = (...names: string[]): Order => ({ leaves: names, awaits: names });
/** Requests about who drives what wait for one another. No other request waits for them. */
const registration = inLine(REGISTRATION);
const withTours: Order = { leaves: [TOURS], awaits: [TOUR_IDS] };
const newTasks = { leaves: [TOURS, TOUR_IDS], awaits: [TOUR_IDS] };
/**
 * Requests such as opening and closing a processing. They wait for all earlier requests about tours, and all later ones
 * wait for them.
 */
const openedWork: Order = { leaves: [TOURS, TOUR_IDS], awaits: [TOURS, TOUR_IDS] };

/**
 * Returns a name for each task in the lists. It contains the back-end's id of the task, if there is one, because
 * requests may use either id.
 */
const tasksOf = (lists: readonly object[], read: ReadValue): string[] =>
  ([] as HostRecord[])
    .concat(...lists.map((statuses) => elementsOf<HostRecord>(statuses)))
    .map(({ TaskId }) => `task ${hostTaskId(TaskId, read)}`);

function messages({ params }: Parameters): Order {
  const names = params.Reqdata.TextMessageList!.map(({ MessageId }) => `message ${MessageId}`);
  return { leaves: [MESSAGES, ...names], awaits: [MESSAGE_NUMBERS, ...names] };
}

const orders: { [Type in TaskType]: Order | ((parameters: never, read: ReadValue) => Order) } = {
  setVehicleCheckResult: free,
  setItemCheckResult: free,
  doPackingTransaction: free,
  doItemTransaction: free,
  insertDriverEvent: free,
  insertComment: free,

  // The back-end keeps the last status that it receives, so these requests keep their order.
  setInstructionStatus: inLine('instructions'),
  setMiscItemStatus: inLine('items'),
  setLoadingUnitStatus: { leaves: [TOURS, 'units'], awaits: [TOUR_IDS, 'units'] },

  registerToDevice: registration,
  unRegisterToDevice: registration,
  activateDataTransfer: registration,
  setDeviceReassignmentStatus: registration,
  setCoupleState: registration,

  addTextMessage: messages,
  setTextMessageStatusOrSynchronization: messages,
  // This task deletes the numbers of all messages if it has no ids. Later messages wait for it, so that they keep
  // theirs.
  deleteMessengerData: ({ messageIds }: { messageIds?: unknown }) => ({
    leaves: messageIds ? [] : [MESSAGE_NUMBERS],
    awaits: [MESSAGES],
  }),

  setActivityStatus: withTours,
  sendVehicleStatus: withTours,
  activateDevice: withTours,
  setGroupageServiceStatus({ params }: Parameters<StatusReqdata>, read) {
    const lists = statusEntriesOf(params.Reqdata).map(({ GroupageService }) => GroupageService);
    const tasks = tasksOf(lists, read);
    return { leaves: [TOURS, ...tasks], awaits: [TOUR_IDS, ...tasks] };
  },
  addGroupageService: newTasks,
  addAndSetGroupageServiceStatus: ({ params }: Parameters, read) => ({
    leaves: newTasks.leaves,
    awaits: [...newTasks.awaits, ...tasksOf(params.Reqdata.SetGroupageServiceStatus!, read)],
  }),
  openProcessing: openedWork,
  closeProcessing: openedWork,
  finalizeProcessing: openedWork,
  isFinalizeProcessingAllowed: openedWork,
  isSetGroupageServiceStatusAllowed: openedWork,
  cancelGroupageServiceStatus: openedWork,
  rerouteProcess: openedWork,
  // This task waits for earlier requests about tours, because they need the ids that it deletes. Later ones only wait
  // for it if it deletes all ids.
  deleteGroupageData: ({ taskRefIds }: { taskRefIds?: unknown }) => ({
    leaves: taskRefIds ? [] : [TOUR_IDS],
    awaits: [TOURS],
  }),
};

type Request = Pick<WebserviceTaskRow, 'taskType' | 'parameters'>;

/**
 * Whether a refusal pauses only this request, not the whole queue. That applies to registrations, because signed checks
 * must not wait for them.
 */
export const pausesAlone = ({ taskType }: Request): boolean => orders[taskType as TaskType] === registration;

/** The requests that one run of the queue could not send. The run goes on with others. */
export class LeftBehind {
  /** Row ids of the first and the last of these requests. The run skips everything that is stored between them. */
  dbIds?: [first: number, last: number];
  /** The error of the first of these requests. */
  reason?: unknown;
  /**
   * The error with which the run rejects. A refused registration does not cause one. Nor does a request that has been
   * unanswered for half an hour, unless others wait for it.
   */
  failure?: unknown;
  /** The error of the first registration that was not sent. Only questions about tours reject because of it. */
  registrationFailure?: unknown;
  private readonly names = new Set<string>();

  /** @param read returns a value that an earlier task has kept */
  constructor(private readonly read: ReadValue) {}

  /**
   * @param reason the error of the request; missing if it was not tried, because it waits for another one
   * @param hasWaited whether the request has been unanswered for half an hour
   */
  add(row: WebserviceTaskRow, reason?: unknown, hasWaited = false): void {
    this.skip(row);
    for (const name of this.orderOf(row).leaves ?? []) this.names.add(name);
    this.reason ??= reason;
    if (hasWaited) return;
    if (pausesAlone(row)) this.registrationFailure ??= reason;
    else this.failure ??= reason ?? this.reason;
  }

  /** Skips a request for which no other has to wait. */
  skip({ dbId }: WebserviceTaskRow): void {
    const [first, last] = this.dbIds ?? [dbId, dbId];
    this.dbIds = [Math.min(first, dbId), Math.max(last, dbId)];
  }

  isAwaitedBy(request: Request): boolean {
    return this.names.size > 0 && !!this.orderOf(request).awaits?.some((name) => this.names.has(name));
  }

  /** Returns the dependencies of a request. One that cannot be read has none, because it is never sent. */
  private orderOf({ taskType, parameters }: Request): Order {
    const order = orders[taskType as TaskType];
    if (typeof order !== 'function') return order;
    return readSafely(() => order(parameters as never, this.read)) ?? free;
  }
}

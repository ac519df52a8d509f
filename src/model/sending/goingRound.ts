import type { HostRecord } from '../../core/objectSerializer';
import { readSafely } from '../../core/readSafely';
import type { WebserviceTaskRow } from '../repository/webserviceQueueData';
import { type StatusReqdata, statusEntriesOf } from '../webservice/requests/taskStatuses';
import { elementsOf, hostTaskId, type ReadValue } from '../webservice/task/hostIds';
import type { TaskType } from '../webservice/task/wsqTask';

/**
 * Requests go out in the order in which they were made. Where one does not get through, others go round it, but for those
 * that await what it leaves.
 */
interface Order {
  leaves?: readonly string[];
  awaits?: readonly string[];
}

/** All that is about tours. */
const TOURS = 'tours';
/** The back-end's ids of what was made on the device, and of work that it holds open. */
const TOUR_IDS = 'ids of tours';
const MESSAGES = 'messages';
const MESSAGE_NUMBERS = 'numbers of messages';
const REGISTRATION = 'registration';

interface Parameters<Reqdata = Record<string, HostRecord[]>> {
  params: { Reqdata: Reqdata };
}

const free: Order = {};
const inLine = (...names: string[]): Order => ({ leaves: names, awaits: names });
/** No other request is about who drives what. */
const registration = inLine(REGISTRATION);
const withTours: Order = { leaves: [TOURS], awaits: [TOUR_IDS] };
const newTasks = { leaves: [TOURS, TOUR_IDS], awaits: [TOUR_IDS] };
/** It begins, ends or is asked about after all that was done before. */
const openedWork: Order = { leaves: [TOURS, TOUR_IDS], awaits: [TOURS, TOUR_IDS] };

/** Whichever id they are named by. */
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

  // What comes last says how things are.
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
  // Forgetting all, it would take the numbers of later ones along.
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
  // Only requests about tours need the ids that it forgets.
  deleteGroupageData: ({ taskRefIds }: { taskRefIds?: unknown }) => ({
    leaves: taskRefIds ? [] : [TOUR_IDS],
    awaits: [TOURS],
  }),
};

type Request = Pick<WebserviceTaskRow, 'taskType' | 'parameters'>;

/** When it fails, it alone has to wait for its next try: signed checks and all else go round it at once. */
export const restsAlone = ({ taskType }: Request): boolean => orders[taskType as TaskType] === registration;

/** What one run of the queue does not send, and goes round. */
export class LeftBehind {
  /** Of the first and the last one. All that is stored between them is left, too. */
  dbIds?: [first: number, last: number];
  /** Why the first one was not sent. */
  reason?: unknown;
  /** The same of the first one that has not waited for long. Registrations stand apart. */
  failure?: unknown;
  /** The same of the first registration. Only questions about tours wait for it. */
  registrationFailure?: unknown;
  private readonly names = new Set<string>();

  /** @param read gives what tasks have kept for later ones */
  constructor(private readonly read: ReadValue) {}

  /** Without a reason of its own it waits for others. */
  add(row: WebserviceTaskRow, reason?: unknown, hasWaited = false): void {
    this.skip(row);
    for (const name of this.orderOf(row).leaves ?? []) this.names.add(name);
    this.reason ??= reason;
    if (hasWaited) return;
    if (restsAlone(row)) this.registrationFailure ??= reason;
    else this.failure ??= reason ?? this.reason;
  }

  /** Nothing waits for it. */
  skip({ dbId }: WebserviceTaskRow): void {
    const [first, last] = this.dbIds ?? [dbId, dbId];
    this.dbIds = [Math.min(first, dbId), Math.max(last, dbId)];
  }

  isAwaitedBy(request: Request): boolean {
    return this.names.size > 0 && !!this.orderOf(request).awaits?.some((name) => this.names.has(name));
  }

  /** One that cannot be read awaits nothing: it is not sent. */
  private orderOf({ taskType, parameters }: Request): Order {
    const order = orders[taskType as TaskType];
    if (typeof order !== 'function') return order;
    return readSafely(() => order(parameters as never, this.read)) ?? free;
  }
}

import type { HostRecord } from '../../core/objectSerializer';
import { readSafely } from '../../core/readSafely';
import type { WebserviceTaskRow } from '../repository/webserviceQueueData';
import { type StatusReqdata, statusEntriesOf } from '../webservice/requests/taskStatuses';
import { elementsOf, hostTaskId, type ReadValue } from '../webservice/task/hostIds';
import type { TaskType } from '../webservice/task/wsqTask';

/**
 * The dependencies of a request: what it provides for later ones, and what it needs of earlier ones.
 *
 * Requests are sent in the order in which they were made. If one fails and the queue does not wait for it, later ones are
 * still sent, except those that need something that the failed one provides.
 */
interface Dependencies {
  provides?: readonly string[];
  needs?: readonly string[];
}

/**
 * All requests about tours have this name in `provides`. A request that has it in `needs` waits for all earlier ones.
 */
const TOURS = 'tours';
/**
 * Stands for the ids that the back-end gives to tasks made on the device, and to processings that are open. Requests
 * that change these ids have this name in `provides`.
 */
const TOUR_IDS = 'ids of tours';
const MESSAGES = 'messages';
const MESSAGE_NUMBERS = 'numbers of messages';
const REGISTRATION = 'registration';

interface Parameters<Reqdata = Record<string, HostRecord[]>> {
  params: { Reqdata: Reqdata };
}

const independent: Dependencies = {};
const inOrder = (...names: string[]): Dependencies => ({ provides: names, needs: names });
/** Requests about who drives what wait for one another. No other request waits for them. */
const registration = inOrder(REGISTRATION);
const withTours: Dependencies = { provides: [TOURS], needs: [TOUR_IDS] };
const newTasks = { provides: [TOURS, TOUR_IDS], needs: [TOUR_IDS] };
/**
 * Requests such as opening and closing a processing. They wait for all earlier requests about tours, and all later ones
 * wait for them.
 */
const openedWork: Dependencies = { provides: [TOURS, TOUR_IDS], needs: [TOURS, TOUR_IDS] };

/**
 * Returns a name for each task in the lists, by which requests about the same task are found. It contains the
 * back-end's id of the task, if there is one, because requests may use either id.
 */
const tasksOf = (lists: readonly object[], read: ReadValue): string[] =>
  ([] as HostRecord[])
    .concat(...lists.map((statuses) => elementsOf<HostRecord>(statuses)))
    .map(({ TaskId }) => `task ${hostTaskId(TaskId, read)}`);

function messages({ params }: Parameters): Dependencies {
  const names = params.Reqdata.TextMessageList!.map(({ MessageId }) => `message ${MessageId}`);
  return { provides: [MESSAGES, ...names], needs: [MESSAGE_NUMBERS, ...names] };
}

const dependencies: {
  [Type in TaskType]: Dependencies | ((parameters: never, read: ReadValue) => Dependencies);
} = {
  setVehicleCheckResult: independent,
  setItemCheckResult: independent,
  doPackingTransaction: independent,
  doItemTransaction: independent,
  insertDriverEvent: independent,
  insertComment: independent,

  // The back-end keeps the last status that it receives, so these requests keep their order.
  setInstructionStatus: inOrder('instructions'),
  setMiscItemStatus: inOrder('items'),
  setLoadingUnitStatus: { provides: [TOURS, 'units'], needs: [TOUR_IDS, 'units'] },

  registerToDevice: registration,
  unRegisterToDevice: registration,
  activateDataTransfer: registration,
  setDeviceReassignmentStatus: registration,
  setCoupleState: registration,

  addTextMessage: messages,
  setTextMessageStatusOrSynchronization: messages,
  // This task deletes the numbers of all messages if it has no ids. Later messages wait for it, because it would delete
  // their numbers, too.
  deleteMessengerData: ({ messageIds }: { messageIds?: unknown }) => ({
    provides: messageIds ? [] : [MESSAGE_NUMBERS],
    needs: [MESSAGES],
  }),

  setActivityStatus: withTours,
  sendVehicleStatus: withTours,
  activateDevice: withTours,
  setGroupageServiceStatus({ params }: Parameters<StatusReqdata>, read) {
    const lists = statusEntriesOf(params.Reqdata).map(({ GroupageService }) => GroupageService);
    const tasks = tasksOf(lists, read);
    return { provides: [TOURS, ...tasks], needs: [TOUR_IDS, ...tasks] };
  },
  addGroupageService: newTasks,
  addAndSetGroupageServiceStatus: ({ params }: Parameters, read) => ({
    provides: newTasks.provides,
    needs: [...newTasks.needs, ...tasksOf(params.Reqdata.SetGroupageServiceStatus!, read)],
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
    provides: taskRefIds ? [] : [TOUR_IDS],
    needs: [TOURS],
  }),
};

type Request = Pick<WebserviceTaskRow, 'taskType' | 'parameters'>;

/**
 * Whether a refusal pauses only this request, not the whole queue. That applies to registrations, because signed checks
 * must not wait for them.
 */
export const pausesAlone = ({ taskType }: Request): boolean =>
  dependencies[taskType as TaskType] === registration;

/** The requests that one run of the queue could not send. The run goes on with others. */
export class UnsentRequests {
  /** Row ids of the first and the last of these requests. The run skips everything that is stored between them. */
  dbIds?: [first: number, last: number];
  /** The error of the first of these requests. */
  reason?: unknown;
  /**
   * The error with which the run rejects. Refused registrations are no reason for that. Nor are requests that have been
   * unanswered for half an hour, unless other requests wait for them.
   */
  failure?: unknown;
  /**
   * The error of the first refused registration, with which `runForTours` rejects. A registration that has been
   * unanswered for half an hour does not count.
   */
  registrationFailure?: unknown;
  private readonly names = new Set<string>();

  /** @param read returns a value that the queue keeps, such as the back-end's id of a task, by its name */
  constructor(private readonly read: ReadValue) {}

  /**
   * @param reason the error of the request; missing if it was not tried, because it waits for another one
   * @param hasWaited whether the request has been unanswered for half an hour
   */
  add(row: WebserviceTaskRow, reason?: unknown, hasWaited = false): void {
    this.skip(row);
    for (const name of this.dependenciesOf(row).provides ?? []) this.names.add(name);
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

  /** Whether the request has to wait, because it needs something that one of these requests provides. */
  isNeededBy(request: Request): boolean {
    return this.names.size > 0 && !!this.dependenciesOf(request).needs?.some((name) => this.names.has(name));
  }

  /**
   * Returns the dependencies of a request. If they depend on parameters that cannot be read, it has none, because it is
   * never sent.
   */
  private dependenciesOf({ taskType, parameters }: Request): Dependencies {
    const found = dependencies[taskType as TaskType];
    if (typeof found !== 'function') return found;
    return readSafely(() => found(parameters as never, this.read)) ?? independent;
  }
}

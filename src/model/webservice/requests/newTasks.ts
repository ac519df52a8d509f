/*
 * Turns tasks made on the device into one request to the back-end. newTasksRequest creates a
 * NewTasks and hands it the tasks level by level. NewTasks.add puts a record into the list of the
 * task's level and, below the top level, links it to its parent with a mapping entry. The map of
 * known parents is the shared state: it decides whether a parent is in the request already or
 * first needs a record there, so parents have to be added before their children. The table
 * plannedFields decides what is sent at which level.
 */
import { moment } from '../../../core/date';
import { isNotEmpty, isPresent, isTruthy, keep } from '../../../core/fields';
import type { HostRecord } from '../../../core/objectSerializer';
import type { ComObject } from '../../data/comObject';
import type { Task } from '../../data/groupage/taskTypes';
import type { Process } from '../../data/task/process';
import { type TaskLevel, taskLevels } from '../../data/taskLevel';
import { getParentLevel } from '../../utils/groupage';
import type { ProcessingOptions } from '../processingOptions';
import { hostPlannedAnonymous } from './hostAnonymous';
import { hostAppointments } from './hostAppointments';
import { hostKeyValuePairs } from './hostKeyValuePairs';
import { hostPackings } from './hostPackings';
import { hostPayments } from './hostPayments';
import {
  hostCounters,
  hostCustomerReferences,
  hostDates,
  hostLevel,
  hostMasterElement,
  hostSurvey,
  type MasterElement,
} from './hostStatusDetails';
import { hostAdditionalTexts, hostPositionInfos, hostReceiverRouting } from './hostTaskDetails';
import { type AnyStatus, always, everyLevel, type LevelField, writeFields } from './levelFields';
import { type ProcessingToSend, registersItems, type TourContext } from './tourContext';

/**
 * Makes the getter for an address field. An address that is not valid gives false, which the
 * isTruthy check in plannedFields rejects, so the field is left out.
 */
const address =
  (name: 'address' | 'addressee' | 'dispatcher' | 'freightPayer') =>
  (target: AnyStatus, { serializer }: TourContext) =>
    target[name].valid && serializer.serialize(target[name], 'Address');

/**
 * Prefers the master element itself. Only if there is none is the bare label sent as { RefIdLabel
 * }, and an empty label gives a falsy value that the isTruthy check drops.
 */
const master =
  (name: 'masterElement' | 'subMasterElement', label: 'masterRefIdLabel' | 'subMasterRefIdLabel') =>
  (target: AnyStatus) =>
    hostMasterElement(target[name] as MasterElement | null) ??
    (target[label] && { RefIdLabel: target[label] });

/** Flags that are not sent with the plan of a new task. */
const ownFlags = ['IS_COPIED', 'ADHOC'];

/**
 * Gives false if the flag is missing, so the isTruthy check skips that row. This lets several rows
 * of plannedFields share the field name Type.
 */
const typeByFlag = (flag: string, type: string) => (target: AnyStatus) => target.hasFlag(flag) && type;

/** The plan of a task that was made on the device. */
const plannedFields: readonly LevelField<TourContext>[] = [
  ['RefIdLabel', everyLevel, always, 'refIdLabel'],
  ['NoAddInfosAvailable', everyLevel, always, () => true],
  ['PositionNr', 'pro tra', isTruthy, 'positionNo'],
  ['StopAddress', 'tra', isTruthy, address('address')],
  ['Addressee', 'job', isTruthy, address('addressee')],
  ['Dispatcher', 'job', isTruthy, address('dispatcher')],
  ['FreightPayer', 'job', isTruthy, address('freightPayer')],
  ['AdditionalTextList', everyLevel, isNotEmpty, (target) => hostAdditionalTexts(target.additionalTextList)],
  ['CustomReferenceList', 'job uni', isNotEmpty, (target) => hostCustomerReferences(target.customerRefList)],
  ['SatisfactionRating', 'job', isTruthy, (target) => hostSurvey(target.satisfactionRating)],
  ['DateList', 'job', isNotEmpty, (target) => hostDates(target.dateList)],
  ['Zel3RefIdLabel', everyLevel, isTruthy, 'zel3RefIdLabel'],
  ['TicketId', 'job', isTruthy, 'ticketId'],
  ['Type', 'uni', isTruthy, 'unitType'],
  ['UnitCounter', 'job', isTruthy, 'unitCounter'],
  ['TaraWeight', 'job', isTruthy, 'taraWeight'],
  ['CargoWeight', 'job', isTruthy, 'cargoWeight'],
  ['LoadingMeter', 'job', isTruthy, 'loadingMeter'],
  ['Volume', 'job', isTruthy, 'volume'],
  ['StoringPosition', 'pro job', isTruthy, 'storingPosition'],
  ['Priority', 'tra job', isTruthy, 'priority'],
  ['Master', 'uni', isTruthy, master('masterElement', 'masterRefIdLabel')],
  ['SubMaster', 'uni', isTruthy, master('subMasterElement', 'subMasterRefIdLabel')],
  ['PositionInfoId', 'uni', isTruthy, 'positionInfoId'],
  [
    'Anonymous',
    'pro tra job',
    isTruthy,
    (target, context) => hostPlannedAnonymous(target.anonymous, 'AnonymousToHost.job', context),
  ],
  ['PlanningDate', 'pro tra job', isPresent, (target) => target.planningDate?.toISOString()],
  ['Length', 'uni', isPresent, 'length'],
  ['Width', 'uni', isPresent, 'width'],
  ['Height', 'uni', isPresent, 'height'],
  ['Weight', 'job uni', isPresent, 'weight'],
  ['FlagList', everyLevel, always, ({ flagList }) => flagList.filter((flag) => !ownFlags.includes(flag))],
  ['Type', everyLevel, isTruthy, typeByFlag('IS_MASTER_UNIT', 'MAS')],
  ['Type', everyLevel, isTruthy, typeByFlag('IS_SUB_MASTER_UNIT', 'SUB')],
  ['PlanningTimeOfDay', 'job', isPresent, 'planningTimeOfDay'],
  ['PackingList', 'pro tra job', isNotEmpty, (target, { textOf }) => hostPackings(target.packing, textOf)],
  ['PaymentInformationList', 'job', isNotEmpty, (target) => hostPayments(target.payment)],
  ['AppointmentList', 'job', isNotEmpty, (target) => hostAppointments(target.appointmentList)],
  ['PositionInfoList', 'job', isNotEmpty, (target) => hostPositionInfos(target.positionInfo)],
  ['ReceiverRouting', 'job uni', always, (target) => hostReceiverRouting(target.receiverRouting)],
  ['CounterList', 'job', isNotEmpty, (target) => hostCounters(target.counterList)],
  ['KeyValuePairs', everyLevel, always, (target) => hostKeyValuePairs(target.keyValuePairs)],
];

/** Data about the creation of new tasks. */
export interface Creation {
  /** The addressee of tours that have none of their own. */
  comObj: ComObject | null;
  /**
   * Sent as CreatedBy.User with each new task, but not with the records of parents that exist
   * already.
   */
  user: string;
  /** ISO 8601. */
  time: string;
  /**
   * Without options, RefId is sent only where items are registered, and ForcePositionUpdate is
   * undefined.
   */
  options?: ProcessingOptions | null;
}

/**
 * The satisfies clause makes the compiler demand a list for each level, while "as const" keeps the
 * literal names, from which ListName and the keys of HostTasks are derived.
 */
const hostLists = {
  pro: 'ProcessElementList',
  tra: 'TransactionElementList',
  job: 'JobElementList',
  uni: 'UnitElementList',
} as const satisfies Record<TaskLevel, string>;
type ListName = (typeof hostLists)[TaskLevel];

/**
 * Parents that are not new have only a MappingId and a TaskId or ComObj. The other members come
 * from toElement.
 */
export interface HostElement extends HostRecord {
  /** Id of the element within the request. */
  MappingId: string;
  /** The back-end's id of a task that it knows already, null for a new task. */
  TaskId?: string | null;
}

/** New tasks in the form of the back-end, and the tasks to which they are added. */
export interface HostTasks extends Record<ListName, HostElement[]> {
  Timestamp: string;
  Source: string;
  ComputeBooking: 'NO';
  MappingElementList: HostRecord[];
}

export const hostListOf = (level: TaskLevel): ListName => hostLists[level];

/**
 * Builds a request that adds new tasks. Tasks refer to their parents by mapping ids. The mapping id of a new task is
 * its id on the device.
 */
class NewTasks {
  /**
   * Filled in place by add and findParent. newTasksRequest puts this same object into its result.
   */
  readonly tasks: HostTasks;
  /**
   * The mapping ids of the parents that the request already contains, by level and by the id with which their children
   * refer to them. Children without a parent use the id "".
   */
  private readonly known = { pro: new Map(), tra: new Map(), job: new Map(), uni: new Map() } as Record<
    TaskLevel,
    Map<string, string>
  >;
  /**
   * Source of mapping ids for parents without an id on the device: "0", "1" and so on, counted
   * across all levels.
   */
  private nextNumber = 0;

  constructor(
    private readonly creation: Creation,
    private readonly context: TourContext,
  ) {
    this.tasks = {
      Timestamp: creation.time,
      Source: context.deviceType,
      ComputeBooking: 'NO',
      MappingElementList: [],
      ProcessElementList: [],
      TransactionElementList: [],
      JobElementList: [],
      UnitElementList: [],
    };
  }

  /**
   * The parent is looked up first, which may put a record for it into the request. The task
   * becomes known only at the end, under its id on the device, so that children added later find
   * it.
   */
  add(task: Task): void {
    const level = task.getLevel();
    const parentLevel = getParentLevel(level);
    const MappingId = String(task.taskRefId);
    if (parentLevel)
      this.tasks.MappingElementList.push({
        Parent: { Level: hostLevel(parentLevel), MappingId: this.findParent(task, parentLevel) },
        Child: { Level: hostLevel(level), MappingId },
      });
    this.tasks[hostLists[level]].push(this.toElement(task, MappingId));
    this.known[level].set(task.taskRefId, MappingId);
  }

  /**
   * Returns the id that a task's parent has within the request. If the parent is not new, it is first added to the
   * request, with its id at the back-end.
   */
  private findParent({ parent_hostTaskRefId, parent_taskRefId }: Task, level: TaskLevel): string {
    // A parent is looked up by its back-end id if it has one, otherwise by its device id. With the
    // ids "H7" and "T1" and no earlier match, the record { MappingId: "T1", TaskId: "H7" } is
    // added, and "H7" and "T1" both lead to "T1" from then on.
    const known = this.known[level];
    const TaskId = parent_hostTaskRefId || parent_taskRefId;
    const found = known.get(TaskId || '');
    if (found !== undefined) return found;
    // The counter advances only if the parent has no device id, so the numbers used have no gaps.
    const MappingId = parent_taskRefId || String(this.nextNumber++);
    // A stop without a tour gets a tour record with the addressee from creation instead of a
    // TaskId. At other levels a parent without any id is just { MappingId: "0" }, because
    // spreading an empty value adds nothing.
    const isTourless = level === 'pro' && !parent_taskRefId;
    this.tasks[hostLists[level]].push({
      MappingId,
      ...(isTourless ? { ComObj: this.hostAddressee(this.creation.comObj) } : TaskId && { TaskId }),
    });
    // Orphans of one level share a single parent: the first one stores the key "", and the next
    // ones find it there.
    known.set(TaskId || '', MappingId);
    // A sibling that carries only the device id must find the same record. Without this second key
    // it would add the parent again.
    if (parent_taskRefId) known.set(parent_taskRefId, MappingId);
    return MappingId;
  }

  /**
   * TaskId is null because the back-end does not know the task yet. Conditional members are
   * spread, and spreading false adds no key, so ComObj appears only on tours and RefId only if it
   * is wanted and not empty. A task without a creation time of its own gets the current time, not
   * creation.time.
   */
  private toElement(task: Task, MappingId: string): HostElement {
    const { creation, context } = this;
    const { checkpoint, orderCode, refId, target } = task;
    const isRegistered =
      creation.options?.sendRefIdInAddGroupageService || registersItems(context, checkpoint);
    return {
      MappingId,
      TaskId: null,
      AddInfoHost: writeFields(plannedFields, task.getLevel(), target, context),
      CreatedBy: {
        System: target.createdBy || context.deviceType,
        DateTime: (target.createdByDateTime ?? moment()).toISOString(),
        User: creation.user,
      },
      Checkpoint: checkpoint,
      ...keep(isTruthy, { OrderCode: orderCode }),
      ...(task.getLevel() === 'pro' && { ComObj: this.hostAddresseeOf(task as Process) }),
      ...(isRegistered && keep(isTruthy, { RefId: refId })),
    };
  }

  private hostAddresseeOf({ target }: Process): HostRecord | null {
    // The tour's own addressee wins if it is valid.
    return this.hostAddressee(target.comObj.valid ? target.comObj : this.creation.comObj);
  }

  private hostAddressee(comObj: ComObject | null): HostRecord | null {
    return this.context.serializer.serialize(comObj, 'ComObjectActive');
  }
}

/** Returns a request that adds the tasks made on the device, tours first. */
export function newTasksRequest(
  processings: readonly ProcessingToSend[],
  creation: Creation,
  context: TourContext,
): { Reqdata: { ForcePositionUpdate?: boolean; GroupageService: HostTasks } } {
  const request = new NewTasks(creation, context);
  // The levels form the outer loop, so the tours of all processings come before the first stop. If
  // a child came before its new parent, findParent would add the parent as one that exists
  // already, and add would then put it in a second time.
  for (const level of taskLevels)
    for (const { tasks } of processings) for (const task of tasks[level]()) request.add(task);
  return {
    Reqdata: {
      ForcePositionUpdate: creation.options?.forcePositionUpdate,
      GroupageService: request.tasks,
    },
  };
}

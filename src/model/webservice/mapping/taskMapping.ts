/*
 * Turns the back-end's tours, stops, consignments and packages into tasks within a GroupageSet.
 * The rules of the four levels come from taskRule, which joins the common fields with the values,
 * conversions and plan entries of a level. A rule creates a task and a separate target, copies
 * simple values, converts the others, and finally calls addToSet, which links the two and either
 * adds the task or merges its status into a task with the same id. Relations have a rule of their
 * own, which connects tasks by their ids and levels.
 */
import { type FinalStep, type MappingRule, type MappingTable, toRecord } from '../../../core/objectMapper';
import type { GroupageSet } from '../../data/groupage/groupageSet';
import type { Task } from '../../data/groupage/taskTypes';
import type { JobStatus } from '../../data/status/jobStatus';
import type { BaseTaskStatus } from '../../data/status/taskStatus';
import type { UnitStatus } from '../../data/status/unitStatus';
import type { Relation } from '../../data/task/relation';
import { type TaskLevel, taskLevels } from '../../data/taskLevel';
import { hostFields } from '../hostFields';
import { hostLevel } from '../requests/hostStatusDetails';
import { asIs, type Conversions, convertAll, toList, toRecordOf, toRecordsOf } from './conversions';
import { mapKeyValuePairs } from './keyValueMapping';
import {
  readAnonymous,
  readAppointment,
  readArrival,
  readBarcodeRule,
  readDate,
  readEstimate,
  readItem,
  readOriginalProcess,
  readProcessingInfo,
  readQuestion,
  readReceiptMode,
  readReferences,
  readStorage,
  readTourInfo,
  toDate,
  toTexts,
} from './planDetails';

/** Path of the plan in a task of the back-end. */
const PLAN = 'Status.AddInfoHost';

/** Returns a table that copies these members of the plan to the task's `target`. */
const toTarget = (fields: Record<string, string>) => toRecord(fields, `${PLAN}.`, 'target');

/** Parts of the plan that tours, stops and consignments have. */
const transport: Conversions = {
  PlanningDate: ['target.planningDate', toDate],
  PackingList: ['target.packing', toRecordsOf('packing')],
  Haulier: ['target.haulier', toRecordOf('address')],
  OriginalComObj: ['target.originalComObj', toRecordOf('comObject')],
};
/** Parts of the plan that stops and consignments have. */
const order: Conversions = {
  Priority: ['target.priority', (text) => Number.parseInt(text, 10)],
  DateList: ['target.dateList', toList(readDate)],
};
/** Parts of the plan that consignments and packages have. */
const storage: Conversions = {
  CustomReferenceList: ['target.customerRefList', readReferences],
  ReceiverRouting: ['target.receiverRouting', toRecordOf('receiverRouting')],
  StorageLocation: ['target.storageLocation', asIs],
};

/**
 * Adds the task to the set, as the last step of its rule. If the answer contains a task several times, its latest
 * status becomes the current one, and its other statuses become the history.
 */
const addToSet: FinalStep = (set: GroupageSet, context, { TaskId }) => {
  // These are the two objects that getObjects of the rule created under the names task and target,
  // already filled by the earlier steps.
  const { task, target } = context as { task: Task; target: Task['target'] };
  // Until here, the plan is a separate object, so the task has no filled target before this line.
  task.target = target as never;
  // MappingId is preferred, and TaskId is used only if it gave no id. This must precede the lookup
  // below, or elements without a MappingId would not be recognised as the same task.
  if (!task._id) task._id = TaskId;
  // The map is divided by level, so a tour and a stop may have the same id without being merged.
  const held = set.getIdMap()[task.getLevel()][task.getId()];
  if (!held) {
    // For the first element of a task nothing has to be merged: its status is already the current
    // one.
    set.addItem(task);
    return;
  }
  // From here on, only the status of the new element is used. The task in the set keeps its own
  // fields and its target, and the new task object is dropped.
  const { currentStatus } = task;
  // The status still refers to the task object that is about to be dropped, so it has to be
  // pointed to the one that stays.
  currentStatus.setTaskRef(held);
  // Strictly earlier, so with equal times the status that was read first stays current. If the
  // held one is from 08:00 and the new one from 08:30, the new one takes over; a further one from
  // 08:30 only joins the history.
  const isLatest = held.currentStatus.datetime.isBefore(currentStatus.datetime);
  // Exactly one of the two statuses goes to the history. This has to happen before the current
  // status is replaced, since the old one is read from the held task here and would otherwise be
  // lost. The history is not sorted by time: it follows the order in which statuses are displaced
  // or turn out not to be the latest.
  held.status.push((isLatest ? held.currentStatus : currentStatus) as never);
  // Does not set `currentStatus`, because that would mark the task as changed by the driver.
  if (isLatest) held._currentStatus(currentStatus);
};

/**
 * Class names for the object factory. The Record type makes the compiler demand an entry for each
 * level. The class of the target needs no table, as its name is built from the level itself, for
 * example Status.pro.
 */
const taskClasses: Record<TaskLevel, string> = {
  pro: 'Process',
  tra: 'Transaction',
  job: 'Job',
  uni: 'Unit',
};

/** The parts of a rule that differ between the levels. */
interface LevelRule {
  /**
   * Plain copies from a path in the element to one or more destinations. They are spread after the
   * common entries, so an entry with the same path replaces the common one. Paths into the plan
   * must include the prefix PLAN, which toTarget adds by itself.
   */
  values: Record<string, string | string[]>;
  /**
   * Conversions whose paths start at the element itself, such as Status.TrackingStatus. They run
   * after the plain copies, so they win if both have the same destination: for a stop,
   * PositionNoCurrent replaces the target.positionNo that was copied from PositionNr.
   */
  conversions: Conversions;
  /** Conversions for values of the plan. */
  plan: Conversions;
}

/**
 * Builds the rule of one level. The order of the final steps matters: the first convertAll reads
 * paths from the root of the element, the second one reads them below PLAN, so that FlagList means
 * Status.AddInfoHost.FlagList, and addToSet must be last, because it compares the time of the
 * status that the first one has set. In both tables the entries of the level come after the common
 * ones and would replace them if the paths were equal.
 */
const taskRule = (level: TaskLevel, { values, conversions, plan }: LevelRule): MappingRule => ({
  getObjects: [
    { name: 'task', objectName: taskClasses[level] },
    { name: 'target', objectName: `Status.${level}` },
  ],
  setValues: {
    MappingId: 'task._id',
    RefId: 'task.refId',
    TaskId: ['task.taskRefId', 'task.hostTaskRefId'],
    PreviousTaskId: 'task.ptaskRefId',
    TaskGroupId: 'task.taskGroupId',
    Checkpoint: 'task.checkpoint',
    OrderCode: 'task.orderCode',
    State: 'task.serverState',
    LayerState: 'task.layerState',
    OmSyncId: 'target.syncId',
    ...toTarget(hostFields<BaseTaskStatus>('refIdLabel', 'zel3RefIdLabel', 'ticketId')),
    'Status.OmStatusSyncId': 'task.currentStatus.syncId',
    'Status.StatusId': 'task.currentStatus.statusId',
    'Status.Value': 'task.currentStatus.value',
    'Status.InitialValue': 'task.currentStatus.initialValue',
    'Status.AddInfoZel3.Zel3RefIdLabel': 'task.currentStatus.zel3RefIdLabel',
    ...values,
  },
  statics: { 'target.value': 'ADD' },
  final: [
    convertAll({
      'CreatedBy.System': ['target.createdBy', asIs],
      'CreatedBy.DateTime': ['target.createdByDateTime', toDate],
      'LastRelevantDeviceStatus.Value': ['target.lastStatusValue', asIs],
      'Status.DateTime': ['task.currentStatus.datetime', toDate],
      'Status.ReasonCodeList': ['target.reasonCode', toRecordsOf('reasonCode')],
      'Status.StatusAddInfo.Origin': [
        ['task.currentStatus.origin', 'target.origin'],
        toRecordOf('registration'),
      ],
      'Status.StatusAddInfo.KeyValuePairs': ['task.currentStatus.keyValuePairs', mapKeyValuePairs],
      ...conversions,
    }),
    convertAll(
      {
        FlagList: ['target.flagList', (flags: string[]) => [...flags]],
        KeyValuePairs: [['target.keyValuePairs', 'task.currentStatus.taskKeyValuePairs'], mapKeyValuePairs],
        'Anonymous.AnonymousSchemaElementList': ['target.anonymous', readAnonymous(level)],
        AdditionalTextList: ['target.additionalTextList', toRecordsOf('additionalText')],
        ...plan,
      },
      PLAN,
    ),
    addToSet,
  ],
});

/**
 * Finds the level for a name used by the back-end, for example pro for PROCESS. The comparison is
 * exact, and an unknown name gives undefined instead of an error; addRel then has to cope with it.
 */
const findLevel = (name: string) => taskLevels.find((level) => hostLevel(level) === name);

/**
 * Rules for tours, stops, consignments, packages and the relations between them. Each rule creates a record, and adds
 * it to the `GroupageSet` that the caller passes.
 */
export const taskMappings: MappingTable = {
  process: taskRule('pro', {
    values: {
      [`${PLAN}.PositionNr`]: ['target.positionNo', 'task.positionNo'],
      [`${PLAN}.DangerousGoodsSummary.TotalPoints`]: 'target.totalPoints',
      [`${PLAN}.DangerousGoodsSummary.TunnelCodes`]: 'target.tunnelCodes',
    },
    conversions: {
      ProcessCheckpointSummaries: ['target.checkpointSummaries', toRecordsOf('checkpointSummary')],
      ComObj: ['target.comObj', toRecordOf('comObject')],
      TourInfo: ['target.tourInfo', readTourInfo],
      ProcessingInfo: ['target.processingInfo', readProcessingInfo],
    },
    plan: {
      ...transport,
      VehicleElementList: ['target.vehicleList', toRecordsOf('vehicle')],
      Driver: ['target.driver', toRecordOf('driver')],
      EstimatedStartOfTour: ['target.estimatedStartOfTour', readEstimate],
      EstimatedEndOfTour: ['target.estimatedEndOfTour', readEstimate],
      LoadingUnitElementList: [
        'target.loadingUnitList',
        toList(toTexts('no', 'type', 'subType', 'position', 'fillingLevel')),
      ],
    },
  }),
  transaction: taskRule('tra', {
    values: { [`${PLAN}.GuideNumber`]: 'target.guideNo', [`${PLAN}.PositionNr`]: 'target.positionNo' },
    conversions: { PositionNoCurrent: [['task.positionNo', 'target.positionNo'], asIs] },
    plan: {
      ...transport,
      ...order,
      StopAddress: ['target.address', toRecordOf('address')],
      GeoFenceList: ['target.geoFenceList', toRecordsOf('geoFence')],
      LastSigner: ['target.lastSignerList', toList(({ Name }: { Name: string }) => Name)],
      LastEmailList: ['target.lastEmailList', (emails: string[]) => [...new Set(emails)]],
      'EtaData.EstimatedArrival': ['task.etaData', readArrival],
      OriginalProcessAddInfo: ['target.originalProcessAddInfo', readOriginalProcess],
      Navigation: ['target.navigationAddInfo', toTexts('provider', 'routeReference')],
    },
  }),
  job: taskRule('job', {
    values: toTarget({
      ...hostFields<JobStatus>('processingSequence', 'unitCounter', 'weight', 'cargoWeight', 'taraWeight'),
      ...hostFields<JobStatus>('loadingMeter', 'volume', 'storingPosition', 'temperatureZone'),
    }),
    conversions: {
      TaskSummary: ['target.taskSummary', toRecordOf('taskSummary')],
      'Status.TrackingStatus': ['target.trackingStatus', toRecordOf('trackingStatus')],
    },
    plan: {
      ...transport,
      ...order,
      ...storage,
      Dispatcher: ['target.dispatcher', toRecordOf('address')],
      Addressee: ['target.addressee', toRecordOf('address')],
      FreightPayer: ['target.freightPayer', toRecordOf('address')],
      FreightTerms: ['target.freightTerms', toRecordOf('freightTerms')],
      DispatchPartner: ['target.dispatchPartner', toRecordOf('address')],
      ReceivingPartner: ['target.receivingPartner', toRecordOf('address')],
      PrincipalPartner: ['target.principalPartner', toRecordOf('address')],
      PositionInfoList: ['target.positionInfo', toRecordsOf('positionInfo')],
      PaymentInformationList: ['target.payment', toRecordsOf('payment')],
      OpeningHoursAddressee: ['target.openingHoursAddressee', toRecordOf('openingHours')],
      OpeningHoursDispatcher: ['target.openingHoursDispatcher', toRecordOf('openingHours')],
      PlanningTimeOfDay: ['target.planningTimeOfDay', asIs],
      AppointmentList: ['target.appointmentList', toList(readAppointment)],
      'SatisfactionRating.QuestionList': ['target.satisfactionRating', toList(readQuestion)],
      BarcodeValidationRuleList: ['target.barcodeValidationRuleList', toList(readBarcodeRule)],
      MovementInformationList: [
        'target.chamber',
        ([first]: { ChamberNo?: string }[]) => first.ChamberNo || '',
      ],
      ReceiptModeList: ['target.receiptModeList', toList(readReceiptMode)],
      AuthorizationCode: ['target.authorizationCode', asIs],
    },
  }),
  unit: taskRule('uni', {
    values: {
      'Master.RefIdLabel': 'target.masterRefIdLabel',
      'SubMaster.RefIdLabel': 'target.subMasterRefIdLabel',
      ...toTarget({
        ...hostFields<UnitStatus>('length', 'width', 'height', 'weight', 'temperatureZone'),
        Type: 'unitType',
        'PackageInformation.Name': 'packageInfoName',
        'PackageInformation.No': 'packageInfoNo',
      }),
      [`${PLAN}.PositionInfoId`]: 'task.currentStatus.positionInfoId',
    },
    conversions: { ProcessingInfo: ['target.processingInfo', readStorage] },
    plan: {
      ...storage,
      RoutingInfoList: ['target.routingInfoList', toList(toTexts('recType', 'value'))],
      UnitReferenceList: ['target.unitReferenceList', toList(toTexts('refIdLabel'))],
      PackageInformation: ['target.packing', toRecordOf('unitPacking')],
      PositionInfoId: ['target.positionInfoId', asIs],
      ItemList: ['target.itemList', toList(readItem)],
    },
  }),
  mapping: {
    getObjects: { name: 'relation', objectName: 'Relation' },
    setValues: { 'Parent.MappingId': 'relation._parentId', 'Child.MappingId': 'relation._childId' },
    // The relation already has the ids of both ends, copied by setValues; only the levels are
    // still missing. The tasks themselves are not touched here.
    final(set: GroupageSet, { relation }, { Parent, Child }) {
      // A relation with one end is left out of the set, and the check also prevents reading Level
      // from a missing object. One unknown level is passed on as undefined, but addRel throws if
      // both are unknown or if the levels are not neighbours, as with PROCESS and UNIT.
      if (Parent && Child) set.addRel(relation as Relation, findLevel(Parent.Level), findLevel(Child.Level));
    },
  },
};

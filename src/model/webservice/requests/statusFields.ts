/*
 * Builds the record of a task's current status from tables of fields. hostStatus writes
 * statusFields for the level of the task, and two of its rows nest further tables: StatusAddInfo
 * takes detailFields through hostDetails, AddInfoZel3 takes taskFields. The same Subject is passed
 * down through all of them. Some data is split between these parts, such as flags and dates, so
 * the functions that select each half have to stay complementary.
 */
import { hasEntries, isNotEmpty, isPresent, isTruthy, keep } from '../../../core/fields';
import type { HostRecord } from '../../../core/objectSerializer';
import type { Task } from '../../data/groupage/taskTypes';
import type { Registration } from '../../data/registrationRecord';
import type { TaskLevel } from '../../data/taskLevel';
import type { ProcessingOptions } from '../processingOptions';
import { hostAnonymous } from './hostAnonymous';
import { hostKeyValuePairs } from './hostKeyValuePairs';
import { hostOrigin } from './hostOrigin';
import { hostPackageInformation, hostPackings, hostPackingTransactions } from './hostPackings';
import { hostPayments } from './hostPayments';
import {
  type CallData,
  findImageFlags,
  hostAuthorizationSigner,
  hostCallData,
  hostChamber,
  hostChamberData,
  hostCounters,
  hostCustomerReferences,
  hostDates,
  hostExtraServices,
  hostImmediatePayer,
  hostMasterElement,
  hostPackingExchange,
  hostPauseData,
  hostReasonCodes,
  hostSeals,
  hostSurvey,
  hostTimestamps,
  type MasterElement,
} from './hostStatusDetails';
import { hostPositionInfos, hostReceiverRouting } from './hostTaskDetails';
import { hostImages } from './images';
import { type AnyStatus, always, everyLevel, type LevelField, writeFields } from './levelFields';
import { registersItems, type TourContext, type TrackingAddressees } from './tourContext';

/** A task whose status is sent, and the data that its fields need. */
export interface Subject {
  /**
   * Its currentStatus supplies most values. Its target supplies the fallback labels and the ADHOC
   * flag, and its checkpoint decides whether items are registered.
   */
  task: Task;
  /**
   * Selects the rows of each table and the scan flags that apply.
   */
  level: TaskLevel;
  /**
   * Gives the origin of a status, and the addressees for tracking unless the options name a
   * different one.
   */
  registration: Registration;
  /** The back-end's id of the processing, or the device's id until there is one. */
  processingId: string;
  /**
   * Gate and transponder id end up in DepotTracking, and diffTrackingComObj replaces the
   * registration in tracking.
   */
  options: ProcessingOptions;
  settings: StatusSettings;
  context: TourContext;
}

/** Settings that are read only once for all statuses of a processing. */
interface StatusSettings {
  /**
   * If false, hostDetails adds no storage or removal addressee, whatever the status says.
   */
  isTracked: boolean;
  /**
   * Lets a consignment's status fall back to the label of the task when it has none itself.
   */
  alwaysHasLabel: boolean;
  /**
   * Does the same for Zel3RefIdLabel, with the result of getLabel() as the fallback.
   */
  alwaysHasZel3Label: boolean;
}

type StatusField = LevelField<Subject>;

/** Flags about the scanning of a task. The back-end stores them with the task, not with its status. */
const scanFlags: Partial<Record<TaskLevel, string[]>> = {
  tra: ['SCANNED'],
  job: ['SCANNED', 'UNLOADED_BY_DRIVER'],
  uni: ['SCANNED', 'NEW', 'KEYPAD_INPUT', 'SCANED_DURING_UNLOAD', 'TRANSACTION_SCANNED', 'DAMAGED'],
};

/**
 * Tours have no entry in scanFlags, so this is false for each of their flags and they all stay
 * with the status.
 */
const isScanFlag = (level: TaskLevel) => (flag: string) => !!scanFlags[level]?.includes(flag);

/**
 * Takes exactly the flags that hostScanFlags leaves out, and adds those found for images.
 * KEYPAD_INPUT counts as a scan flag only for packages, so a stop with SCANNED and KEYPAD_INPUT
 * keeps KEYPAD_INPUT here.
 */
const hostFlags = ({ flagList, image }: AnyStatus, { level }: Subject): string[] => [
  ...flagList.filter((flag) => !isScanFlag(level)(flag)),
  ...findImageFlags(image),
];

/**
 * ADHOC is read from the task itself, not from its status, and comes first. A package with ADHOC
 * on the task and NEW and SCANNED on the status gives ADHOC, NEW, SCANNED.
 */
const hostScanFlags = ({ flagList }: AnyStatus, { task, level }: Subject): string[] => [
  ...(level === 'uni' && task.target.hasFlag('ADHOC') ? ['ADHOC'] : []),
  ...flagList.filter(isScanFlag(level)),
];

/**
 * Works on records that hostDates has already converted, hence the spelling RecType.
 */
const isRegistration = ({ RecType }: HostRecord) => RecType === 'REGISTRATION';

/**
 * Returns the dates of the type "REGISTRATION", if items are registered with their task. Otherwise returns null,
 * because these dates are then sent together with all others.
 */
const hostRegistrationDates = ({ dateList }: AnyStatus, { task, context }: Subject): HostRecord | null =>
  dateList.length && registersItems(context, task.checkpoint)
    ? { DateList: hostDates(dateList).filter(isRegistration) }
    : null;

/**
 * Must mirror hostRegistrationDates. The dates are divided only for consignments, because
 * AddInfoHost, which takes the other half, is written only at that level. Dividing them for stops
 * too would lose their registration dates.
 */
function hostOtherDates({ dateList }: AnyStatus, { task, level, context }: Subject): HostRecord[] {
  const dates = hostDates(dateList);
  const isDivided = level === 'job' && dates.length && registersItems(context, task.checkpoint);
  return isDivided ? dates.filter((date) => !isRegistration(date)) : dates;
}

/** Returns a confirmation if the status means that the driver has signed for the freight of the tour. */
function hostCartageNote({ value }: AnyStatus, { processingId, context }: Subject): HostRecord | null {
  // Either setting is enough. The values are compared as they are, so a setting that contains
  // quotation marks matches only a status value with the same quotation marks.
  const values = ['processConfirm.proCfmStatus', 'tourSignature.proCfmStatus'].map((name) =>
    context.mdSettings.getSettings<unknown>(name),
  );
  return values.includes(value) ? { ProcessingId: processingId } : null;
}

/**
 * The label of the status wins. If there is none and the setting is off, the result is falsy and
 * the field is left out.
 */
const label = ({ refIdLabel }: AnyStatus, { task, settings }: Subject) =>
  refIdLabel || (settings.alwaysHasLabel && task.target.refIdLabel);

const zel3Label = ({ zel3RefIdLabel }: AnyStatus, { task, settings }: Subject) =>
  zel3RefIdLabel || (settings.alwaysHasZel3Label && task.target.getLabel());

/**
 * There is no fallback to a label here, so without a master element the field is omitted.
 */
const master = (name: 'masterElement' | 'subMasterElement') => (status: AnyStatus) =>
  hostMasterElement(status[name] as MasterElement | null);

/** Fields of the task itself that are sent with its status. */
const taskFields: readonly StatusField[] = [
  [
    'PackingList',
    'pro tra job',
    isNotEmpty,
    ({ packing }, { context }) => hostPackings(packing, context.textOf),
  ],
  ['KeyValuePairs', everyLevel, isNotEmpty, ({ taskKeyValuePairs }) => hostKeyValuePairs(taskKeyValuePairs)],
  ['StoringPosition', 'pro', isTruthy, 'storingPosition'],
  ['StoringPosition', 'job', isPresent, 'storingPosition'],
  [
    'Anonymous',
    everyLevel,
    isTruthy,
    ({ anonymous }, { level, context }) => hostAnonymous(anonymous, `AnonymousToHost.${level}`, context),
  ],
  ['CartageNoteConfirmation', 'pro', isTruthy, hostCartageNote],
  [
    'LoadingUnitElementList',
    'pro',
    isNotEmpty,
    ({ loadingUnitList }) =>
      loadingUnitList.map(({ no, type, subType }) => ({
        No: no,
        ...keep(isTruthy, { Type: type, SubType: subType }),
      })),
  ],
  ['FlagList', 'tra job uni', isNotEmpty, hostScanFlags],
  ['DateList', 'tra job', isNotEmpty, hostOtherDates],
  [
    'PositionNr',
    'tra',
    (position) => Number(position) > 0,
    ({ value }, { task }) => value === 'CHO' && (task as { positionNo?: number }).positionNo,
  ],
  ['RefIdLabel', 'job', isTruthy, label],
  ['Zel3RefIdLabel', 'job', isTruthy, zel3Label],
  ['PositionInfoList', 'job', isNotEmpty, ({ positionInfo }) => hostPositionInfos(positionInfo)],
  [
    'PackingExchangeAddInfo',
    'job',
    isPresent,
    ({ _packingExchangeAddInfo: info }, { context }) => hostPackingExchange(info, context.serializer),
  ],
  [
    'PackingAccountTransactionList',
    'job',
    isNotEmpty,
    ({ packingAccountTransaction }) => hostPackingTransactions(packingAccountTransaction),
  ],
  ['PaymentInformationList', 'job', isNotEmpty, ({ payment }) => hostPayments(payment)],
  ['ReceiverRouting', 'job uni', isTruthy, ({ receiverRouting }) => hostReceiverRouting(receiverRouting)],
  ['UnitCounter', 'job', isPresent, 'unitCounter'],
  ['Weight', 'job', isPresent, 'weight'],
  ['CargoWeight', 'job', isPresent, 'cargoWeight'],
  ['TaraWeight', 'job', isPresent, 'taraWeight'],
  ['LoadingMeter', 'job', isPresent, 'loadingMeter'],
  ['Volume', 'job', isPresent, 'volume'],
  ['DesiredPositionNr', 'job', isPresent, 'desiredPositionNr'],
  ['PlanningTimeOfDay', 'job', isPresent, 'planningTimeOfDay'],
  ['CounterList', 'job', isNotEmpty, ({ counterList }) => hostCounters(counterList)],
  ['PackageInformation', 'uni', isTruthy, ({ packing }) => hostPackageInformation(packing as never)],
  ['Type', 'uni', isTruthy, 'unitType'],
  ['Master', 'uni', isTruthy, master('masterElement')],
  ['SubMaster', 'uni', isTruthy, master('subMasterElement')],
];

/** Fields with details of a status, besides its code. */
const detailFields: readonly StatusField[] = [
  ['Signer', 'uni', isTruthy, ({ authorizationElement }) => hostAuthorizationSigner(authorizationElement)],
  ['Remark', everyLevel, isTruthy, 'remark'],
  ['TicketId', 'pro', isTruthy, 'ticketId'],
  [
    'Location',
    'job',
    isTruthy,
    ({ processingAddress }, { context }) => context.serializer.serialize(processingAddress, 'Address'),
  ],
  ['SealElementList', 'pro tra', isNotEmpty, ({ sealList }) => hostSeals(sealList)],
  ['ImageList', everyLevel, isNotEmpty, ({ image }) => hostImages(image)],
  ['FlagList', everyLevel, isNotEmpty, hostFlags],
  [
    'MovementInformationList',
    'job uni',
    isNotEmpty,
    (status, { task }) => hostChamber(status, task.checkpoint),
  ],
  [
    'CustomReferenceList',
    'job uni',
    isNotEmpty,
    ({ customerRefList }) => hostCustomerReferences(customerRefList),
  ],
  ['SatisfactionRating', 'job', isTruthy, ({ satisfactionRating }) => hostSurvey(satisfactionRating)],
  ['Email', 'job', isTruthy, 'email'],
  ['TimestampList', 'pro tra job', isNotEmpty, ({ timestampList }) => hostTimestamps(timestampList)],
  ['CallData', 'tra job', isTruthy, ({ callData }) => hostCallData(callData as CallData | null)],
  ['ExtraServices', 'pro tra job', isNotEmpty, ({ extraServices }) => hostExtraServices(extraServices)],
  ['ImmediatePayer', 'job', isTruthy, ({ immediatePayer }) => hostImmediatePayer(immediatePayer)],
  ['ChamberMonitoringList', 'job', isNotEmpty, ({ chamberData }) => hostChamberData(chamberData)],
  ['PauseData', 'pro tra', isTruthy, ({ pauseData }) => hostPauseData(pauseData)],
  ['KeyValuePairs', everyLevel, isNotEmpty, ({ keyValuePairs }) => hostKeyValuePairs(keyValuePairs)],
  [
    'DepotTracking',
    'job uni',
    hasEntries,
    (_status, { options }) => keep(isTruthy, { Gate: options.gate, TransponderId: options.transponderId }),
  ],
];

/**
 * StatusAddInfo is written even if it has few details, whereas AddInfoZel3 is left out if no field
 * of taskFields applies. hostDetails can be defined further down because function declarations are
 * hoisted. Constants such as hostRegistrationDates have to stand above the table, which reads them
 * while the module loads.
 */
const statusFields: readonly StatusField[] = [
  ['Value', everyLevel, always, 'value'],
  ['DateTime', everyLevel, always, ({ datetime }) => datetime.toISOString()],
  ['ContextNo', everyLevel, isTruthy, 'tourContextNo'],
  ['VerificationCode', 'pro', isTruthy, 'verificationCode'],
  ['OmStatusSyncId', everyLevel, isTruthy, 'syncId'],
  ['StatusId', everyLevel, isTruthy, 'statusId'],
  ['Text', everyLevel, isTruthy, 'text'],
  ['ReasonCodeList', everyLevel, isNotEmpty, ({ reasonCode }) => hostReasonCodes(reasonCode)],
  ['StatusAddInfo', everyLevel, always, hostDetails],
  ['AddInfoHost', 'job', isTruthy, hostRegistrationDates],
  [
    'AddInfoZel3',
    everyLevel,
    hasEntries,
    (status, subject) => writeFields(taskFields, subject.level, status, subject),
  ],
];

/** Returns the details of a status. Details that several statuses share are sent only once, in a container. */
function hostDetails(status: AnyStatus, subject: Subject): HostRecord {
  // The reference id decides between container and own origin. With refId "A" the status starts
  // with { ContainerRefId: "A" } and names no origin. Without one it gets its own Origin. The rows
  // of detailFields and the tracking are added in both cases.
  const { refId } = status.addInfo;
  return {
    ...(refId ? { ContainerRefId: refId } : { Origin: hostOrigin(subject.registration, subject.context) }),
    ...writeFields(detailFields, subject.level, status, subject),
    ...(subject.settings.isTracked && hostTracking(status, subject)),
  };
}

/** Names of the levels in the settings for tracking, which call a package "unit". */
const trackingLevels: Record<TaskLevel, string> = { pro: 'pro', tra: 'tra', job: 'job', uni: 'unit' };

function hostTracking(
  status: AnyStatus,
  { task, level, registration, options, context }: Subject,
): HostRecord {
  // An addressee in the options stands in for the registration, and the last argument of
  // getTracking tells that this has happened.
  const other = options.diffTrackingComObj;
  // Addressees already stored with the status take precedence, and getTracking is then not called.
  const tracking: TrackingAddressees =
    status.tracking ?? context.getTracking(task, other ?? registration, !!other);
  // A rule without levels applies to every level. With ["job", "unit"], a package passes because
  // uni is translated to "unit", while a stop gets an empty record, which adds nothing to its
  // details.
  if (tracking.level && !tracking.level.includes(trackingLevels[level])) return {};
  // Each addressee is dropped separately if it is empty, so a status can have only one of the two.
  return keep(hasEntries, {
    StorageComObj: context.serializer.serialize(tracking.storageComObj, 'ComObject'),
    RemovalComObj: context.serializer.serialize(tracking.removalComObj, 'ComObject'),
  });
}

/**
 * The single entry point of the module: the status always comes from the subject's own task, while
 * the level is taken from the subject as given.
 */
export const hostStatus = (subject: Subject): HostRecord =>
  writeFields(statusFields, subject.level, subject.task.currentStatus, subject);

/*
 * Lists, for each task level, the status fields that are kept together in one JSON text instead of
 * columns of their own. The conditions are predicates under short names: `set` for truthy values,
 * `any` for present ones and `some` for those with entries. The readers are built once and shared
 * between entries; they look up a class by its name in the factory they are given when a value is
 * read. To restore a status, `statusColumns.ts` takes the reader and the field name from each
 * entry.
 */
import { isPresent as any, isTruthy as set, hasEntries as some } from '../../../core/fields';
import { readKeyValuePairs } from '../../data/keyValuePairs';
import type { TaskLevel } from '../../data/taskLevel';
import { asDateTime, asDuration, asList, asPlain, asRecord, asRecords, type Reader } from './storedJson';

/** Whether a value has to be stored. */
export type Condition = (value: unknown) => boolean;

/**
 * How a field without a column of its own is stored. In this order: the condition for planned statuses, the condition
 * for entered ones, the reader if the value has to be converted, and the name of the field if it is stored under
 * another one.
 */
export type StatusKey = [planned: Condition, entered: Condition, read?: Reader | null, field?: string];

/**
 * Marks a kind of status for which the field is not stored at all. `createdBy`, for example, is
 * stored for planned statuses but not for entered ones.
 */
export const never: Condition = () => false;
/**
 * A missing partner and one whose `valid` is false or absent both count as nothing to store. `set`
 * would not do here, because an address object is truthy even if it is not valid.
 */
const valid: Condition = (value) => !!(value as { valid?: boolean } | undefined)?.valid;

const asAddress = asRecord('Address');
const asComObject = asRecord('ComObject');
const asRegistration = asRecord('Registration');
/**
 * Expects a list, as it converts element by element. Units do not use it, since their `packing` is
 * a single `UnitPacking`.
 */
const asPacking = asRecords('Packing');
/**
 * Converts the `datetime` of each element and copies the other members as they are.
 */
const asTimes = asList(asPlain({ datetime: asDateTime }));
/**
 * A stored duration such as 'PT30M' becomes a duration object of 30 minutes. A pause without an
 * `end` can be read too, because empty members are not converted.
 */
const asPause = asPlain({ start: asDateTime, end: asDateTime, targetDuration: asDuration });
/**
 * The location becomes an `Address`, while the estimate around it stays a plain object.
 */
const asEstimate = asPlain({ dateTime: asDateTime, location: asAddress });
/**
 * The inner reader runs if `consolidationStateChanged` has a value, so an element without it is
 * simply copied.
 */
const asMaster = asPlain({ consolidationStateChanged: asPlain({ dateTime: asDateTime }) });

/**
 * Each level spreads these entries first, so an entry of its own with the same name replaces the
 * whole tuple. `ticketId` is stored just for planned statuses here, but `pro` stores it for
 * entered ones too. Nothing is merged, so a replacement has to repeat the reader and the field
 * name, as `additionalTextList` does for `job`. In `statusText`, null fills the place of the
 * reader so that the fourth entry can name the field.
 */
const commonKeys: Record<string, StatusKey> = {
  additionalTextList: [some, some, asRecords('AdditionalText'), '_additionalTextList'],
  createdBy: [set, never],
  createdByDateTime: [set, never, asDateTime],
  flagList: [some, some],
  keyValuePairs: [some, some, readKeyValuePairs],
  lastStatusValue: [set, never],
  origin: [set, never, asRegistration],
  statusId: [set, never],
  statusText: [set, set, null, 'text'],
  syncId: [set, never],
  taskKeyValuePairs: [some, some, readKeyValuePairs],
  ticketId: [set, never],
  tourContextNo: [set, set],
  tracking: [set, set, asPlain({ storageComObj: asComObject, removalComObj: asComObject })],
  transferProps: [some, some],
};

/**
 * The keys are the names in the stored JSON text. Renaming one would make the values in existing
 * rows unreadable, so a renamed field has to keep its key and get its new name as the fourth
 * entry. The same key can be read differently per level: `extraServices` goes to `_extraServices`
 * for `job`, but to `extraServices` for `pro` and `tra`. A field is listed either here or in
 * `statusFields`: `weight` has a column for `job`, but is a JSON field for `uni`.
 */
export const statusKeys: Record<TaskLevel, Record<string, StatusKey>> = {
  pro: {
    ...commonKeys,
    checkpointSummaries: [some, never],
    comObj: [set, never, asComObject],
    driver: [set, never, asRecord('Driver')],
    estimatedEndOfTour: [set, never, asEstimate],
    estimatedStartOfTour: [set, never, asEstimate],
    extraServices: [some, some],
    haulier: [valid, never, asAddress],
    isFromTemplate: [set, set],
    loadingUnitList: [some, some],
    originalComObj: [set, set, asComObject],
    packing: [any, any, asPacking, '_packing'],
    pauseData: [set, set, asPause],
    planningDate: [set, never, asDateTime],
    processingInfo: [
      set,
      never,
      asPlain({
        startTime: asDateTime,
        endTime: asDateTime,
        startTimeLoading: asDateTime,
        endTimeLoading: asDateTime,
        startTimeUnloading: asDateTime,
        endTimeUnloading: asDateTime,
        storageComObj: asComObject,
      }),
    ],
    sealList: [never, some],
    storingPosition: [set, set],
    ticketId: [set, set],
    timestampList: [some, some, asTimes],
    totalPoints: [set, never],
    tourInfo: [set, never, asPlain({ origin: asRegistration, startTime: asDateTime, endTime: asDateTime })],
    tunnelCodes: [set, never],
    vehicleList: [some, never, asRecords('Vehicle')],
    verificationCode: [set, set],
  },
  tra: {
    ...commonKeys,
    addressGroupId: [set, never],
    callData: [set, set],
    dateList: [some, some, asTimes],
    extraServices: [some, some],
    guideNo: [set, set],
    haulier: [valid, never, asAddress],
    lastEmailList: [some, never],
    lastSignerList: [some, never],
    navigationAddInfo: [set, set],
    originalComObj: [set, set, asComObject],
    originalProcessAddInfo: [set, set, asPlain({ planningDate: asDateTime, originalComObj: asComObject })],
    packing: [any, any, asPacking, '_packing'],
    pauseData: [set, set, asPause],
    planningDate: [set, never, asDateTime],
    sealList: [never, some],
    timestampList: [some, some, asTimes],
  },
  job: {
    ...commonKeys,
    additionalTextList: [some, never, asRecords('AdditionalText'), '_additionalTextList'],
    appointmentList: [
      some,
      never,
      asList(
        asPlain({
          dateTime: asDateTime,
          period: asList(asPlain({ dateTime1: asDateTime, dateTime2: asDateTime })),
        }),
      ),
    ],
    authorizationCode: [set, never],
    barcodeValidationRuleList: [some, some],
    callData: [set, set],
    cargoWeight: [set, set],
    chamber: [set, set],
    chamberData: [never, set, asRecords('ChamberData')],
    chamberType: [set, set],
    counterList: [never, some],
    customerRefList: [some, some],
    dateList: [some, some, asTimes],
    desiredPositionNr: [never, any],
    dispatchPartner: [valid, never, asAddress],
    email: [set, set],
    extraServices: [some, some, null, '_extraServices'],
    freightTerms: [set, never],
    haulier: [valid, never, asAddress],
    immediatePayer: [never, any, asRecord('PaymentSignature')],
    openingHoursAddressee: [any, any, asRecord('OpeningHours')],
    openingHoursDispatcher: [any, any, asRecord('OpeningHours')],
    originalComObj: [set, set, asComObject],
    packing: [any, any, asPacking, '_packing'],
    packingAccountTransaction: [
      any,
      any,
      asRecords('PackingAccountTransaction'),
      '_packingAccountTransaction',
    ],
    packingExchangeAddInfo: [never, any, asPlain({ address: asAddress }), '_packingExchangeAddInfo'],
    payment: [any, any, asRecords('Payment'), '_payment'],
    planningDate: [set, never, asDateTime],
    planningTimeOfDay: [set, any],
    positionInfo: [any, any, asRecords('PositionInfo'), '_positionInfo'],
    principalPartner: [valid, never, asAddress],
    processingAddress: [never, any, asAddress],
    processingSequence: [any, never],
    receiptModeList: [some, never],
    receiverRouting: [any, any, asRecord('ReceiverRouting'), '_receiverRouting'],
    receivingPartner: [valid, never, asAddress],
    relation: [set, set],
    satisfactionRating: [some, some, asRecords('SatisfactionRating'), '_satisfactionRating'],
    storageLocation: [set, set],
    taraWeight: [set, set],
    taskSummary: [set, never],
    temperatureZone: [set, never],
    timestampList: [some, some, asTimes],
    trackingStatus: [set, never, asRecord('TrackingStatus'), '_trackingStatus'],
    transferData: [set, set],
  },
  uni: {
    ...commonKeys,
    authorizationElement: [set, any],
    chamber: [set, any],
    chamberType: [set, any],
    customerRefList: [some, some],
    height: [set, never],
    itemList: [some, never],
    length: [set, never],
    masterElement: [set, any, asMaster],
    // Older rows contain a list, of which only the first element is used.
    packing: [any, any, (stored, factory) => asRecord('UnitPacking')([].concat(stored)[0], factory)],
    positionInfoId: [set, set],
    processingInfo: [set, never, asPlain({ storageComObj: asComObject })],
    receiverRouting: [any, any, asRecord('ReceiverRouting'), '_receiverRouting'],
    relation: [set, any],
    routingInfoList: [some, never],
    storageLocation: [set, set],
    subMasterElement: [set, any, asMaster],
    temperatureZone: [set, set],
    transferData: [set, set],
    unitReferenceList: [some, never],
    weight: [set, never],
    width: [set, never],
  },
};

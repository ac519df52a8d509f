/*
 * Checks that records keep their members and classes when they are stored as JSON and read back,
 * and when they are cloned. For each entry of `given`, `filled` makes a record with values unlike
 * the defaults, so that a member that gets lost or reset is noticed. `content` turns this record
 * into plain data once, as the expectation, and does the same with each result. The sample records
 * are built first, from the inner ones to those that contain them, and several entries share them.
 */
import { isObservable, isWriteableObservable, observable, toJSON as toJSONWithObservables } from 'knockout';
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest';
import { type DateTime, moment } from '../../core/date';
import { getProperties } from '../../core/defineProps';
import { fromJSON, toJSON } from '../../core/json';
import { recordClasses } from './recordClasses';
import { TachoArchiveCommentDocument } from './tachoArchiveComment';

type Members = Record<string, unknown>;
interface Cloneable {
  clone(): object;
}

/**
 * Makes a new moment for each use, because moments can be changed in place. The 123 milliseconds
 * show whether a stored time keeps its fraction of a second.
 */
const time = (): DateTime => moment('2024-05-17T08:30:00.123Z');

/**
 * One value for each type name that defineProperty takes. Times are left undefined here, because
 * `filled` sets them in its loop over the prototypes.
 */
const typedValues = { Str: 'text', Int: 7, Float: 1.5, Bool: true, DateTime: undefined };

/**
 * Makes a record whose texts, numbers, flags and times differ from their defaults. `given` contains other members, such
 * as lists.
 */
function filled<T extends object>(type: new () => T, given: Members = {}): T {
  const record = new type();
  const members = record as Members;
  // Writes into an observable instead of replacing it, because `content` tells observables from
  // plain values.
  const write = (name: string, value: unknown) => {
    const member = members[name];
    if (isWriteableObservable(member)) member(value);
    else members[name] = value;
  };
  // Null, undefined and lists match none of the three tests below and keep their initial value
  // unless `given` has one.
  for (const [name, member] of Object.entries(members)) {
    const initial = isObservable(member) ? member() : member;
    if (typeof initial === 'string') write(name, `${name} text`);
    // The length of the name is never 0 and differs between many members, which reveals mixed-up
    // values: `value` becomes 5 and `numberOfPacking` 15.
    if (typeof initial === 'number') write(name, name.length);
    if (typeof initial === 'boolean') write(name, !initial);
  }
  // Sets declared members by their type. In a PositionInfo, `weight` becomes 1.5 and
  // `numberOfPackaging` 7.
  for (const { name, type: valueType } of getProperties(type)) members[name] = typedValues[valueType];
  // Accessors such as those of `observed` are on the prototype of the class that declares them,
  // where Object.entries does not find them. The loop therefore climbs through all ancestors, and
  // replaces just the members that read as a moment.
  for (let prototype = type.prototype; prototype; prototype = Object.getPrototypeOf(prototype)) {
    for (const name of Object.getOwnPropertyNames(prototype)) {
      if (moment.isMoment(members[name])) members[name] = time();
    }
  }
  // Comes last, so that given values win over generated ones. Their own order counts too:
  // `changed` is at the end of the entry for Message, after members whose writing may set it.
  for (const [name, value] of Object.entries(given)) write(name, value);
  return record;
}

/** Converts a record to plain data that can be compared, including the types of its values. */
function content(value: unknown): unknown {
  if (isObservable(value)) return { observable: content(value()) };
  // Moments and durations are objects, so they must be converted before the general case below,
  // which would compare their internals.
  if (moment.isMoment(value)) return { time: value.toISOString() };
  if (moment.isDuration(value)) return { duration: value.toISOString() };
  if (Array.isArray(value)) return value.map(content);
  if (typeof value !== 'object' || value === null) return value;
  // Lists own enumerable members only. A member made by `observed` thus appears as its backing
  // observable, under the name with the underscore.
  const members = Object.entries(value).map(([name, member]) => [name, content(member)]);
  // Only records must keep their classes, because they are cloned later.
  return { record: 'clone' in value && value.constructor.name, ...Object.fromEntries(members) };
}

/**
 * These records are shared by the entries of `given`, so no test may change them.
 */
const image = filled(recordClasses.Image, { markingList: [{ X: 1, Y: 2, Radius: 3 }] });
const geoFence = filled(recordClasses.GeoFence, { geoCoordinateList: [{ latitude: 1, longitude: 2 }] });
const geoPos = filled(recordClasses.GeoPosition, {
  coord: filled(recordClasses.GeoCoord, { altitude: 112.5 }),
});
const address = filled(recordClasses.Address, { geoFence });
const vehicle = filled(recordClasses.Vehicle, { fleets: [{ no: '1', postCode: '2' }] });
const driver = filled(recordClasses.Driver, { driverLicenseCheck: { severity: 'OK', appointment: time() } });
const comObj = new recordClasses.ComObject({ branch: 12, tourNo: 4711, active: true });
const registration = filled(recordClasses.Registration, {
  vehicle,
  _trailerList: [vehicle, vehicle],
  driver,
  coDriver: driver,
  comObj,
});
/**
 * Covers a list of records, a nested plain object and a key whose pair is null.
 */
const keyValuePairs = {
  photos: { type: 'imageList', value: [image] },
  price: { type: 'amount', value: { amount: 5, currency: 'EUR' } },
  none: null,
};
/**
 * `filled` would turn `deleted` to true, but MiscItem.copyFrom leaves this member out, so a clone
 * would differ. False is what a new item has anyway.
 */
const tracked = { deleted: false, currentStatusValidTime: time(), keyValuePairs };
const signer = { signerName: 'A', signerType: 'EMPLOYEE', signatureData: 'data:' };
const addInfo = filled(recordClasses.AddInfo, {
  signerLegitimationNo: filled(recordClasses.LegitimationNo),
  coSignerList: [signer],
  signerOfPackingExchange: signer,
  geoPos,
  mileage: 5,
  anonymous: { element: { a: 1 } },
});
const appointment = filled(recordClasses.TachoArchiveAppointment, {
  timestamps: filled(recordClasses.TachoArchiveAppointmentTimestamps),
});
/**
 * Only accounts of principals have an order code, so this type lets all three members be checked.
 */
const account = { type: 'principal', id: '1', orderCode: '2' };

/**
 * Fills both VehicleCheckStatus and CheckListStatus. `damageStatus` within the reason is an
 * observable inside a plain object, a depth that `filled` does not reach by itself.
 */
const status = {
  damageStatus: 'ADDED',
  targetDamageStatus: { damageStatus: 'REPAIRED', dateTime: time() },
  reasonCode: [
    {
      code: 'FL',
      damageStatus: observable('ADDED'),
      damageClassificationFlags: [1],
      representation: '',
      text: '',
    },
  ],
  flagList: ['SERVER'],
  master: { '.status': 'TYRE', '.flags': { remark: 'mandatory', image: { acquire: 'mandatory' } } },
  _remark: '',
  image: [image],
  editStateRemark: 'mandatory',
  editStateDocImage: 'call',
};
const vehicleStatus = filled(recordClasses.VehicleCheckStatus, status);
const listStatus = filled(recordClasses.CheckListStatus, status);
/**
 * Members for LoadingUnit. They include `deleted: false` from `tracked`.
 */
const unit = {
  ...tracked,
  owner: { addr: address, branch: '12' },
  addr: address,
  images: [image],
  geoPos,
  origin: registration,
};
const loadingUnit = filled(recordClasses.LoadingUnit, unit);
const checked = { vehicle, loadingUnit, mileage: 5, operatingHours: '2.5' };
/**
 * Members that the results of check lists and of vehicle checks have in common.
 */
const check = {
  geoPos,
  remark: 'late',
  signerLegitimationNo: filled(recordClasses.LegitimationNo),
  registration,
  unregisteredVehicle: vehicle,
  coSignerList: [signer],
};

/** For each class, the members that `filled` cannot make by itself, such as lists. */
const given: { [Name in keyof typeof recordClasses]?: Members } = {
  AddInfo: { ...addInfo },
  AdditionalText: { flagList: ['ALERT_1_SHOWN'] },
  Address: { geoFence, geoPosition: geoPos },
  AddressData: { geoFence, addressGroups: [{ id: '1' }] },
  CheckListElement: { ...checked, status: [listStatus] },
  CheckListResult: {
    ...check,
    elementList: [filled(recordClasses.CheckListElement, { status: [listStatus] })],
    loadingUnitList: [{ no: '1', type: 'SWAP_BODY', subType: '', status: [listStatus] }],
  },
  CheckListStatus: status,
  ComObject: { ...comObj },
  CoupleState: { conflicts: ['1'] },
  Customer: { geoFence, tourMasterData: [{ no: '1' }] },
  DangerousGoods: { dangerousText: [filled(recordClasses.DangerousText)] },
  Driver: { ...driver },
  ExtraService: { keyValuePairs: [{ key: '1' }] },
  Fueling: { itemList: [{ name: 'cloth', costs: { value: 1 } }] },
  GeoPosition: { ...geoPos },
  Image: { markingList: image.markingList },
  ItemManagementTransaction: { source: { branch: { no: '1' } }, image: [image] },
  LoadingUnit: unit,
  Message: {
    attachmentList: [filled(recordClasses.MessageAttachment)],
    origin: registration,
    currentStatus: filled(recordClasses.MessageStatus, { addInfo }),
    changed: false,
  },
  MiscItem: {
    ...tracked,
    addressGroups: [{ id: '1' }],
    stateSummaryList: [filled(recordClasses.StateSummaryListElement)],
  },
  OpeningHours: { from1: moment.duration('08:00'), to1: moment.duration('16:30') },
  Packing: {
    differenceList: [filled(recordClasses.PackingDifference)],
    statusList: [filled(recordClasses.PackingStatus)],
    posInfo: filled(recordClasses.PositionInfo),
    sourceAccount: account,
  },
  PackingAccountTransaction: { packingList: [filled(recordClasses.PackingType)] },
  PackingAccountTransactionHost: {
    dispatcher: address,
    origin: registration,
    sourceAccount: { branch: { no: '1' } },
  },
  Payment: { allowedMethods: ['CASH'], invoiceDate: time() },
  PositionInfo: { dangerousGoodsList: [filled(recordClasses.DangerousGoods)], keyValuePairs },
  ReasonCode: {},
  ReceiverRouting: { relationList: [{ recType: '1', value: '2' }] },
  Registration: { ...registration, _trailerList: [vehicle] },
  SatisfactionRating: { flags: { remark: { acquire: 'call' } }, remark: 'kind', image: [image] },
  TachoArchiveComment: { documentList: [filled(TachoArchiveCommentDocument)] },
  TachoArchiveDriverEvent: {},
  TachoArchiveEvent: { commentHashes: ['1'] },
  TachoArchiveFault: {},
  TachoArchiveInstruction: { violationHashes: ['1'], signature: signer },
  TachoArchiveOrganizerTask: { appointmentList: [appointment] },
  TachoArchiveSpecialActivity: { signer: filled(recordClasses.TachoArchiveSpecialActivitySigner) },
  TachoArchiveViolation: { instructionHashes: ['1'] },
  TrackingStatus: { currentComObj: comObj, reasonCode: [filled(recordClasses.ReasonCode)] },
  UnitPacking: { destinationAccount: account },
  VehicleCheckResult: {
    ...check,
    vehicleTypeList: [filled(recordClasses.VehicleType, { status: [vehicleStatus] })],
    loadingUnitList: [{ no: '1', type: 'SWAP_BODY', subType: '', status: [vehicleStatus] }],
  },
  VehicleCheckStatus: status,
  VehicleType: { ...checked, status: [vehicleStatus] },
};

// The records were filled with the same time. A clone of PackingAccountTransactionHost, which
// takes the present time instead of copying its timestamp, therefore still equals the expectation.
beforeAll(() => {
  // The clock stands still, because some clones get the present time.
  vi.useFakeTimers({ now: time().valueOf() });
});
afterAll(() => {
  vi.useRealTimers();
});

// A class is tested only if `given` has an entry for it. The entry may be empty, as for
// ReasonCode, and `filled` then sets what it can.
describe.each(Object.entries(given))('%s', (name, members) => {
  // The cast goes through unknown because recordClasses also contains the group `Status`, which
  // cannot be constructed and so must not get an entry in `given`.
  const type = recordClasses[name as keyof typeof recordClasses] as unknown as new () => Cloneable;
  // Runs while vitest collects the tests, before beforeAll stops the clock. Times in the record
  // must therefore come from `filled` or `given`, not from the present time.
  const record = filled(type, members);
  // Taken once, before any storing or cloning, so both tests compare with the untouched record.
  const expected = content(record);

  test('is the same after it was stored as JSON', () => {
    // Observables are stored as their values.
    const write = JSON.stringify(expected).includes('"observable"') ? toJSONWithObservables : toJSON;
    // Reading starts from the class alone, so nested records get their classes back only through
    // the JSON rules of their members. `content` includes the class names of cloneable records and
    // thereby notices one that stayed plain data.
    expect(content(fromJSON(write(record), type))).toEqual(expected);
  });

  test('is cloned with all its members', () => {
    expect(content(record.clone())).toEqual(expected);
  });
});

import { isObservable, isWriteableObservable, observable, toJSON as toJSONWithObservables } from 'knockout';
import { describe, expect, test } from 'vitest';
import { type DateTime, moment } from '../../core/date';
import { getProperties } from '../../core/defineProps';
import { fromJSON, toJSON } from '../../core/json';
import { Address } from './address';
import { AddressData } from './addressData';
import { CheckListElement } from './checkListElement';
import { CheckListResult } from './checkListResult';
import { CheckListStatus } from './checkListStatus';
import { ReasonCodeElement } from './checkStatus';
import { ComObject } from './comObject';
import { CoupleState } from './coupleState';
import { Customer } from './customer';
import { Driver } from './driver';
import { Fueling } from './fueling';
import { GeoFence } from './geoFence';
import { GeoPosition } from './geoPosition';
import { Image } from './image';
import { LegitimationNo } from './legitimationNo';
import { LoadingUnit } from './loadingUnit';
import { Registration } from './registration';
import { Vehicle } from './vehicle';
import { VehicleCheckResult } from './vehicleCheckResult';
import { VehicleCheckStatus } from './vehicleCheckStatus';
import { VehicleType } from './vehicleType';

type Members = Record<string, unknown>;
type RecordClass = new () => object;

const time = (): DateTime => moment('2024-05-17T08:30:00.123Z');

const typedValues = { Str: 'text', Int: 7, Float: 1.5, Bool: true, DateTime: time() };

/** Every text, number and flag of the record gets a value that is not its default; the rest is given. */
function filled<T extends object>(type: new () => T, given: Members = {}): T {
  const record = new type();
  const members = record as Members;
  const write = (name: string, value: unknown) => {
    const member = members[name];
    if (isWriteableObservable(member)) member(value);
    else members[name] = value;
  };
  for (const [name, member] of Object.entries(members)) {
    const initial = isObservable(member) ? member() : member;
    if (typeof initial === 'string') write(name, `${name} text`);
    if (typeof initial === 'number') write(name, name.length);
    if (typeof initial === 'boolean') write(name, !initial);
  }
  for (const property of getProperties(type)) members[property.name] = typedValues[property.type];
  for (const [name, value] of Object.entries(given)) write(name, value);
  return record;
}

/** What a record holds, with the kinds of its values, in a form that can be compared. */
function content(value: unknown): unknown {
  if (isObservable(value)) return { observable: content(value()) };
  if (moment.isMoment(value)) return { time: value.toISOString() };
  if (moment.isDuration(value)) return { duration: value.toISOString() };
  if (Array.isArray(value)) return value.map(content);
  if (typeof value !== 'object' || value === null) return value;
  const members = Object.entries(value).map(([name, member]) => [name, content(member)]);
  // Only records must come back as what they were: they are cloned later.
  return { record: 'clone' in value && value.constructor.name, ...Object.fromEntries(members) };
}

const position = () => {
  const geoPosition = filled(GeoPosition);
  geoPosition.coord.altitude = 112.5;
  return geoPosition;
};
const geoFence = () => filled(GeoFence, { geoCoordinateList: [{ latitude: 1, longitude: 2 }] });
const image = () => filled(Image, { markingList: [{ X: 1, Y: 2, Radius: 3 }] });
const vehicle = () => filled(Vehicle, { fleets: [{ no: '1', postCode: '2' }] });
const driver = () => filled(Driver, { driverLicenseCheck: { severity: 'OK' } });
const registration = () =>
  filled(Registration, {
    vehicle: vehicle(),
    _trailerList: [vehicle(), vehicle()],
    driver: driver(),
    coDriver: driver(),
    comObj: new ComObject({ branch: 12, tourNo: 4711, active: true }),
  });
const loadingUnit = () =>
  filled(LoadingUnit, {
    owner: { addr: filled(Address), branch: '12' },
    addr: filled(Address),
    currentStatusValidTime: time(),
    keyValuePairs: { photos: { type: 'imageList', value: [image()] } },
    images: [image()],
    geoPos: position(),
    origin: registration(),
    deleted: false,
  });
const reasonCode = () =>
  Object.assign(new ReasonCodeElement(), { code: 'FL', damageStatus: observable('ADDED') });
const checkStatus = (type: typeof VehicleCheckStatus | typeof CheckListStatus) =>
  filled<VehicleCheckStatus | CheckListStatus>(type, {
    damageStatus: 'ADDED',
    targetDamageStatus: { damageStatus: 'REPAIRED', dateTime: time() },
    reasonCode: [reasonCode()],
    flagList: ['SERVER'],
    master: { '.status': 'TYRE', '.flags': { remark: 'mandatory', image: { acquire: 'mandatory' } } },
    image: [image()],
    datetime: time(),
    editStateRemark: 'mandatory',
    editStateDocImage: 'call',
  });
const signer = { signerName: 'A', signerType: 'EMPLOYEE', signatureData: 'data:' };
const checkedObject = { loadingUnit: loadingUnit(), vehicle: vehicle(), mileage: 5, operatingHours: '2.5' };
const checkResult = {
  datetime: time(),
  geoPos: position(),
  remark: 'late',
  signerLegitimationNo: filled(LegitimationNo),
  registration: registration(),
  unregisteredVehicle: vehicle(),
  coSignerList: [signer],
};

/** Members that screens bind to are stored with their values. */
const withObservables = [
  registration(),
  loadingUnit(),
  checkStatus(VehicleCheckStatus),
  checkStatus(CheckListStatus),
  filled(VehicleType, { ...checkedObject, status: [checkStatus(VehicleCheckStatus)] }),
  filled(CheckListElement, { ...checkedObject, status: [checkStatus(CheckListStatus)] }),
  filled(VehicleCheckResult, {
    ...checkResult,
    vehicleTypeList: [filled(VehicleType, { status: [checkStatus(VehicleCheckStatus)] })],
    loadingUnitList: [{ no: '1', type: 'SWAP_BODY', subType: '', status: [checkStatus(VehicleCheckStatus)] }],
  }),
  filled(CheckListResult, {
    ...checkResult,
    elementList: [filled(CheckListElement, { status: [checkStatus(CheckListStatus)] })],
    loadingUnitList: [{ no: '1', type: 'SWAP_BODY', subType: '', status: [checkStatus(CheckListStatus)] }],
  }),
];

const plain = [
  filled(Address, { geoFence: geoFence() }),
  filled(AddressData, { geoFence: geoFence(), addressGroups: [{ id: '1' }] }),
  filled(Customer, { geoFence: geoFence(), tourMasterData: [{ no: '1' }] }),
  filled(CoupleState, { conflicts: ['1'] }),
  filled(Driver, { driverLicenseCheck: { severity: 'OK', appointment: time() } }),
  filled(Fueling, { itemList: [{ name: 'cloth', costs: { value: 1 } }] }),
  position(),
  image(),
];

const rows = [
  ...plain.map((record) => ({ name: record.constructor.name, record, write: toJSON })),
  ...withObservables.map((record) => ({
    name: record.constructor.name,
    record,
    write: (value: unknown) => toJSONWithObservables(value),
  })),
];

describe.each(rows)('$name', ({ record, write }) => {
  test('comes back from its stored form', () => {
    expect(content(fromJSON(write(record), record.constructor as RecordClass))).toEqual(content(record));
  });
  test('is cloned whole', () => {
    expect(content(record.clone())).toEqual(content(record));
  });
});

import { getObjectValue, setObjectValue } from '../../core/objectPath';
import { Driver } from '../data/driver';
import type { Registration as RegistrationRecord } from '../data/registrationRecord';
import { Subcontractor } from '../data/subcontractor';
import { isSameVehicle } from './vehicleNames';

/** How an item has changed: it got its first value, got another one, or lost its value. */
export type ChangeStatus = 'registered' | 'changed' | 'unregistered';

/** Paths in the record of all items that are registered by their number or name. */
const paths = {
  deviceId: 'deviceId',
  tourNo: 'tourNo',
  driverNo: 'driver.driverNo',
  addInfoDriverName: 'registrationAddInfo.driver.name',
  addInfoDriverPhone: 'registrationAddInfo.driver.phone',
  coDriverNo: 'coDriver.driverNo',
  branch: 'branch',
  subcontractor: 'subcontractor.subcontractorNo',
  user: 'user.userName',
  label: 'label',
  vehicleNo: 'vehicle.vehicleNo',
  vehicleRegNo: 'vehicle.vehicleRegNo',
  hubId: 'hubId',
};
export type ItemName = keyof typeof paths;
export type Items = Record<ItemName, string>;
export const itemNames = Object.keys(paths) as ItemName[];

export const addressees = ['comObj', 'hubComObj', 'rerouteComObj'] as const;
export type Addressee = (typeof addressees)[number];

type ChangedName = ItemName | Addressee | 'vehicleSymbolicName' | 'trailerNo' | 'trailerRegNo';
/** How the items of a registration have changed. Items that stayed the same are missing. */
export type ChangeMap = Partial<Record<ChangedName, ChangeStatus>>;

export const isAnyChanged = (changes: ChangeMap): boolean => Object.keys(changes).length > 0;

export const toText = (value: unknown): string => (value == null ? '' : String(value));
export const trimmed = (value: unknown): string => toText(value).trim();

/**
 * Whether another driver follows the former one, or none does. Returns false if there was no driver before. Ignores
 * leading zeros, because some back-ends add them.
 */
export function isOtherDriver(former: string, next: string): boolean {
  const [before, now] = [former, next].map((number) => number.replace(/^0+(?=.)/, ''));
  return !!before && before !== now;
}

/** A registered person: the number of a driver, the name of a user, or both. */
interface Person {
  driver?: string;
  user?: string;
}

/**
 * Whether two registrations are of different people. Undefined if they cannot be compared: one is empty, or one has
 * only a driver and the other only a user. That happens because a driver's card may be read late, and because users are
 * logged off.
 */
export function isSomebodyElse(former: Person, next: Person): boolean | undefined {
  const [before, now] =
    former.driver && next.driver ? [former.driver, next.driver] : [former.user, next.user];
  return before && now ? isOtherDriver(before, now) : undefined;
}

/**
 * Clears the details of the former driver, subcontractor or vehicle, so that the next one does not get them. A driver
 * without a number keeps them, because their card may be read before their number is known.
 */
const clearDetails: { [Name in ItemName]?: (record: RegistrationRecord, next: string) => void } = {
  driverNo: (record, next) => {
    if (isOtherDriver(readItem(record, 'driverNo'), next)) record.driver = new Driver();
  },
  coDriverNo: (record, next) => {
    if (isOtherDriver(readItem(record, 'coDriverNo'), next)) record.coDriver = new Driver();
  },
  subcontractor: (record) => {
    record.subcontractor = new Subcontractor();
  },
  vehicleNo: ({ vehicle }) => {
    const known = { vehicleIdentNo: '', vehicleExternalNo: 0, vehicleSymbolicName: '', vehicleSubType: '' };
    Object.assign(vehicle, known, { fleets: [] });
  },
};

export const readItem = (record: RegistrationRecord, name: ItemName): string =>
  toText(getObjectValue(record, paths[name]));

export function writeItem(record: RegistrationRecord, name: ItemName, value: string): void {
  clearDetails[name]?.(record, value);
  const { registrationAddInfo } = record;
  // Replaces this object instead of changing it, because copies of the record share it.
  if (name.startsWith('addInfo')) registrationAddInfo.driver = { ...registrationAddInfo.driver };
  setObjectValue(record, paths[name], value);
}

export function statusOfChange(former: string, value: string): ChangeStatus {
  if (!value) return 'unregistered';
  return former ? 'changed' : 'registered';
}

/** Returns what has changed between two states of the record. */
export function findChanges(former: RegistrationRecord, record: RegistrationRecord): ChangeMap {
  const changes: ChangeMap = {};
  const compare = (name: ChangedName, before: string, now: string) => {
    if (now !== before) changes[name] = statusOfChange(before, now);
  };
  for (const name of itemNames) compare(name, readItem(former, name), readItem(record, name));
  for (const name of addressees) compare(name, toText(former[name].comId), toText(record[name].comId));
  compare('trailerNo', former.trailer.vehicleNo, record.trailer.vehicleNo);
  compare('trailerRegNo', former.trailer.vehicleRegNo, record.trailer.vehicleRegNo);
  return changes;
}

/**
 * Whether the driver or the vehicle is another one, so that an open check has to start again. A vehicle that has only
 * got a number is still the same vehicle.
 */
export function isForOthers(former: RegistrationRecord, record: RegistrationRecord): boolean {
  const changes = findChanges(former, record);
  const { driverNo, user, vehicleNo, vehicleRegNo, trailerNo, trailerRegNo } = changes;
  const isOtherTruck = (vehicleNo || vehicleRegNo) && !isSameVehicle(former.vehicle, record.vehicle);
  const isOtherTrailer = (trailerNo || trailerRegNo) && !isSameVehicle(former.trailer, record.trailer);
  const isNextDriver =
    driverNo === 'registered' || isOtherDriver(former.driver.driverNo, record.driver.driverNo);
  return !!(isNextDriver || user || isOtherTruck || isOtherTrailer);
}

/**
 * Returns the total change of an item that may have changed before an answer of the back-end, and has changed by it.
 *
 * @param former the value before the answer
 * @param status how the item had already changed before the answer; missing if it had not
 */
function statusOfAnswer(former: string, status?: ChangeStatus): ChangeStatus {
  if (former) return status === 'registered' ? status : 'changed';
  return status === 'unregistered' ? 'changed' : 'registered';
}

/** Applies an item of an answer. Returns whether it was different before. */
export function applyAnsweredItem(
  record: RegistrationRecord,
  name: ItemName,
  value: string,
  changes: ChangeMap,
): boolean {
  const former = readItem(record, name);
  if (value === former) return false;
  changes[name] = statusOfAnswer(former, changes[name]);
  writeItem(record, name, value);
  return true;
}

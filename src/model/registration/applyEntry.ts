import type { ComObject } from '../data/comObject';
import type { Driver } from '../data/driver';
import type { Registration as RegistrationRecord } from '../data/registrationRecord';
import type { Vehicle } from '../data/vehicle';
import { RegistrationType } from '../utils/appConstants';
import type { DerivedValues } from './derivedValues';
import { nameSigner } from './driverName';
import {
  type Addressee,
  addressees,
  type ChangeMap,
  type ItemName,
  type Items,
  readItem,
  statusOfChange,
  toText,
  trimmed,
  writeItem,
} from './registrationItems';
import { getLogonRule } from './vehicleLogon';
import { isNamed } from './vehicleNames';

/**
 * A change of the registration, as it was entered. Missing items stay as they are. Null or an empty text ends the
 * registration of an item.
 */
export interface Entry {
  items: { [Name in ItemName]?: string | null };
  /** Further details of the driver, the co-driver and the vehicle. */
  driver?: Partial<Driver>;
  coDriver?: Partial<Driver>;
  vehicle?: Partial<Vehicle>;
  /**
   * If this is set, the registration is sent even if nothing has changed. With the value "vehicleRegNo", the request
   * includes the plate.
   */
  force?: unknown;
  /** Whether nothing was entered, and the present items are applied again, because settings or details have changed. */
  isRepeated?: boolean;
}

export interface AppliedEntry {
  changes: ChangeMap;
  /** Whether the present registration has to be sent to the back-end. */
  isRegistered: boolean;
  /** The former values of items that are no longer registered. */
  removed: Partial<Items> & { comObj?: ComObject };
}

/**
 * Whether the back-end has to unregister anything. Returns false if only a plate was removed, because the back-end
 * knows vehicles by their number.
 */
export const isAnythingRemoved = (removed: AppliedEntry['removed']): boolean =>
  Object.keys(removed).some((name) => name !== 'vehicleRegNo');

/** Writes an entry to the record of the registration. */
export function applyEntry(
  record: RegistrationRecord,
  entry: Entry,
  derived: DerivedValues,
  logonMode: unknown,
): AppliedEntry {
  const changes: ChangeMap = {};
  const removed: AppliedEntry['removed'] = {};
  const { items, force } = entry;
  const formerVehicle = { ...record.vehicle };
  let isRegistered = Boolean(force);

  const given = (name: ItemName): string => {
    const value = items[name];
    return value === undefined ? readItem(record, name) : toText(value);
  };
  /** Changes an item on the device. The back-end is not notified. */
  const changeItem = (name: ItemName, value: string): void => {
    const former = readItem(record, name);
    if (value === former) return;
    changes[name] = statusOfChange(former, value);
    writeItem(record, name, value);
  };
  /** Changes an item, and notes that the back-end has to be notified. */
  const register = (name: ItemName, value: string): void => {
    const former = readItem(record, name);
    changeItem(name, value);
    if (!changes[name]) return;
    if (value) isRegistered = true;
    else removed[name] = former;
  };
  const registerDriver = (role: 'driver' | 'coDriver'): void => {
    const name = `${role}No` as const;
    register(name, trimmed(given(name)));
    if (changes[name] !== 'unregistered') Object.assign(record[role], entry[role]);
    nameSigner(record[role]);
  };
  /**
   * Whether this number belongs to the former vehicle. It may be another name of this vehicle, or the first number of a
   * vehicle that was only known by its plate.
   */
  const isSameAsFormer = (vehicleNo: string): boolean => {
    const plate = trimmed(items.vehicleRegNo);
    const names = [formerVehicle.vehicleNo, formerVehicle.vehicleRegNo];
    const wentByPlate = !!plate && names.every((name) => name === plate);
    return !!vehicleNo && (wentByPlate || isNamed(formerVehicle, vehicleNo));
  };
  const registerVehicle = (): void => {
    const { vehicle } = record;
    const rule = getLogonRule(logonMode, vehicle.registrationType);
    const select = (name: 'vehicleNo' | 'vehicleRegNo'): string => {
      if (rule[name] === 'kept') return readItem(record, name);
      return rule[name] === 'given' ? given(name) : derived.derive(name, given(name));
    };
    const vehicleNo = select('vehicleNo');
    const vehicleRegNo = select('vehicleRegNo');
    register('vehicleNo', trimmed(vehicleNo));
    const isSame = isSameAsFormer(vehicle.vehicleNo);
    // The new number has cleared the other details of the vehicle. If it is still the same vehicle, they are restored.
    if (isSame) Object.assign(vehicle, formerVehicle, { vehicleNo: vehicle.vehicleNo });
    Object.assign(vehicle, entry.vehicle);
    // The plate is derived a second time, because the expression may use the new number.
    const isDerived = rule.vehicleRegNo === 'derived';
    register(
      'vehicleRegNo',
      trimmed(isDerived ? derived.derive('vehicleRegNo', vehicleRegNo) : vehicleRegNo),
    );
    // The plate in the record still belongs to the former vehicle, so it is cleared.
    if (changes.vehicleNo && !changes.vehicleRegNo && !isSame && force !== 'vehicleRegNo')
      changeItem('vehicleRegNo', '');
  };
  const address = (name: Addressee): void => {
    const former = record[name];
    const addressee = derived.deriveAddressee(name);
    if (!addressee || addressee.isEqual(former)) return;
    record[name] = addressee;
    if (!addressee.valid) changes[name] = 'unregistered';
    else changes[name] = former.valid ? 'changed' : 'registered';
    if (name !== 'comObj') return;
    if (addressee.valid) isRegistered = true;
    else removed.comObj = former;
  };

  // The order matters: expressions use the registration type of the vehicle, and the items that are registered before.
  Object.assign(record.vehicle, entry.vehicle);
  register('deviceId', trimmed(given('deviceId')));
  changeItem('tourNo', trimmed(given('tourNo')));
  record.lastTourNo = record.tourNo || record.lastTourNo;
  registerDriver('driver');
  register('addInfoDriverName', trimmed(given('addInfoDriverName')));
  register('addInfoDriverPhone', trimmed(given('addInfoDriverPhone')));
  registerDriver('coDriver');
  changeItem('branch', trimmed(derived.derive('branch', given('branch'))));
  register('subcontractor', trimmed(derived.derive('subcontractor', given('subcontractor'))));
  register('user', trimmed(derived.derive('user', given('user'))));
  changeItem('label', derived.derive('label', given('label')));
  registerVehicle();
  changeItem('hubId', derived.derive('hubId', given('hubId')));
  addressees.forEach(address);

  // If a request lacks the name that the box gave the vehicle, the back-end forgets it. So the registration is sent after
  // every entry, with this name.
  const { vehicleSymbolicName, registrationType } = record.vehicle;
  if (vehicleSymbolicName && registrationType === RegistrationType.DRAVIK) {
    isRegistered ||= !entry.isRepeated;
    if (isRegistered) changes.vehicleSymbolicName = 'changed';
  }
  // Listeners for the device and the hub do not distinguish between the kinds of change, so they always get "changed".
  for (const name of ['deviceId', 'hubId'] as const) if (changes[name]) changes[name] = 'changed';
  return { changes, isRegistered, removed };
}

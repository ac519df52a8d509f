import { type ObservableArray, observableArray } from 'knockout';
import { type Duration, moment } from '../../core/date';
import { JSONProperty } from '../../core/json';
import { readDecimal } from '../../core/numbers';
import type { CheckStatus } from './checkStatus';
import { cloned, copyOf } from './copy';
import { LoadingUnit } from './loadingUnit';
import { Vehicle } from './vehicle';

/**
 * Converts operating hours to a duration. A number or text is a count of hours, as the driver types it. Only stored
 * texts are durations, such as "PT2H30M".
 */
export function toOperatingHours(value: Duration | string | number | null): Duration | null {
  if (typeof value === 'string' && value.startsWith('P')) return moment.duration(value);
  if (typeof value !== 'string' && typeof value !== 'number') return value;
  return moment.duration(readDecimal(value) || 0, 'hours');
}

/** One inspected object of a check. */
export abstract class CheckedObject<Status extends CheckStatus> {
  @JSONProperty(Vehicle) vehicle: Vehicle | null = null;
  @JSONProperty(LoadingUnit) loadingUnit: LoadingUnit | null = null;
  status: ObservableArray<Status> = observableArray();
  mileage: number | null = null;
  fuelConsumption: number | null = null;
  gasConsumption: number | null = null;
  _operatingHours: Duration | null = moment.duration(0);
  /** "truck", "trailer", "loadingUnit" or the name of another object. */
  name: string;

  constructor(name = '') {
    this.name = name;
  }

  get operatingHours(): Duration | null {
    return this._operatingHours;
  }

  set operatingHours(value: Duration | string | number | null) {
    this._operatingHours = toOperatingHours(value);
  }

  clone(): this {
    return copyOf(this, { vehicle: cloned, loadingUnit: cloned, status: cloned });
  }
}

export const findByName = <Checked extends { name: string }>(list: ObservableArray<Checked>, name: string) =>
  list().find((checked) => checked.name === name);

/** Returns the object with this name. If there is none, a new one is added to the end of the list. */
export function findOrAdd<Checked extends { name: string }>(
  list: ObservableArray<Checked>,
  name: string,
  type: new (name: string) => Checked,
): Checked {
  const found = findByName(list, name);
  if (found) return found;
  const added = new type(name);
  list.push(added);
  return added;
}

export function removeByName<Checked extends { name: string }>(
  list: ObservableArray<Checked>,
  name: string,
): void {
  list(list().filter((checked) => checked.name !== name));
}

import { getObjectValue } from '../../core/objectPath';
import { Driver } from '../data/driver';
import { Subcontractor } from '../data/subcontractor';
import { Vehicle } from '../data/vehicle';

/** Copies texts to a record from these paths of the back-end's data. A missing text becomes empty. */
export function fill<T extends object>(record: T, source: unknown, paths: { [Name in keyof T]?: string }): T {
  for (const name of Object.keys(paths) as (keyof T)[])
    record[name] = (getObjectValue(source, paths[name]) ?? '') as T[keyof T];
  return record;
}

// These functions read the registered items of a device from the back-end's answers.

export const readVehicle = (source: unknown): Vehicle =>
  fill(new Vehicle(), source, {
    vehicleNo: 'No',
    vehicleRegNo: 'RegistrationNo',
    vehicleIdentNo: 'IdentificationNo',
    vehicleType: 'Type',
  });

export const readDriver = (source: unknown): Driver =>
  fill(new Driver(), source, {
    driverNo: 'No',
    driverCardNo: 'CardNo',
    driverName1: 'Address.Name1',
    driverName2: 'Address.Name2',
    driverName3: 'Address.Name3',
    driverType: 'Type',
  });

export const readSubcontractor = (source: unknown): Subcontractor =>
  fill(new Subcontractor(), source, {
    subcontractorNo: 'Id',
    name: 'Name',
    address: 'Address',
    phone: 'Phone',
    email: 'Email',
    web: 'Web',
    postcode: 'Postcode',
    city: 'City',
  });

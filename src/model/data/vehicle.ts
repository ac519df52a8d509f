import { Registered } from './registered';

export interface Fleet {
  branchNo: string;
  name: string;
  type: string;
  description?: string;
  no?: string;
  postCode?: string;
  street?: string;
}

const FLEET_FIELDS = ['branchNo', 'description', 'name', 'no', 'postCode', 'street', 'type'] as const;

export const isFleetEqual = (a: Fleet, b: Fleet): boolean =>
  FLEET_FIELDS.every((field) => a[field] === b[field]);

/** A truck or a trailer. */
export class Vehicle extends Registered {
  vehicleNo = '';
  /** The licence plate. */
  vehicleRegNo = '';
  vehicleIdentNo = '';
  vehicleExternalNo = 0;
  vehicleSymbolicName = '';
  vehicleType = '';
  /** The type by which the check list of a vehicle check is chosen. */
  vehicleSubType = '';
  /** A `RegistrationType`. */
  registrationType = '';
  fleets: Fleet[] = [];
}

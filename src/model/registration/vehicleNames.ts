import type { Vehicle } from '../data/vehicle';

export type NamedVehicle = Pick<Vehicle, 'vehicleNo' | 'vehicleRegNo' | 'vehicleIdentNo'>;

/** A plate as it is stored. */
export const toPlate = (text?: string): string => (text ?? '').toUpperCase().trim();

/** Compares plates without blanks and hyphens, because people and back-ends write them in different ways. */
export const isSamePlate = (one?: string, other?: string): boolean => {
  const [first, second] = [one, other].map((plate) => toPlate(plate).replace(/[\s-]/g, ''));
  return first === second;
};

/**
 * Whether the vehicle has this number, plate or identification number. Some pages use the plate as number, and boxes
 * use the identification number.
 */
export const isNamed = ({ vehicleNo, vehicleRegNo, vehicleIdentNo }: NamedVehicle, name: string): boolean =>
  !!name && (name === vehicleNo || name === vehicleIdentNo || isSamePlate(name, vehicleRegNo));

export const isSameVehicle = (one: NamedVehicle, other: NamedVehicle): boolean =>
  [other.vehicleNo, other.vehicleRegNo, other.vehicleIdentNo].some((name) => isNamed(one, name));

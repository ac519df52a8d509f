import type { Vehicle } from '../data/vehicle';

export type NamedVehicle = Pick<Vehicle, 'vehicleNo' | 'vehicleRegNo' | 'vehicleIdentNo'>;

/** A plate as it is stored. */
export const toPlate = (text?: string): string => (text ?? '').toUpperCase().trim();

/** People and back-ends write the same plate with blanks, with hyphens, or without. */
export const isSamePlate = (one?: string, other?: string): boolean => {
  const [first, second] = [one, other].map((plate) => toPlate(plate).replace(/[\s-]/g, ''));
  return first === second;
};

/** Some pages take the plate for the number, and boxes take the identification for it. */
export const isNamed = ({ vehicleNo, vehicleRegNo, vehicleIdentNo }: NamedVehicle, name: string): boolean =>
  !!name && (name === vehicleNo || name === vehicleIdentNo || isSamePlate(name, vehicleRegNo));

export const isSameVehicle = (one: NamedVehicle, other: NamedVehicle): boolean =>
  [other.vehicleNo, other.vehicleRegNo, other.vehicleIdentNo].some((name) => isNamed(one, name));

import type { Duration } from '../../../core/date';
import { hasEntries, isTruthy, keep } from '../../../core/fields';
import type { HostRecord } from '../../../core/objectSerializer';
import type { Vehicle } from '../../data/vehicle';

/** Mileage, total consumption and operating hours of a vehicle. */
export interface MovementValues {
  mileage?: number | null;
  fuelConsumption?: number | null;
  gasConsumption?: number | null;
  operatingHours?: Duration | null;
}

/** Returns null for a vehicle without a number, and for a truck without any values. */
export function hostVehicleMovement(
  values: MovementValues,
  vehicle?: Pick<Vehicle, 'vehicleNo' | 'vehicleRegNo'> | null,
  isTrailer = false,
): HostRecord | null {
  if (!vehicle?.vehicleNo) return null;
  const movement = keep(isTruthy, {
    Group: isTrailer && 'TRAILER',
    Mileage: values.mileage,
    TotalFuelUsed: values.fuelConsumption,
    TotalGasUsed: values.gasConsumption,
    OperatingHours: values.operatingHours?.toISOString(),
  });
  if (!hasEntries(movement)) return null;
  return { No: vehicle.vehicleNo, ...keep(isTruthy, { RegistrationNo: vehicle.vehicleRegNo }), ...movement };
}

import type { UnfinishedVehicle } from '../../../model/data/unfinishedCheck';
import type { VehicleType } from '../../../model/data/vehicleType';

/** An open check as the version before would have stored it: it knew only whose damages had been reported. */
export function toFormerCheck(text: string): string {
  const { vehicles } = JSON.parse(text, (name, value) => (name === 'description' ? undefined : value));
  const former = (vehicles as UnfinishedVehicle<Record<keyof VehicleType, unknown[]>>[])
    .filter(({ element }) => element.status.length)
    .map(({ report, ...vehicle }) => ({ ...vehicle, reportedNumber: report?.number }));
  return JSON.stringify({ vehicles: former });
}

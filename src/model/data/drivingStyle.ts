import { moment } from '../../core/date';
import { copied, copyOf } from './copy';

/** How a driver drove a vehicle over a period. Higher grades are better. */
export class DrivingStyle {
  period = { from: moment.invalid(), to: moment.invalid() };
  distance = 0;
  fuelConsumption = 0;
  motionFuelConsumption = 0;
  driverRank = 0;
  grades = {
    acceleratedPedalCycles: 0,
    brakeDistance: 0,
    brakeProfile: 0,
    cruiseControlDistance: 0,
    engineSpeedSpeedClass: 0,
    maxSpeedDistance: 0,
    rollDistance: 0,
    speedCycles: 0,
    stopFuelConsumptions: 0,
    stops: 0,
    total: 0,
  };

  clone(): this {
    return copyOf(this, { period: copied, grades: copied });
  }
}

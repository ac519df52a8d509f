import type { Observable } from 'knockout';
import { isSamePlate } from '../../model/registration/vehicleNames';
import type { VehicleCheckVm } from '../vehicleCheckVm';

/** The mileage and the operating hours that were entered for a lorry. */
export interface Reading {
  number: string;
  values: unknown[];
}

/** Mileage and operating hours belong to the lorry for which the driver typed them. */
export const meters = {
  _meters(): Observable<unknown>[] {
    return [this.mileage, this.operatingHours] as Observable<unknown>[];
  },

  /**
   * Notes the meter values of the entered lorry. Call this when the page of the vehicle opens, before the driver
   * changes anything.
   */
  keepReadings(): void {
    // Nothing is noted on the first visit, or if the driver returns before their last entries were applied.
    if (this._isEntering || !this._defectOwners.truck.number) return;
    this._readings.unshift({
      number: this._enteredNumbers().truck,
      values: this._meters().map((meter) => meter()),
    });
  },

  /**
   * Called when the driver has changed to another lorry. Values that they have not typed for it are replaced by its
   * former values, or cleared.
   */
  _changeMeters(number: string): void {
    const typed = this.mileage();
    const former = this._readings[0]?.values ?? [];
    const own = this._readings.find((reading) => isSamePlate(reading.number, number));
    for (const [index, meter] of this._meters().entries())
      if (!meter() || meter() === former[index]) meter(own?.values[index] || '');
    this.lacksMileage = !!typed && !this.mileage();
  },
} satisfies ThisType<VehicleCheckVm>;

import type { Observable } from 'knockout';
import { isSamePlate } from '../../model/registration/vehicleNames';
import type { VehicleCheckVm } from '../vehicleCheckVm';

/** What the driver has typed of a lorry's meters. */
export interface Reading {
  number: string;
  values: unknown[];
}

/** Mileage and operating hours belong to the lorry that the driver had entered when he typed them. */
export const meters = {
  _meters(): Observable<unknown>[] {
    return [this.mileage, this.operatingHours] as Observable<unknown>[];
  },

  /** To be called when the page of the vehicle has opened: what changes there is about the lorry that is entered there. */
  keepReadings(): void {
    // At first the page only offers something.
    if (this._isEntering || !this._held.truck.number) return;
    this._readings.unshift({
      number: this._enteredNumbers().truck,
      values: this._meters().map((meter) => meter()),
    });
  },

  /** The driver has gone on to another lorry: what he has not typed for it goes, or makes way for what he had. */
  _changeMeters(number: string): void {
    const typed = this.mileage();
    const former = this._readings[0]?.values ?? [];
    const own = this._readings.find((reading) => isSamePlate(reading.number, number));
    for (const [index, meter] of this._meters().entries())
      if (!meter() || meter() === former[index]) meter(own?.values[index] || '');
    this.lacksMileage = !!typed && !this.mileage();
  },
} satisfies ThisType<VehicleCheckVm>;

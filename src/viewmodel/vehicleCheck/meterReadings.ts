import type { Observable } from 'knockout';
import { isSamePlate } from '../../model/registration/vehicleNames';

/** The values that were entered for a lorry. */
interface Reading {
  number: string;
  values: unknown[];
}

/** Mileage and operating hours belong to the lorry for which the driver typed them. */
export class MeterReadings {
  /** The values of the lorries that were entered before, the latest first. */
  private readonly readings: Reading[] = [];

  /** @param meters the values that the page shows */
  constructor(private readonly meters: readonly Observable[]) {}

  /** Remembers the values of a lorry. Call this before the driver changes anything. */
  keep(number: string): void {
    this.readings.unshift({ number, values: this.meters.map((meter) => meter()) });
  }

  /**
   * Called when the driver has entered another lorry. Values that the driver has typed for this lorry stay. Other
   * values are replaced by the values that were remembered for this lorry, or cleared.
   */
  changeTo(number: string): void {
    const former = this.readings[0]?.values ?? [];
    const own = this.readings.find((reading) => isSamePlate(reading.number, number));
    for (const [index, meter] of this.meters.entries())
      if (!meter() || meter() === former[index]) meter(own?.values[index] || '');
  }
}

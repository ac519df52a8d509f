/*
 * Methods that run with a `VehicleCheckVm` as `this`. The trailer switches change the view model
 * and `data().trailerValue` in one call, so that both hold the same choice.
 */
import type { VehicleCheckVm } from '../vehicleCheckVm';

/** The choice of the results of a vehicle and its trailer. */
export const vehicleResultChoice = {
  _resultType(): string {
    // A visible truck takes precedence; `vehicleType()` counts only without one.
    return this.checkVehicleVisible('truck') ? 'truck' : this.vehicleType();
  },

  switchStatusTrailerFlag(value: string): void {
    this._statusTrailerFlag(value);
    this.data().trailerValue = value;
  },

  switchStatusTrailerOkFlag(value: string): void {
    this._fixedTrailerResult.choose('OK');
    this.data().trailerValue = value;
  },

  switchStatusTrailerNokFlag(value: string): void {
    this._fixedTrailerResult.choose('NOK');
    this.data().trailerValue = value;
  },

  switchStatusTrailerHokFlag(value: string): void {
    this._fixedTrailerResult.choose('HOK');
    this.data().trailerValue = value;
  },
} satisfies ThisType<VehicleCheckVm>;

import { isRestored } from '../check/checkMarks';
import type { VehicleCheckVm } from '../vehicleCheckVm';

/** From the check list the driver can go back and enter another vehicle or trailer, or none. */
export const changedVehicles = {
  /** Has what was recorded follow the vehicles that are entered now. */
  followVehicles(): void {
    for (const [vehicleType, number] of Object.entries(this._checkedNumbers()))
      if (vehicleType in this._reportedNumbers && this._reportedNumbers[vehicleType] !== number)
        this._dropReported(vehicleType);
    if (this._isDepartureCheck()) this._followTrailer();
  },

  /** By vehicle type; empty where there is none. */
  _checkedNumbers(): Record<string, string> {
    if (!this._isDepartureCheck()) return { loadingUnit: this.loadingUnitNumber() };
    const { truck, trailer } = this._vehicles();
    return { truck: truck?.vehicleNo ?? '', trailer: trailer?.vehicleNo ?? '' };
  },

  /** The earlier damages of all that is checked are there. */
  isReported(): boolean {
    const numbers = Object.entries(this._checkedNumbers());
    return (
      this.damageReport() &&
      numbers.every(([type, number]) => !number || number === this._reportedNumbers[type])
    );
  },

  /** Damages of earlier checks stay with the vehicle that has them. */
  _dropReported(vehicleType: string): void {
    const current = this.vehicleType();
    this.setVehicleType(vehicleType);
    const element = this._element();
    for (const status of (element?.status() ?? []).filter(isRestored)) this._drop(status);
    if (!element?.status().length) this.data().removeVehicleType(vehicleType);
    this.setVehicleType(current);
    delete this._reportedNumbers[vehicleType];

    const vehicles = this.data().vehicleTypeList();
    this.damageReport(vehicles.some(({ status }) => status().some(isRestored)));
    if (vehicleType !== 'truck') return;
    this.vehicleInfos(undefined);
    this.lastOperatingHours('');
  },

  /** The defects of a trailer wait while there is none: its field may have been emptied by mistake. */
  _followTrailer(): void {
    const check = this.data();
    const waiting = this._uncoupledTrailer;
    if (!this.checkVehicleVisible('trailer')) {
      this.addOrRemoveVehicleType('trailer', false, true);
      this._uncoupledTrailer = check.getVehicleType('trailer') ?? waiting;
      check.removeVehicleType('trailer');
    } else if (waiting) {
      check.vehicleTypeList.push(waiting);
      this._uncoupledTrailer = undefined;
    }
  },
} satisfies ThisType<VehicleCheckVm>;

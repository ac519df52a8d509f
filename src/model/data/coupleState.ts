import { copied, copyOf } from './copy';

export interface CoupledUnit {
  loadingUnitBranch: string;
  loadingUnitNo: string;
  loadingUnitType: string;
}

const noUnit = (): CoupledUnit => ({ loadingUnitBranch: '', loadingUnitNo: '', loadingUnitType: '' });

/** Which trailer or loading units a vehicle is coupled with, and since when. */
export class CoupleState {
  /** "ADD" (coupled) or "REMOVE" (uncoupled). */
  action = '';
  conflicts: unknown[] = [];
  /** In ISO 8601, as the back-end sends it. */
  fromTime = '';
  toTime = '';
  loadingUnit1 = noUnit();
  loadingUnit2 = noUnit();
  vehicleNo = '';
  trailerNo = '';

  clone(): this {
    return copyOf(this, { loadingUnit1: copied, loadingUnit2: copied });
  }
}

import { type ObservableArray, observableArray } from 'knockout';
import { JSONProperty } from '../../core/json';
import type { CheckStatus } from './checkStatus';
import { cloned, copied } from './copy';
import { Dated } from './dated';
import { GeoPosition } from './geoPosition';
import { LegitimationNo } from './legitimationNo';
import { Registration } from './registrationRecord';
import type { Signer } from './signer';
import { Vehicle } from './vehicle';

/** A loading unit that was coupled to the vehicle during the check. */
export class CoupledLoadingUnit<Status extends CheckStatus> {
  no = '';
  type = '';
  subType = '';
  status: Status[] = [];
}

/** A whole check. `datetime` is the time when the driver began it, or the time of saving if that was on a later day. */
export abstract class CheckResult<Status extends CheckStatus> extends Dated {
  /** The check's unique id, from the moment it is saved. */
  version: string | number = '';
  /** Overall result of the truck or the loading unit. */
  value = '';
  trailerValue = '';
  text = '';
  @JSONProperty(GeoPosition) geoPos: GeoPosition | null = null;
  remark: string | undefined = undefined;
  signerName = '';
  signatureData = '';
  signerType = '';
  @JSONProperty(LegitimationNo) signerLegitimationNo: LegitimationNo | undefined = undefined;
  signerAuthorizationCode: string | undefined = undefined;
  loadingUnitList: ObservableArray<CoupledLoadingUnit<Status>> = observableArray();
  @JSONProperty(Registration) registration: Registration | null = null;
  @JSONProperty(Vehicle) unregisteredVehicle: Vehicle | null = null;
  @JSONProperty(Vehicle) unregisteredTrailer: Vehicle | null = null;
  /** Whether the check is for the unregistered vehicle and trailer instead of the registered ones. */
  useForUnregisteredVehicle = false;
  coSignerList: Signer[] = [];
  /** "DEPARTURE_CHECK", "LOADING_CHECK" or "DEVICE". */
  checkType = '';

  abstract clone(): this;
}

/**
 * Rules for copying a check. The unregistered vehicles have no rule: they belong to the screen, and all copies share
 * them.
 */
export const checkResultRules = {
  geoPos: cloned,
  signerLegitimationNo: cloned,
  loadingUnitList: <Status extends CheckStatus>(units: CoupledLoadingUnit<Status>[]) =>
    units.map((unit) => ({ ...unit, status: cloned(unit.status) })),
  registration: cloned,
  coSignerList: copied,
};

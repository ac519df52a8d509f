import type { Observable, ObservableArray } from 'knockout';
import type { CallParams } from '../../contracts/baseVm';
import type { MasterDataEntry } from '../../masterData/mdArrayManager';
import type { CheckStatus } from '../../model/data/checkStatus';
import type { LoadingUnit } from '../../model/data/loadingUnit';
import type { vehicleCheck } from '../../settings/vehicleCheck';

/** The settings of the module to which a check belongs. Only the module of the vehicle check has all of them. */
export type CheckSettings = Partial<typeof vehicleCheck> & {
  /** True if the vehicle is registered somewhere else, so the check must not change its registration. */
  registerVehicle?: boolean;
  /** The settings of the page on which the driver enters the vehicles or the loading unit to check. */
  dataView?: { showButtonsCoupleDecoupleTrailer?: boolean };
};

/** An entry of a list, or the text that the driver typed instead. */
export type Selection<Entry> = Observable<Entry | string | null | undefined>;

/**
 * The view model of the registration, as far as a check uses it: mostly fields in which the driver enters vehicle,
 * trailer and people.
 */
export interface CheckRegistration {
  readonly driverName: Observable<string>;
  readonly coDriverName: Observable<string>;
  readonly vehicleNo: Observable<string>;
  readonly vehicleRegNo: Observable<string>;
  readonly trailerNo: Observable<string>;
  readonly trailerRegNo: Observable<string>;
  readonly registeredTrailerRegNo: Observable<string>;
  readonly searchTextTrailer: Observable<string | undefined>;
  readonly selectedVehicle: Selection<MasterDataEntry>;
  readonly selectedTrailer: Selection<MasterDataEntry>;
  readonly trailerList: ObservableArray<MasterDataEntry>;
  /**
   * Loading units on the vehicle (1) and on the trailer (2). The driver has selected the first two on the page. The
   * others are the numbers of units that were coupled before.
   */
  readonly viewSelectedLoadingUnit1?: Observable<LoadingUnit | null | undefined>;
  readonly viewSelectedLoadingUnit2?: Observable<LoadingUnit | null | undefined>;
  readonly coupledLoadingUnit1?: Observable<string>;
  readonly coupledLoadingUnit2?: Observable<string>;
  /** Deselects vehicles that a list has selected by itself, if the driver has typed other plates. */
  dropOffers(): void;
  setTrailer(action: 'coupleTrailer' | 'decoupleTrailer'): Promise<unknown>;
  saveVehicleRegNo(): Promise<unknown>;
  saveTrailerRegNo(registrationType: string): Promise<unknown>;
  unregisterUser(): Promise<unknown>;
}

/** The view model that takes and shows photos, as far as a check uses it. */
export interface CheckPhotos {
  getImagesFromVehicleCheck(status: CheckStatus | undefined, contentType: string): unknown;
  saveImagesToVehicleCheck(status: CheckStatus): unknown;
}

/** The view model to which a check belongs, as far as the check uses it. */
export interface CheckParent {
  readonly callParams?: CallParams;
  settings(): CheckSettings | undefined;
  readonly registration: CheckRegistration;
  /** Created after the check, so the constructor of the check must not use this member. */
  readonly image: CheckPhotos;
  readonly loadingUnit?: { data(): { loadingUnits(): LoadingUnit[] } };
  /** @param distance in kilometres */
  saveInitialPositionDistance(distance: number): unknown;
}

import type { Observable, ObservableArray } from 'knockout';
import type { CallParams } from '../../contracts/baseVm';
import type { MasterDataEntry } from '../../masterData/mdArrayManager';
import type { CheckStatus } from '../../model/data/checkStatus';
import type { LoadingUnit } from '../../model/data/loadingUnit';
import type { vehicleCheck } from '../../settings/vehicleCheck';

/** The module of a check has all of them, other modules have settings of their own. */
export type CheckSettings = Partial<typeof vehicleCheck> & {
  /** The vehicle is registered elsewhere. */
  registerVehicle?: boolean;
  /** Where the driver enters what a check list is about. */
  dataView?: { showButtonsCoupleDecoupleTrailer?: boolean };
};

/** An entry of a list, or the text that the driver typed instead. */
export type Selection<Entry> = Observable<Entry | string | null | undefined>;

/** What the driver enters about vehicle, trailer and people. */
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
  /** The loading units of the vehicle (1) and of the trailer (2): chosen in the view, or coupled before. */
  readonly viewSelectedLoadingUnit1?: Observable<LoadingUnit | null | undefined>;
  readonly viewSelectedLoadingUnit2?: Observable<LoadingUnit | null | undefined>;
  readonly coupledLoadingUnit1?: Observable<string>;
  readonly coupledLoadingUnit2?: Observable<string>;
  /** Vehicles that lists have offered give way to the plates that were typed. */
  dropOffers(): void;
  setTrailer(action: 'coupleTrailer' | 'decoupleTrailer'): Promise<unknown>;
  saveVehicleRegNo(): Promise<unknown>;
  saveTrailerRegNo(registrationType: string): Promise<unknown>;
  unregisterUser(): Promise<unknown>;
}

/** Where photos are taken and looked at. */
export interface CheckPhotos {
  getImagesFromVehicleCheck(status: CheckStatus | undefined, contentType: string): unknown;
  saveImagesToVehicleCheck(status: CheckStatus): unknown;
}

/** What checks use of the view model that they belong to. */
export interface CheckParent {
  readonly callParams?: CallParams;
  settings(): CheckSettings | undefined;
  readonly registration: CheckRegistration;
  /** Made after the check: nothing of it is there yet while the check is made. */
  readonly image: CheckPhotos;
  readonly loadingUnit?: { data(): { loadingUnits(): LoadingUnit[] } };
  /** @param distance in kilometres */
  saveInitialPositionDistance(distance: number): unknown;
}

import type { Observable, ObservableArray } from 'knockout';
import type { MasterDataParameters } from '../../contracts/masterDataRequests';
import type { MasterDataEntry } from '../../masterData/mdArrayManager';
import type { LoadingUnit } from '../../model/data/loadingUnit';
import type { Registration } from '../../model/data/registrationRecord';
import type { ChangeMap } from '../../model/registration/registrationItems';
import type { Subscriber } from '../base/subscriptions';
import type { LoadingUnitVm } from '../loadingUnitVm';
import type { PeripheryVm } from '../peripheryVm';

/** The members of the module's view model that the registration uses. */
export interface RegistrationParent extends Subscriber {
  /** Called when the registration has changed. A workflow may add this function. */
  onRegistrationChanged?(changes: ChangeMap, registration: Registration): unknown;
  /** Updates the master data. */
  readonly software: {
    requestVehicleMasterData(full?: boolean): Promise<unknown>;
    requestDriverMasterData(parameters?: MasterDataParameters, full?: boolean): Promise<unknown>;
    /** Returns the given vehicles that are near the device. */
    requestVehicleIdsInProximity(vehicles: MasterDataEntry[], kind?: string): Promise<MasterDataEntry[]>;
  };
  /** Finds the boxes of vehicles and connects with them. */
  readonly periphery: Pick<
    PeripheryVm,
    | 'btSearchResult'
    | 'dravikIsStarted'
    | 'isBluetoothAvailable'
    | 'startBluetoothDeviceSearch'
    | 'stopBluetoothDeviceSearch'
    | 'getBluetoothDevice'
    | 'setBluetoothDevice'
    | 'setBluetoothDevicesByRegistration'
    | 'startDravik'
    | 'removeBluetoothBondWithDevice'
  >;
  /** Created after `RegistrationVm`, whose constructor must not use this member. */
  readonly loadingUnit: Pick<LoadingUnitVm, 'data' | 'getData'>;
  /** Also created after `RegistrationVm`. */
  readonly vehicleCheck: {
    searchForLoadingUnit(
      searchText: string | undefined,
      list: ObservableArray<LoadingUnit>,
      selected: Observable<LoadingUnit | null | undefined>,
      vehicleType: string,
    ): void;
  };
}

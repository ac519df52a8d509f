import type { Observable, ObservableArray } from 'knockout';
import type { MasterDataParameters } from '../../contracts/masterDataRequests';
import type { MasterDataEntry } from '../../masterData/mdArrayManager';
import type { LoadingUnit } from '../../model/data/loadingUnit';
import type { Registration } from '../../model/data/registration';
import type { ChangeMap } from '../../model/registration/items';
import type { Subscriber } from '../base/subscriptions';
import type { LoadingUnitVm } from '../loadingUnitVm';
import type { PeripheryVm } from '../peripheryVm';

/** What the registration uses of the view model that it belongs to. */
export interface RegistrationParent extends Subscriber {
  /** A workflow may bring this. */
  onRegistrationChanged?(changes: ChangeMap, registration: Registration): unknown;
  /** Where master data is renewed. */
  readonly software: {
    requestVehicleMasterData(full?: boolean): Promise<unknown>;
    requestDriverMasterData(parameters?: MasterDataParameters, full?: boolean): Promise<unknown>;
    /** Those of the vehicles that are near the device. */
    requestVehicleIdsInProximity(vehicles: MasterDataEntry[], kind?: string): Promise<MasterDataEntry[]>;
  };
  /** Where the boxes of vehicles are found and connected. */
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
  /** Made after the registration: nothing of it is there yet while that is made. */
  readonly loadingUnit: Pick<LoadingUnitVm, 'data' | 'getData'>;
  /** Made after the registration, too. */
  readonly vehicleCheck: {
    searchForLoadingUnit(
      searchText: string | undefined,
      list: ObservableArray<LoadingUnit>,
      selected: Observable<LoadingUnit | null | undefined>,
      vehicleType: string,
    ): void;
  };
}

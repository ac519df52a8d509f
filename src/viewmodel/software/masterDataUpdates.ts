import type { MasterDataParameters } from '../../contracts/masterDataRequests';
import { evaluateExpression } from '../../core/codeBinder';
import type { MasterDataEntry } from '../../masterData/mdArrayManager';
import type { MiscItem } from '../../model/data/miscItem';
import type { SoftwareVm } from '../softwareVm';

/** Requests only new master data, or everything with `full`. */
type Check = (parameters?: MasterDataParameters, full?: boolean) => Promise<void>;

const check = <Name extends string>(name: Name) =>
  function (this: Record<Name, { checkForUpdate: Check }>, ...parameters: Parameters<Check>): Promise<void> {
    return this[name].checkForUpdate(...parameters);
  };

/** Updates master data at the request of a page. */
export const masterData = {
  requestBranches: check('mdBranches'),
  requestContacts: check('mdContacts'),
  requestVehicleTypeMasterData: check('mdVehicleType'),
  requestStockLocationMasterData: check('mdStockLocation'),
  requestDriverMasterData: check('mdDriver'),
  requestSubcontractorMasterData: check('mdSubcontractor'),
  requestUserMasterData: check('mdUser'),
  requestDddDriverEventMasterData: check('mdDddDriverEvent'),
  requestLoadingUnitMasterData: check('mdLoadingUnit'),

  requestPacking(full?: boolean): Promise<void> {
    return this.mdPacking.checkForUpdate(undefined, full);
  },

  requestAnonymousMasterData(types?: string[], full?: boolean): Promise<void> {
    return this.mdAnonymous.checkForUpdate(types, full);
  },

  requestAddressData(types?: string[], full?: boolean): Promise<void> {
    return this.mdAddress.checkForUpdate(types, full);
  },

  requestCustomerAddress(full?: boolean): Promise<void> {
    return this.mdCustomer.checkForUpdate(this.registration.getBranch(), full);
  },

  requestStoragePointsMasterData(reset?: boolean): Promise<void> {
    return this.mdStoragePoints.checkForUpdate(reset);
  },

  /** Requests the items that an expression of the settings selects. If it fails, all items are requested. */
  requestMiscItemMasterData(full?: boolean): Promise<void> {
    let filter: MasterDataParameters = {};
    try {
      const text = this.mdSettings.getSettings('core.masterData.miscItems.filter');
      filter = evaluateExpression(text, { self: this }) ?? {};
    } catch {
      // Without a filter, the answer only contains more items.
    }
    return this.mdMiscItem.checkForUpdate(filter, full);
  },

  getMasterMiscItemSet(checkpoint?: string): MiscItem[] {
    return this.mdMiscItem.getMasterMiscItemSet(checkpoint);
  },

  requestVehicleMasterData(full?: boolean): Promise<void> {
    const settings = this.mdSettings.getGroup('core.masterData');
    const branch = this.registration.getBranch();
    const branches: Record<string, string[] | undefined> = {
      registration: branch ? [branch] : [],
      list: settings.vehicleBranchList,
    };
    const parameters = {
      onlyActivated: true,
      includeSubcontractor: settings.vehicleIncludeSubcontractor,
      includeFleets: settings.vehicleIncludeFleets,
      branchNoList: branches[settings.vehicleFilterByBranch] ?? [],
    };
    return this.mdVehicle.checkForUpdate(parameters, full);
  },

  /** Returns the given vehicles that are near the device. */
  requestVehicleIdsInProximity(vehicles: MasterDataEntry[], type: string): Promise<MasterDataEntry[]> {
    const { trailer, vehicle } = this.mdSettings.getSettings('core.registration');
    const { radiusForVehicleIdsInProximity, maxAgeOfGeoposition } = type === 'TRAILER' ? trailer : vehicle;
    return this.mdVehicle.getVehicleIdsInProximity(
      radiusForVehicleIdsInProximity,
      maxAgeOfGeoposition,
      type,
      vehicles,
    );
  },

  requestRepOrdersMasterData(full?: boolean): Promise<void> {
    return this.mdRepOrders.checkForUpdate(this._getOrderFilter('repOrders'), full);
  },

  requestReducedRepOrdersMasterData(full?: boolean): Promise<void> {
    return this.mdReducedRepOrders.checkForUpdate(this._getOrderFilter('reducedRepOrders'), full);
  },

  _getOrderFilter(kind: 'repOrders' | 'reducedRepOrders'): MasterDataParameters {
    const settings = this.mdSettings.getGroup('core.masterData')[kind];
    return {
      fillUserName: settings.fillUserNameForRepOrderTemplates,
      skipDeviceUserRestrictions: settings.skipDeviceUserRestrictionsForRepOrderTemplates,
      filterByBranch: settings.filterByBranch,
    };
  },

  requestCheckSettings(): Promise<void> {
    return this.mdSettings.checkForUpdate();
  },

  reloadTranslations(): Promise<void> {
    return this.languageModule.reloadLanguages();
  },
} satisfies ThisType<SoftwareVm>;

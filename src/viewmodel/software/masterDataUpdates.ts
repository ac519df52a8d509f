import type { MasterDataParameters } from '../../contracts/masterDataRequests';
import { evaluateExpression } from '../../core/codeBinder';
import type { MasterDataEntry } from '../../masterData/mdArrayManager';
import type { SoftwareVm } from '../softwareVm';

/**
 * Functions by which pages update master data. They complete the request, for example with the branch.
 * `softwareServices.ts` has those that only pass on the parameters of the page.
 */
export const masterData = {
  requestPacking(full?: boolean): Promise<void> {
    return this.mdPacking.checkForUpdate(undefined, full);
  },

  requestCustomerAddress(full?: boolean): Promise<void> {
    return this.mdCustomer.checkForUpdate(this.registration.getBranch(), full);
  },

  /** Requests the items that an expression of the settings selects. If it fails, all items are requested. */
  requestMiscItemMasterData(full?: boolean): Promise<void> {
    let filter: MasterDataParameters = {};
    try {
      const text = this.mdSettings.getSettings('core.masterData.miscItems.filter');
      filter = evaluateExpression(text, { self: this }) ?? {};
    } catch {
      // The error can be ignored: without a filter, the answer only contains more items.
    }
    return this.mdMiscItem.checkForUpdate(filter, full);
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
} satisfies ThisType<SoftwareVm>;

import type { MasterDataParameters } from '../../contracts/masterDataRequests';
import { evaluateExpression } from '../../core/codeBinder';
import { Container } from '../../core/dependencyInjection';
import { MdAddress } from '../../masterData/mdAddress';
import { MdAnonymous } from '../../masterData/mdAnonymous';
import type { MasterDataEntry } from '../../masterData/mdArrayManager';
import { MdBranches } from '../../masterData/mdBranches';
import { MdContacts } from '../../masterData/mdContacts';
import { MdCustomer } from '../../masterData/mdCustomer';
import { MdDddDriverEvent } from '../../masterData/mdDddDriverEvent';
import { MdDriver } from '../../masterData/mdDriver';
import { MdLoadingUnit } from '../../masterData/mdLoadingUnit';
import { MdMiscItem } from '../../masterData/mdMiscItem';
import { MdPacking } from '../../masterData/mdPacking';
import { MdReducedRepOrders } from '../../masterData/mdReducedRepOrders';
import { MdRepOrders } from '../../masterData/mdRepOrders';
import { MdStockLocation } from '../../masterData/mdStockLocation';
import { MdStoragePoints } from '../../masterData/mdStoragePoints';
import { MdSubcontractor } from '../../masterData/mdSubcontractor';
import { MdUser } from '../../masterData/mdUser';
import { MdVehicle } from '../../masterData/mdVehicle';
import { MdVehicleType } from '../../masterData/mdVehicleType';
import type { MiscItem } from '../../model/data/miscItem';
import type { SoftwareVm } from '../softwareVm';

/** Asks for what is new, or with `full` for everything. */
type Check = (parameters?: MasterDataParameters, full?: boolean) => Promise<void>;

const check =
  (getManager: () => new () => { checkForUpdate: Check }): Check =>
  (parameters, full) =>
    Container.get(getManager()).checkForUpdate(parameters, full);

/** Master data that is renewed when a screen asks for it. */
export const masterData = {
  requestBranches: check(() => MdBranches),
  requestContacts: check(() => MdContacts),
  requestVehicleTypeMasterData: check(() => MdVehicleType),
  requestStockLocationMasterData: check(() => MdStockLocation),
  requestDriverMasterData: check(() => MdDriver),
  requestSubcontractorMasterData: check(() => MdSubcontractor),
  requestUserMasterData: check(() => MdUser),
  requestDddDriverEventMasterData: check(() => MdDddDriverEvent),
  requestLoadingUnitMasterData: check(() => MdLoadingUnit),

  requestPacking(full?: boolean): Promise<void> {
    return Container.get(MdPacking).checkForUpdate(undefined, full);
  },

  requestAnonymousMasterData(types?: string[], full?: boolean): Promise<void> {
    return Container.get(MdAnonymous).checkForUpdate(types, full);
  },

  requestAddressData(types?: string[], full?: boolean): Promise<void> {
    return Container.get(MdAddress).checkForUpdate(types, full);
  },

  requestCustomerAddress(full?: boolean): Promise<void> {
    return Container.get(MdCustomer).checkForUpdate(this.registration.getBranch(), full);
  },

  requestStoragePointsMasterData(reset?: boolean): Promise<void> {
    return Container.get(MdStoragePoints).checkForUpdate(reset);
  },

  /** Which items are asked for is an expression of the settings; one that fails asks for all. */
  requestMiscItemMasterData(full?: boolean): Promise<void> {
    let filter: MasterDataParameters = {};
    try {
      const text = this.mdSettings.getSettings('core.masterData.miscItems.filter');
      filter = evaluateExpression(text, { self: this }) ?? {};
    } catch {
      // Without a filter there are only more items.
    }
    return Container.get(MdMiscItem).checkForUpdate(filter, full);
  },

  getMasterMiscItemSet(checkpoint?: string): MiscItem[] {
    return Container.get(MdMiscItem).getMasterMiscItemSet(checkpoint);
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
    return Container.get(MdVehicle).checkForUpdate(parameters, full);
  },

  /** Those of the vehicles that are near. */
  requestVehicleIdsInProximity(vehicles: MasterDataEntry[], type: string): Promise<MasterDataEntry[]> {
    const { trailer, vehicle } = this.mdSettings.getSettings('core.registration');
    const { radiusForVehicleIdsInProximity, maxAgeOfGeoposition } = type === 'TRAILER' ? trailer : vehicle;
    return Container.get(MdVehicle).getVehicleIdsInProximity(
      radiusForVehicleIdsInProximity,
      maxAgeOfGeoposition,
      type,
      vehicles,
    );
  },

  requestRepOrdersMasterData(full?: boolean): Promise<void> {
    return Container.get(MdRepOrders).checkForUpdate(this._getOrderFilter('repOrders'), full);
  },

  requestReducedRepOrdersMasterData(full?: boolean): Promise<void> {
    return Container.get(MdReducedRepOrders).checkForUpdate(this._getOrderFilter('reducedRepOrders'), full);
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

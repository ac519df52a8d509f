/*
 * Turns requests for master data into calls of the web service, adding what the caller need not
 * know: the registered branch, user or vehicle, the position, and choices made by settings. Nearly
 * all calls run inside whileBusy, whose `sync` flag decides whether the app shows that the driver
 * has to wait. The answers go back to the caller unchanged, and nothing is repeated here after a
 * failure. The statuses of partners are the exception, as they are stored directly.
 */
import type { MasterDataAnswer, MasterDataParameters } from '../../contracts/masterDataRequests';
import type { DateTime } from '../../core/date';
import { Container, Inject, Service } from '../../core/dependencyInjection';
import { whileBusy } from '../../core/whileBusy';
import { MdSettings } from '../../masterData/mdSettings';
import { MdStatus } from '../../masterData/mdStatus';
import { GeoModule } from '../positions/geoModule';
import { Registration } from '../registration/registration';
import type { MiscItemFilter } from '../webservice/operations/itemOperations';
import { WebService } from '../webservice/webservice';

type Answer = Promise<MasterDataAnswer | null>;

/** Requests master data from the back-end, for the managers that store them. */
@Service()
export class MasterDataRequests {
  @Inject(() => WebService) private readonly webService!: WebService;
  @Inject(() => Registration) private readonly registration!: Registration;
  @Inject(() => MdSettings) private readonly mdSettings!: MdSettings;
  @Inject(() => GeoModule) private readonly geoModule!: GeoModule;

  constructor() {
    Container.fillInjectionsOf(this);
  }

  /**
   * A lastRequestTime in the filter limits the answer to newer records; without a filter, all
   * vehicles are requested.
   */
  requestVehicleMasterData(filter?: MasterDataParameters, sync?: boolean): Answer {
    return whileBusy(sync, () => this.webService.getVehicleMasterData(filter));
  }

  /**
   * Takes no filter, so each call brings the complete list.
   */
  requestVehicleTypeMasterData(sync?: boolean): Answer {
    return whileBusy(sync, () => this.webService.getVehicleTypeMasterData());
  }

  requestPackingMasterData(lastRequestTime?: DateTime, sync?: boolean): Answer {
    // The branch is read when the method is called, so a later change of the registration does not
    // affect this request.
    const branch = this.registration.getBranch();
    return whileBusy(sync, () => this.webService.getPackingMasterData(lastRequestTime, branch));
  }

  requestStockLocationMasterData(sync?: boolean): Answer {
    const { enable, hubComObjForOrigin } = this.mdSettings.getSettings('tracking');
    // The hub's object is used only if both settings are on. With enable true and
    // hubComObjForOrigin false, for example, getComObj() is used.
    const comObj =
      enable && hubComObjForOrigin ? this.registration.getHubComObj() : this.registration.getComObj();
    return whileBusy(sync, () => this.webService.getStockLocationMasterData(comObj));
  }

  requestBranchesMasterData(sync?: boolean): Answer {
    return whileBusy(sync, () => this.webService.getBranchesMasterData());
  }

  requestContactsMasterData(filter?: MasterDataParameters, sync?: boolean): Answer {
    return whileBusy(sync, () => this.webService.getContactsMasterData(filter));
  }

  /**
   * Here `sync` is required and comes before the filter, the reverse of the order in the methods
   * above.
   */
  requestDriverMasterData(sync: boolean, filter?: MasterDataParameters): Answer {
    const branch = this.registration.getBranch();
    // The branch comes after the spread, so the registered one wins over a branch in the filter. A
    // missing filter spreads to nothing.
    return whileBusy(sync, () => this.webService.getDriverMasterData({ ...filter, branch }));
  }

  requestSubcontractorMasterData(sync: boolean, filter?: MasterDataParameters): Answer {
    const branch = this.registration.getBranch();
    return whileBusy(sync, () => this.webService.getSubcontractorMasterData({ ...filter, branch }));
  }

  /**
   * The filter is passed on as it is, so unlike drivers and subcontractors, users are not limited
   * to the registered branch here.
   */
  requestUserMasterData(sync: boolean, filter?: MasterDataParameters): Answer {
    return whileBusy(sync, () => this.webService.getUserMasterData(filter));
  }

  requestDddDriverEventMasterData(sync: boolean): Answer {
    return whileBusy(sync, () => this.webService.getDddDriverEventMasterData());
  }

  requestLoadingUnitMasterData(filter?: MasterDataParameters, sync?: boolean): Answer {
    return whileBusy(sync, () => this.webService.getLoadingUnitMasterData(filter));
  }

  /** Requests all items, including those that have not changed since the last request. */
  requestMiscItemMasterData(filter?: MasterDataParameters & MiscItemFilter, sync?: boolean): Answer {
    return whileBusy(sync, () => this.webService.getMiscItemMasterData(filter));
  }

  requestStoragePointsMasterData(filter?: MasterDataParameters, sync?: boolean): Answer {
    return whileBusy(sync, () => this.webService.getStoragePointsMasterData(filter));
  }

  /**
   * Differs from the reduced variant below only in the kind of template and the amount of detail;
   * both share requestOrderTemplates.
   */
  requestRepOrdersMasterData(filter?: MasterDataParameters, sync?: boolean): Answer {
    return this.requestOrderTemplates(filter, sync, { recType: 'ORDER_TEMPLATE', reducedInfo: false });
  }

  requestReducedRepOrdersMasterData(filter?: MasterDataParameters, sync?: boolean): Answer {
    return this.requestOrderTemplates(filter, sync, { recType: 'TOUR_TEMPLATE', reducedInfo: true });
  }

  private requestOrderTemplates(
    filter: MasterDataParameters = {},
    sync: boolean | undefined,
    kind: { recType: string; reducedInfo: boolean },
  ): Answer {
    const usesOrderManagement = this.mdSettings.getSettings('core.groupage.useOrderManagementInterface');
    // Later entries win, so `kind` cannot be changed by the filter. With { filterByBranch: true }
    // and branch '12', an order template request gets { filterByBranch: true, recType:
    // 'ORDER_TEMPLATE', reducedInfo: false, branch: '12' }. Without the flags, neither branch nor
    // user name is added.
    const options = {
      ...filter,
      ...kind,
      ...(filter.filterByBranch ? { branch: this.registration.getBranch() } : {}),
      ...(filter.fillUserName ? { userName: this.registration.getUserName() } : {}),
    };
    // The setting only selects the back-end interface; the options are the same for both.
    return whileBusy(sync, () =>
      this.webService.getRepOrdersMasterData(options, {
        interface: usesOrderManagement ? 'OrderManagementProcessing' : 'OrderData',
      }),
    );
  }

  requestVehicleIdsInProximity(
    radius: number,
    maxAge: number,
    group: string,
    sync?: boolean,
  ): Promise<{ VehicleNo: string }[]> {
    // The position is read once, before the request starts, and is handed on without checking
    // whether there is one.
    const position = this.geoModule.currentPosition();
    return whileBusy(sync, () => this.webService.getVehiclesInProximity(position, radius, maxAge, group));
  }

  /**
   * Requests data of the given vehicle, or of the registered one if none is given. Returns null if the back-end has no
   * data.
   */
  requestCurrentVehicleInfos(
    sync?: boolean,
    vehicle?: { vehicleNo: string },
    withPosition?: boolean,
    withUserName?: boolean,
  ): ReturnType<WebService['getCurrentVehicleInfos']> {
    return whileBusy(sync, () => {
      // Only null or undefined leads to the registered vehicle; a given object is used even if its
      // number is empty.
      const asked = vehicle ?? this.registration.getRegistration().vehicle;
      return this.webService.getCurrentVehicleInfos(asked, withPosition, withUserName);
    });
  }

  requestLastVehicleStatus(
    vehicleNos: string | string[],
    sync?: boolean,
  ): ReturnType<WebService['getLastVehicleStatus']> {
    return whileBusy(sync, () => this.webService.getLastVehicleStatus(vehicleNos));
  }

  /** Requests the statuses that a partner's tour can have at a checkpoint, and adds them to the master data. */
  async requestGetStatusMasterData(request: Parameters<WebService['getStatusMasterData']>[0]): Promise<void> {
    // If the request fails, addStatus is not called and the error reaches the caller, so the known
    // statuses stay as they are.
    Container.get(MdStatus).addStatus(await this.webService.getStatusMasterData(request));
  }
}

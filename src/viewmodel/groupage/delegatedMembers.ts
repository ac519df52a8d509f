/*
 * Gives the groupage view model members that really belong to other services, such as the model,
 * the master data and the truck info. One table maps each own name to a service and a member of
 * that service. The compiler checks the table against the service types and derives
 * `DelegatedMembers` from it, so names at run time and static types cannot drift apart.
 * `addDelegatedMembers` turns each entry into a delegate, which gets its service through the view
 * model, and mixes all of them into the prototype.
 */
import { applyMixin } from '../../core/applyMixin';
import type { ECMR } from '../../device/ecmr';
import type { MdBranches } from '../../masterData/mdBranches';
import type { MdComObject } from '../../masterData/mdComObject';
import type { MdContacts } from '../../masterData/mdContacts';
import type { MdDriver } from '../../masterData/mdDriver';
import type { MdPacking } from '../../masterData/mdPacking';
import type { MdReducedRepOrders } from '../../masterData/mdReducedRepOrders';
import type { MdRepOrders } from '../../masterData/mdRepOrders';
import type { MdStatus } from '../../masterData/mdStatus';
import type { MdStockLocation } from '../../masterData/mdStockLocation';
import type { MdStoragePoints } from '../../masterData/mdStoragePoints';
import type { MdSubcontractor } from '../../masterData/mdSubcontractor';
import type { MdUser } from '../../masterData/mdUser';
import type { MdVehicle } from '../../masterData/mdVehicle';
import type { TruckInfoModule } from '../../model/box/truckInfoModule';
import type { Model } from '../../model/model';
import { createDelegate } from '../base/delegateOperations';
import type { GroupageVm } from '../groupageVm';

/**
 * Each key must also be a property of `GroupageVm`, because `addDelegatedMembers` uses it to index
 * the view model. The types serve only the compiler; their imports are erased, so this table alone
 * loads none of the services. Keep them in line with the properties of the view model, since the
 * cast to `never` below hides any difference.
 */
interface Services {
  ecmr: ECMR;
  /**
   * Several services use the same member names, so the own names must tell them apart:
   * `getBranches` and `getContacts` both lead to `getData`, but of different services.
   */
  mdBranches: MdBranches;
  mdComObject: MdComObject;
  mdContacts: MdContacts;
  mdDriver: MdDriver;
  mdPacking: MdPacking;
  mdReducedRepOrders: MdReducedRepOrders;
  mdRepOrders: MdRepOrders;
  /**
   * `getMdStatus` and `getMasterStatus` both lead to `getStatus`, so a change to that method
   * affects callers of either name.
   */
  mdStatus: MdStatus;
  mdStockLocation: MdStockLocation;
  mdStoragePoints: MdStoragePoints;
  /**
   * `getSubcontractor` leads to `sorted`, as `getUser` does, whereas `getDriver` leads to
   * `getData`.
   */
  mdSubcontractor: MdSubcontractor;
  mdUser: MdUser;
  mdVehicle: MdVehicle;
  /**
   * More than half of the table leads here, and some names differ: `deleteData` calls
   * `deleteGroupageData`, and `getItemTransaction` calls `requestItemTransactions`. Look in the
   * table before searching the model for a name. The deletion mixin also relies on an entry: its
   * `deleteDataForCheckpointFromDataSet` ends in `deleteGroupageDataByCheckpoint`.
   */
  model: Model;
  /**
   * Own names and members are spelled differently here, for example `getCurrentMilage` for
   * `currentMileage`; settings use the own names, so correcting their spelling would break those
   * settings.
   */
  truckInfoModule: TruckInfoModule;
}
/**
 * Pairs each service with its own member names only. Indexed with `keyof Services`, it becomes the
 * union of all valid pairs. A plain pair of two unions would also accept a member of one service
 * together with the name of another.
 */
type Operation = { [Name in keyof Services]: readonly [service: Name, name: keyof Services[Name]] };

/**
 * Members of other services that the tours of a module offer unchanged, by the names that settings and workflows use.
 */
const delegatedMembers = {
  setTourState: ['model', 'setTourState'],
  setLastTourState: ['model', 'setLastTourState'],
  setTourContextNo: ['model', 'setTourContextNo'],
  getTourContextNo: ['model', 'getTourContextNo'],
  getUnfinishedTourAction: ['model', 'getUnfinishedTourAction'],
  setUnfinishedTourAction: ['model', 'setUnfinishedTourAction'],
  setVehicleCheckDone: ['model', 'setVehicleCheckDone'],
  saveActiveDriverPause: ['model', 'saveActiveDriverPause'],
  getNextDueDateForInfotext: ['model', 'getNextDueDateForInfotext'],
  getNextDueDateForDriverLicenseCheck: ['model', 'getNextDueDateForDriverLicenseCheck'],
  updateTransactionSorted: ['model', 'updateTransactionSorted'],
  saveTraPositionNo: ['model', 'saveTraPositionNo'],
  restoreTraPositionNo: ['model', 'restoreTraPositionNo'],
  updateJobAppointmentShown: ['model', 'updateJobAppointmentShown'],
  updateEtaData: ['model', 'updateEtaData'],
  lockAppointments: ['model', 'lockAppointments'],
  lockETA: ['model', 'lockETA'],
  triggerAppointmentTimer: ['model', 'triggerAppointmentTimer'],
  triggerETATimer: ['model', 'triggerETATimer'],
  startGroupageTaskTimer: ['model', 'startGroupageTaskTimer'],
  stopGroupageTaskTimer: ['model', 'stopGroupageTaskTimer'],

  getStatusHistoryByIds: ['model', 'getStatusHistoryByIds'],
  getStatusHistory: ['model', 'getStatusHistory'],
  getCompleteStatusHistory: ['model', 'getCompleteStatusHistory'],
  getTemperatureData: ['model', 'getTemperatureData'],
  getSensorAlarmsUpdate: ['model', 'getSensorAlarmsUpdate'],
  sendReceivedSensorAlarm: ['model', 'sendReceivedSensorAlarm'],
  analyzeCargoCapacity: ['model', 'analyzeCargoCapacity'],

  getResumableProcessings: ['model', 'getResumableProcessings'],
  disableResumeProcessingAfterLogout: ['model', 'disableResumeProcessingAfterLogout'],
  setOpenProcessing: ['model', 'setOpenProcessing'],
  closeOpenProcessings: ['model', 'closeOpenProcessings'],
  setActivateDevice: ['model', 'setActivateDevice'],
  requestSetGroupageServiceStatusAllowed: ['model', 'requestSetGroupageServiceStatusAllowed'],
  requestGetFinalizationAllowed: ['model', 'requestGetFinalizationAllowed'],
  requestSetFinalization: ['model', 'requestSetFinalization'],

  getItemTransaction: ['model', 'requestItemTransactions'],
  requestLocalAddressFromGeoCoordinate: ['model', 'requestLocalAddressFromGeoCoordinate'],
  searchCustomerMasterDataAddress: ['model', 'searchCustomerMasterDataAddress'],
  requestGetStatusMasterData: ['model', 'requestGetStatusMasterData'],
  requestDataByUnitIds: ['model', 'requestDataByUnitIds'],
  requestCompleteRepOrderByTemplate: ['model', 'requestCompleteRepOrderByTemplate'],
  sendRetourOrder: ['model', 'sendRetourOrder'],
  rerouteGroupageService: ['model', 'rerouteGroupageService'],
  requestRerouteProcessToTour: ['model', 'requestRerouteProcessToTour'],
  requestRerouteProcessToServer: ['model', 'requestRerouteProcessToServer'],
  rerouteUnassignedDataForProcess: ['model', 'rerouteUnassignedDataForProcess'],
  requestActivateProcessForTransfer: ['model', 'requestActivateProcessForTransfer'],
  requestDeactivateProcessForTransfer: ['model', 'requestDeactivateProcessForTransfer'],
  saveProcessActiveForTransfer: ['model', 'saveProcessActiveForTransfer'],
  getConfigurationFromHost: ['model', 'getConfigurationFromHost'],
  getGatesFromHost: ['model', 'getGatesFromHost'],
  getDirectHostEndpoints: ['model', 'getDirectHostEndpoints'],
  undoAllPreliminaryProcessings: ['model', 'abortPreliminaryProcessings'],
  deleteData: ['model', 'deleteGroupageData'],
  deleteDoneGroupageData: ['model', 'checkDoneGroupageDataDeletion'],
  markAsDeleted: ['model', 'markGroupageDataAsDeleted'],
  deleteDataForCheckpointFromDataSet: ['model', 'deleteGroupageDataByCheckpoint'],
  requestEtaUpdate: ['model', 'requestEtaDataUpdate'],

  getCurrentMilage: ['truckInfoModule', 'currentMileage'],
  getLastMilage: ['truckInfoModule', 'getLastMileage'],
  getLastTachoTime: ['truckInfoModule', 'getLastTachoTime'],
  getCurrentDriver: ['truckInfoModule', 'currentDriver'],
  getLastDriver: ['truckInfoModule', 'getLastDriver'],
  getCurrentCoDriver: ['truckInfoModule', 'currentCoDriver'],
  getLastCoDriver: ['truckInfoModule', 'getLastCoDriver'],

  getMdStatus: ['mdStatus', 'getStatus'],
  getMasterStatus: ['mdStatus', 'getStatus'],
  getDefaultScanStatus: ['mdStatus', 'getDefaultScanStatus'],
  getDynamicStatusButtons: ['mdStatus', 'getDynamicStatusButtons'],

  getPacking: ['mdPacking', 'getData'],
  getPackingIds: ['mdPacking', 'getIds'],
  getPackingFilter: ['mdPacking', 'getFilter'],
  getPackingFlags: ['mdPacking', 'getFlags'],
  getUnitPacking: ['mdPacking', 'getUnitPacking'],
  getDifferenceReasonCodes: ['mdPacking', 'getDifferenceReasonCodes'],
  getPackingStatusList: ['mdPacking', 'getPackingStatusList'],

  getComObjects: ['mdComObject', 'getData'],
  getComObjectLabel: ['mdComObject', 'getLabel'],
  getComObjectsByGroup: ['mdComObject', 'getByGroup'],

  getBranches: ['mdBranches', 'getData'],
  getBranchesByKeyValue: ['mdBranches', 'filterByKeyValue'],
  getContacts: ['mdContacts', 'getData'],
  getContactsByKeyValue: ['mdContacts', 'filterByKeyValue'],
  getVehicle: ['mdVehicle', 'getVehicle'],
  getDriver: ['mdDriver', 'getData'],
  getSubcontractor: ['mdSubcontractor', 'sorted'],
  getUser: ['mdUser', 'sorted'],
  getStockLocation: ['mdStockLocation', 'getData'],
  getRelatedComObjByKeyValue: ['mdStockLocation', 'getRelatedComObjByKeyValue'],
  getStockLocationAsButtons: ['mdStockLocation', 'getRelatedComObjectsAsButtons'],
  getStockLocationTitle: ['mdStockLocation', 'getTitle'],
  getRepOrders: ['mdRepOrders', 'getRepOrders'],
  getReducedRepOrders: ['mdReducedRepOrders', 'getReducedRepOrders'],
  getStoragePoints: ['mdStoragePoints', 'getStoragePoints'],

  showECMR: ['ecmr', 'showECMR'],
  updateECMRArrivalTime: ['ecmr', 'updateECMRArrivalTime'],
  updateECMRDepartureTime: ['ecmr', 'updateECMRDepartureTime'],
  addCommentToECMR: ['ecmr', 'addCommentToECMR'],
  signECMR: ['ecmr', 'signECMR'],
} as const satisfies Record<string, Operation[keyof Services]>;
/**
 * Holds the literal names, because the table is declared with `as const` and merely checked by
 * `satisfies`. Annotating the table as a `Record` would widen its keys to `string`, and
 * `DelegatedMembers` would lose the single names.
 */
type Table = typeof delegatedMembers;

/**
 * Looks up the type of each member in its service: `getPackingIds` has the pair `mdPacking` and
 * `getIds`, and so gets the type of `MdPacking.getIds`. The intersection with `keyof` is there
 * because the compiler cannot relate the two parts of a pair while `Name` is still open; for a
 * valid pair it changes nothing.
 */
export type DelegatedMembers = {
  [Name in keyof Table]: Services[Table[Name][0]][Table[Name][1] & keyof Services[Table[Name][0]]];
};

/**
 * Must run before a delegated member is used. It works on the prototype, so instances share the
 * delegates, and each delegate needs the view model to find its service.
 */
export function addDelegatedMembers(prototype: GroupageVm): void {
  const members: Record<string, unknown> = {};
  // For `deleteData`, `service` is `model` and `name` is `deleteGroupageData`. The service is
  // passed as a function of the view model, because no instance is at hand in this loop. The cast
  // to `never` lets services of different types pass through the same call.
  for (const [ownName, [service, name]] of Object.entries(delegatedMembers))
    members[ownName] = createDelegate(name, (viewModel: GroupageVm) => viewModel[service] as never);
  applyMixin(prototype, members);
}

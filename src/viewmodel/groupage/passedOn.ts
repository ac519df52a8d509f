/*
 * Gives a view model methods that hand their work to the model, the master data services and the
 * ECMR service. One table pairs each offered name with a service and an operation of it. The type
 * `PassedOn` derives the signatures from that table, and `passOn` puts the methods on a prototype
 * from the same table, so a new entry changes both together.
 */
import type { MdBranches } from '../../application/mdBranches';
import type { MdComObject } from '../../application/mdComObject';
import type { MdContacts } from '../../application/mdContacts';
import type { MdDriver } from '../../application/mdDriver';
import type { MdPacking } from '../../application/mdPacking';
import type { MdReducedRepOrders } from '../../application/mdReducedRepOrders';
import type { MdRepOrders } from '../../application/mdRepOrders';
import type { MdStatus } from '../../application/mdStatus';
import type { MdStockLocation } from '../../application/mdStockLocation';
import type { MdStoragePoints } from '../../application/mdStoragePoints';
import type { MdSubcontractor } from '../../application/mdSubcontractor';
import type { MdUser } from '../../application/mdUser';
import type { MdVehicle } from '../../application/mdVehicle';
import type { ECMR } from '../../device/ecmr';
import type { Model } from '../../model/model';
import { forward } from '../base/forward';
import type { GroupageVm } from '../groupageVm';

/**
 * The keys are also property names of the view model, because `passOn` reads `viewModel[service]`
 * with them. A service must be listed here before the table can refer to it.
 */
interface Services {
  ecmr: ECMR;
  mdBranches: MdBranches;
  mdComObject: MdComObject;
  mdContacts: MdContacts;
  mdDriver: MdDriver;
  mdPacking: MdPacking;
  mdReducedRepOrders: MdReducedRepOrders;
  mdRepOrders: MdRepOrders;
  mdStatus: MdStatus;
  mdStockLocation: MdStockLocation;
  mdStoragePoints: MdStoragePoints;
  mdSubcontractor: MdSubcontractor;
  mdUser: MdUser;
  mdVehicle: MdVehicle;
  model: Model;
}
/**
 * Ties the operation to its service: `['mdPacking', 'getFlags']` fits only as long as `MdPacking`
 * has a member `getFlags`. A renamed operation therefore fails when the types are checked, not
 * when it is called.
 */
type Operation = { [Name in keyof Services]: readonly [service: Name, name: keyof Services[Name]] };

/** What the tours of a module offer of other services as it is, under names of their own. */
const passedOn = {
  requestEtaUpdate: ['model', 'requestEtaDataUpdate'],

  getMasterStatus: ['mdStatus', 'getStatus'],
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
type Table = typeof passedOn;

export type PassedOn = {
  /**
   * Looks up the member that a pair points to: `getUser` becomes `Services['mdUser']['sorted']`
   * and so has the signature of that operation. The intersection with `keyof` is needed because
   * TypeScript does not see for a general `Name` that both halves of a pair belong together.
   */
  [Name in keyof Table]: Services[Table[Name][0]][Table[Name][1] & keyof Services[Table[Name][0]]];
};

export function passOn(prototype: GroupageVm): void {
  // Each entry becomes a map from the own name to the one in the service, such as `{ getUser:
  // 'sorted' }`. The service is picked from the view model that the callback receives, since here
  // there is only the prototype. `Object.entries` loses which service goes with which name, hence
  // the cast.
  for (const [ownName, [service, name]] of Object.entries(passedOn))
    forward(prototype, { [ownName]: name }, (viewModel) => viewModel[service] as never);
}

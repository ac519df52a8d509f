import { CodeBinder } from '../../core/codeBinder';
import type { DelegatedNames } from '../../core/delegateMembers';
import { Inject } from '../../core/dependencyInjection';
import { ECMR } from '../../device/ecmr';
import { File } from '../../device/file';
import { Reporting } from '../../device/reporting';
import { MdAddress } from '../../masterData/mdAddress';
import { MdAnonymous } from '../../masterData/mdAnonymous';
import { MdBranches } from '../../masterData/mdBranches';
import { MdChamber } from '../../masterData/mdChamber';
import { MdComObject } from '../../masterData/mdComObject';
import { MdContacts } from '../../masterData/mdContacts';
import { MdCustomer } from '../../masterData/mdCustomer';
import { MdDriver } from '../../masterData/mdDriver';
import { MdPacking } from '../../masterData/mdPacking';
import { MdReducedRepOrders } from '../../masterData/mdReducedRepOrders';
import { MdRepOrders } from '../../masterData/mdRepOrders';
import { MdSettings } from '../../masterData/mdSettings';
import { MdStatus } from '../../masterData/mdStatus';
import { MdStockLocation } from '../../masterData/mdStockLocation';
import { MdStoragePoints } from '../../masterData/mdStoragePoints';
import { MdSubcontractor } from '../../masterData/mdSubcontractor';
import { MdUser } from '../../masterData/mdUser';
import { MdVehicle } from '../../masterData/mdVehicle';
import { TruckInfoModule } from '../../model/box/truckInfoModule';
import { Model } from '../../model/model';
import { GeoModule } from '../../model/positions/geoModule';
import { GroupageWs } from '../../model/webservice/groupageWs';

/** The services that `GroupageVm` uses. */
export class GroupageServices {
  @Inject(() => MdAddress) readonly mdAddress!: MdAddress;
  @Inject(() => MdAnonymous) readonly mdAnonymous!: MdAnonymous;
  @Inject(() => MdBranches) readonly mdBranches!: MdBranches;
  @Inject(() => MdContacts) readonly mdContacts!: MdContacts;
  @Inject(() => MdChamber) readonly mdChamber!: MdChamber;
  @Inject(() => MdComObject) readonly mdComObject!: MdComObject;
  @Inject(() => MdCustomer) readonly mdCustomer!: MdCustomer;
  @Inject(() => MdDriver) readonly mdDriver!: MdDriver;
  @Inject(() => MdPacking) readonly mdPacking!: MdPacking;
  @Inject(() => MdReducedRepOrders) readonly mdReducedRepOrders!: MdReducedRepOrders;
  @Inject(() => MdRepOrders) readonly mdRepOrders!: MdRepOrders;
  @Inject(() => MdSettings) readonly mdSettings!: MdSettings;
  @Inject(() => MdStatus) readonly mdStatus!: MdStatus;
  @Inject(() => MdStockLocation) readonly mdStockLocation!: MdStockLocation;
  @Inject(() => MdStoragePoints) readonly mdStoragePoints!: MdStoragePoints;
  @Inject(() => MdSubcontractor) readonly mdSubcontractor!: MdSubcontractor;
  @Inject(() => MdUser) readonly mdUser!: MdUser;
  @Inject(() => MdVehicle) readonly mdVehicle!: MdVehicle;
  @Inject(() => GeoModule) readonly geoModule!: GeoModule;
  @Inject(() => TruckInfoModule) readonly truckInfoModule!: TruckInfoModule;
  @Inject(() => Model) readonly model!: Model;
  @Inject(() => Reporting) readonly reporting!: Reporting;
  @Inject(() => CodeBinder) readonly codeBinder!: CodeBinder;
  @Inject(() => ECMR) readonly ecmr!: ECMR;
  @Inject(() => File) readonly file!: File;
  @Inject(() => GroupageWs) readonly groupageWs!: GroupageWs;
}

/**
 * Members of these services that `GroupageVm` also offers, some of them under another name. Settings, pages and
 * workflows use them.
 */
// biome-ignore format: a table
export const delegatedMembers = {
  model: [
    'setTourState', 'setLastTourState', 'setTourContextNo', 'getTourContextNo', 'getUnfinishedTourAction',
    'setUnfinishedTourAction', 'setVehicleCheckDone', 'saveActiveDriverPause', 'getNextDueDateForInfotext',
    'getNextDueDateForDriverLicenseCheck', 'updateTransactionSorted', 'saveTraPositionNo', 'restoreTraPositionNo',
    'updateJobAppointmentShown', 'updateEtaData', 'lockAppointments', 'lockETA', 'triggerAppointmentTimer',
    'triggerETATimer', 'startGroupageTaskTimer', 'stopGroupageTaskTimer',

    'getStatusHistoryByIds', 'getStatusHistory', 'getCompleteStatusHistory', 'getTemperatureData',
    'getSensorAlarmsUpdate', 'sendReceivedSensorAlarm', 'analyzeCargoCapacity',

    'getResumableProcessings', 'disableResumeProcessingAfterLogout', 'setOpenProcessing', 'closeOpenProcessings',
    'setActivateDevice', 'requestSetGroupageServiceStatusAllowed', 'requestGetFinalizationAllowed',
    'requestSetFinalization',

    'requestLocalAddressFromGeoCoordinate', 'searchCustomerMasterDataAddress', 'requestGetStatusMasterData',
    'requestDataByUnitIds', 'requestCompleteRepOrderByTemplate', 'sendRetourOrder', 'rerouteGroupageService',
    'requestRerouteProcessToTour', 'requestRerouteProcessToServer', 'rerouteUnassignedDataForProcess',
    'requestActivateProcessForTransfer', 'requestDeactivateProcessForTransfer', 'saveProcessActiveForTransfer',
    'getConfigurationFromHost', 'getGatesFromHost', 'getDirectHostEndpoints',
    {
      getItemTransaction: 'requestItemTransactions',
      undoAllPreliminaryProcessings: 'abortPreliminaryProcessings',
      deleteData: 'deleteGroupageData',
      deleteDoneGroupageData: 'checkDoneGroupageDataDeletion',
      markAsDeleted: 'markGroupageDataAsDeleted',
      deleteDataForCheckpointFromDataSet: 'deleteGroupageDataByCheckpoint',
      requestEtaUpdate: 'requestEtaDataUpdate',
    },
  ],
  mdStatus: [
    'getDefaultScanStatus', 'getDynamicStatusButtons',
    { getMdStatus: 'getStatus', getMasterStatus: 'getStatus' },
  ],
  mdPacking: [
    'getUnitPacking', 'getDifferenceReasonCodes', 'getPackingStatusList',
    { getPacking: 'getData', getPackingIds: 'getIds', getPackingFilter: 'getFilter', getPackingFlags: 'getFlags' },
  ],
  mdComObject: [{ getComObjects: 'getData', getComObjectLabel: 'getLabel', getComObjectsByGroup: 'getByGroup' }],
  mdBranches: [{ getBranches: 'getData', getBranchesByKeyValue: 'filterByKeyValue' }],
  mdContacts: [{ getContacts: 'getData', getContactsByKeyValue: 'filterByKeyValue' }],
  mdVehicle: ['getVehicle'],
  mdDriver: [{ getDriver: 'getData' }],
  mdSubcontractor: [{ getSubcontractor: 'sorted' }],
  mdUser: [{ getUser: 'sorted' }],
  mdStockLocation: [
    'getRelatedComObjByKeyValue',
    {
      getStockLocation: 'getData',
      getStockLocationAsButtons: 'getRelatedComObjectsAsButtons',
      getStockLocationTitle: 'getTitle',
    },
  ],
  mdRepOrders: ['getRepOrders'],
  mdReducedRepOrders: ['getReducedRepOrders'],
  mdStoragePoints: ['getStoragePoints'],
  ecmr: ['showECMR', 'updateECMRArrivalTime', 'updateECMRDepartureTime', 'addCommentToECMR', 'signECMR'],
} as const satisfies DelegatedNames<GroupageServices>;

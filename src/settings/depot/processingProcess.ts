/*
 * Builds the large settings block for scanning at a checkpoint from five parts: scanning,
 * requests, flow, screens and menus. `processingProcess` merges them in this order, so if two
 * parts define the same property, the later one wins. `perCheckpoint` then applies the values that
 * differ for loading and unloading. Loading replaces `interface`, `onlineScan` and `tourState`,
 * unloading only `tourState`, so changing those defaults in the parts doesn't reach these
 * checkpoints.
 */
import { allBut, perCheckpoint } from '../builders/checkpoints';
import { dataInput } from '../builders/dataInput';
import { doneIcons, editListFooter, jobEditList } from '../builders/editList';
import { backEntry, confirmFooter, footer } from '../builders/footer';
import { groupageSearch, preloadOptions } from '../builders/groupageRequests';
import { clickActions } from '../builders/itemActions';
import { itemMenus, unitMenu } from '../builders/itemMenus';
import { itemRegistration } from '../builders/itemRegistration';
import { menu } from '../builders/menu';
import { scanDialog } from '../builders/scanDialog';
import { editListOrder } from '../builders/sortCriterias';
import { noList, noText, off, on } from '../builders/values';

/**
 * The named actions follow `clickActions()` and win over equal names from it. For units and jobs
 * alike, the first scan sets a status and the second leads back to the edit list. Some switches
 * are booleans and others, such as `checkLoadingUnit`, are texts of expressions; a boolean can't
 * simply stand in for a text.
 */
const scanning = () => ({
  ...off('setGPSTrackDistanceToNull', 'scanBeamAlwaysOn', 'enableMultiBarcodeScanning'),
  enableScannerInExternalDialog: 'false',
  checkLoadingUnit: 'false',
  checkConfirmView: "'confirm'",
  ...clickActions(),
  actionForMasterScan: "'setUnitStatus'",
  actionForSubMasterScan: "'nothing'",
  actionForFirstUnitScan: "'setStatus'",
  actionForSecondUnitScan: "'prev:viewEditList'",
  actionForFirstJobScan: "'setStatus'",
  actionForSecondJobScan: "'prev:viewEditList'",
  ...noList('scannerKeyCode', 'allowedUnitBarcodeTypes', 'allowedMasterBarcodeTypes'),
  ...noList('allowedSubMasterBarcodeTypes', 'allowedJobBarcodeTypes', 'allowedChamberBarcodeTypes'),
  ...noList('allowedMultiBarcodes'),
  ...noText('useCompositeBarcodesForMultiScan', 'checkConditionCallSignature'),
  useCustomBarcodeDataDefinition: 'false',
  ...off('hideUnknownBarcodeWarning', 'obstacleForNonreadableOnly'),
  userObstacle: 'off',
  userObstacleInputCount: 3,
  ...off('useUnitBarcodeForSetMasterStatus', 'useUnitBarcodeForSetSubMasterStatus'),
  unitSearch: { providerId: '' },
});

/**
 * `search` is declared further down, which works because function declarations are hoisted.
 * `interface` and the switched-off `onlineScan` are defaults that `GROUPAGE_SERVICE_LOAD`
 * replaces. `showValueDirectHostEndpoint` is a function as text, so a renamed `Id` wouldn't show
 * up as a type error.
 */
const requests = () => ({
  setDataRequest: "'none'",
  interface: 'OrderData',
  getGroupageService: search(),
  registerComIdsForOpenProcessing: '[]',
  preloadOptions: preloadOptions(),
  ...noText('taskIdRuleForCloseProcessing', 'directHostEndpoint', 'directHostInterfaceImageRule'),
  useStatusFromDirectHost: true,
  showValueDirectHostEndpoint: 'function(item) { return item.Id;}',
  ...off('getConfiguredDirectHostEndpoints', 'multipleDevices', 'finalizeData', 'onlineScan'),
  forceFinalization: 'true',
  interfaceComObj: 'DeviceComObj',
  ...off('addHocRequestAlwaysClearDataForShowModeActive', 'rerouteUnassignedDataForProcess'),
  updateProcessListInterval: 0,
  onlineDataTransmissionCounter: 0,
  waitForDataTransmission: false,
  deleteDataAfterProcessing: "{delete: 'no', done: false}",
});

/**
 * Puts the values for ad hoc requests next to the filters of a search at job level. Here, too, the
 * data is sorted after such a request, which the search for cross-docking doesn't set.
 */
function search() {
  const { searchFilter, outputFilter } = groupageSearch('job');
  // In `outputFilter`, the last key overrides the builder's value, so it has to stay behind the
  // spread.
  return {
    adHoc: {
      collectiv: 0,
      requestMode: "'none'",
      askBefore: 'false',
      dataMessage: '',
      alwaysClearDataForShowModeActive: false,
      sortDataAfterAdhoc: true,
    },
    searchFilter,
    outputFilter: { ...outputFilter, allProcessWithSameRefIdLabel: false },
  };
}

/**
 * `tourState` becomes `'50'` for `GROUPAGE_SERVICE_LOAD` and `'60'` for `GROUPAGE_SERVICE_UNLOAD`,
 * also as texts, while `tourStateBegin` keeps `'-1'` there. `noText` is used in two ways: spread,
 * it adds its keys to this level; assigned, as for `copyDataToCheckpoint` and `autoAbortStatus`,
 * it is the nested object itself.
 */
const flow = () => ({
  copyDataFromCheckpoint: { ...noText('checkpoint', 'copyCurrentToTargetStatus'), copyItemCondition: 'true' },
  copyDataToCheckpoint: noText(
    'checkpoint',
    'copyCurrentToTargetStatus',
    'newTraRefIdLabel',
    'newJobRefIdLabel',
    'newUnitRefIdLabel',
  ),
  ...noText('autocloseProcessing', 'autoStatusForNext', 'processStatusBegin', 'processStatusEnd'),
  autoAbortStatus: noText('uni', 'job'),
  generateFollowStatusTra: false,
  skipJobStatusProcessings: {
    ...noText('skipRemark', 'skipDataEdit', 'skipNewAppointment', 'skipWaitingTime', 'skipPositionInfo'),
    ...noText('skipPacking', 'skipPayment', 'skipExtraServices', 'skipGoodsImageCapture', 'skipImageCapture'),
  },
  ...off('setComIdActive', 'unregisterTourNoAfterProcess', 'unregisterEmployeeAfterProcess'),
  ...off('unregisterVehicleAfterProcess', 'unregisterBranchAfterProcess'),
  ...off('unregisterSubcontractorAfterProcess', 'setActivityStatus'),
  registerVehicleByProcessData: 'none',
  tourContextNoSet: "'off'",
  tourContextNoReset: 'false',
  // These are texts here, but numbers in other modules.
  tourStateBegin: '-1',
  tourState: '-1',
  crossDockingMinOrderState: 1090,
  crossDockingCaptureMaster: true,
  ...off('crossDockingInternalProcess', 'crossDockingResetMasterAfterStatus'),
  ...off('crossDockingCaptureSubMaster', 'crossDockingResetSubMasterAfterStatus'),
  crossDockingRule: '',
  crossDockingType: "'consolidate'",
  newProcessIdLabelIfNotExists: '',
  generateAddInfo: 'true',
  ...off('allowRegisterNewItem', 'generatePositionNumber', 'useEmptyCartageNote'),
  ...on('extendJob', 'extendUnit', 'initialPositionNumberPersistant', 'resetProcessingRefId'),
  initialPositionNumber: 9999,
  ...on('checkJobData', 'allowUnfinishedJob', 'captureChamberManualInput'),
  ...off('reeditJobData', 'editSeal', 'editAddInfoBeforeProcessing', 'captureRelation'),
  ...off('captureChamber', 'getChamberFromInput'),
  jobPacking: { collective: false },
  editAddInfoBeforeProcessingCheck: 'true',
  followWorkflow: [],
});

/**
 * `verifyFunction` accepts an input of at least six characters: five fail because the test is
 * `length>5`, and an empty or missing input fails at the first operand. In `registration` and
 * `groupageDataInput`, the keys after the spread replace those of the builder.
 */
const screens = () => ({
  jobEditView: 'jobEditListUnit',
  ...off('showStatusIcons', 'showPhotoIcon', 'showRoutingInformation', 'showPackagingInfoButton'),
  ...doneIcons(),
  showDataMode: 'show all',
  showDataModeLastScannedCounter: 10,
  routingInformation: '',
  jobEditList: jobEditList(editListFooter()),
  groupageDataInput: { ...dataInput(), allowedSubMasterBarcodeTypes: [] },
  processingProcessAddInfo: {
    editLineCode: 'preset',
    editGate: 'no',
    editMasterBarcode: 'no',
    editSubMasterBarcode: 'no',
    footerEntries: confirmFooter(),
  },
  confirmationValidation: {
    verifyFunction: 'self.viewUserInput() && self.viewUserInput().length>5 ? true : false',
    inputAsPassword: true,
    onlyScannerInput: false,
  },
  scanDialog: scanDialog(),
  registration: {
    ...itemRegistration(),
    setRegistrationAbortStatus: noText('job', 'uni'),
    registeringUnitToSpecialPlace: false,
    ...noText('newJobTicketId', 'newProcessZel3RefIdLabel'),
  },
  sortCriterias: editListOrder(),
});

/**
 * Adds one menu to the unit menus of `itemMenus` and keeps the others. The inner spread of
 * `ofItems.unitMenus` is needed for that, since a plain `unitMenus` object would replace the whole
 * group.
 */
function menus() {
  // Called twice below, so `menu` and `filterMenu` don't share an object and can be configured
  // separately.
  const general = () => menu("'menu.title'", [], footer(backEntry()));
  // Kept in a variable because the result is needed twice: as a whole and for its `unitMenus`.
  const ofItems = itemMenus();
  // `unitMenus` has to follow `...ofItems`; placed before it, the extended group would be
  // overwritten by the original one.
  return {
    menus: { menu: general(), filterMenu: general() },
    ...ofItems,
    unitMenus: { ...ofItems.unitMenus, unitScanStatusMenu: unitMenu() },
  };
}

/** Settings for scanning at depots and hubs. */
export const processingProcess = () => ({
  ...noList('footerEntriesResultView', 'footerEntriesResultViewQuestion'),
  ...perCheckpoint(
    allBut('SERVICE', 'DOCUMENTATION'),
    () => ({ ...scanning(), ...requests(), ...flow(), ...screens(), ...menus() }),
    {
      GROUPAGE_SERVICE_LOAD: { interface: 'ProcessingInterface', onlineScan: true, tourState: '50' },
      GROUPAGE_SERVICE_UNLOAD: { tourState: '60' },
    },
  ),
});

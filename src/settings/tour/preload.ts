/*
 * Supplies the settings for loading data in advance, for a whole tour or for one checkpoint. Both
 * variants start from the same `request()` and then add their own keys, so a key repeated further
 * down replaces the shared value. They place the view settings differently: the tour variant nests
 * them under `tourPreload`, while the checkpoint variant spreads them next to the request
 * settings, where their names must not clash. Types differ as well: the tour state for preloading
 * is the text '20' for a tour but the number 20 for a checkpoint, and `showDataChange` is a text
 * in both.
 */
import { allBut, perCheckpoint } from '../builders/checkpoints';
import { dataConfirmFooter } from '../builders/footer';
import { groupageSearch, preloadOptions, settledStates } from '../builders/groupageRequests';
import { journeyFields, registrationFields } from '../builders/registrationFields';
import { noText, off, on } from '../builders/values';

/** Settings for requesting data, and for what follows. They are the same for a whole tour and for one checkpoint. */
const request = () => ({
  allowedRefIdLabelBarcodeTypes: [],
  requestMode: "'requestByComObj'",
  requestComObj: 'DeviceComObj',
  requestLabelForPreloading: "['$LABEL$']",
  activateProcessType: 'complete',
  useProcessTourTransferActiveFlag: false,
  useProcessTransferActiveFlag: true,
  ...off('useLastPreloadedRefId', 'rerouteProcessToTour', 'rerouteByTaskId'),
  rerouteProcessType: [],
  bitMaskForProload: settledStates(),
  setComIdInactive: true,
  processIdLabel: "'$DEVICEID$$TIME$$DATE$'",
  ...off('registerVehicle', 'startVehicleCheck', 'offlineAllowed'),
  tourContextNoReset: 'false',
  ...on('showPreloadView', 'showPreloadDataView', 'showPreloadNoDataView'),
  footerEntries: dataConfirmFooter(),
  initalStoringPositions: -1,
  followWorkflow: [],
});

/**
 * The order of the spreads matters: a switch set by `on` replaces a field of the same name from
 * `registrationFields()`, and `journeyFields()` can in turn replace what stands before it. Both
 * variants use this result, so a field that only one of them needs belongs in that variant, as
 * `milageDistanceForRemark` does for the tour.
 */
const view = () => ({
  allowMultipleProcessesForPreload: false,
  checkConditionForPreload: '',
  ...registrationFields(),
  ...on('vehicleNoVisible', 'tourNumberVisible', 'tourNumberEditable'),
  ...on('tourNumberAutofocus', 'tourNumberPreset'),
  ...journeyFields(),
  ...on('currentLocationIdReset', 'chamberReset'),
});

/** Settings for loading the data of a whole tour. */
export const tourPreload = () => ({
  ...request(),
  tourStateForPreload: '20',
  tourStateForPreview: '25',
  relevantCheckpoints: [] as string[],
  relevantCheckpointsForUpdate: [] as string[],
  useLastPreloadedRefIdAsTourNo: false,
  getGroupageService: groupageSearch('uni'),
  preloadOptions: preloadOptions(),
  updateViewTemplate: 'masterData/templates/tourPreload/detailed',
  deleteDataBeforePreload: true,
  showDataChange: 'false',
  checkShowSealConfirm: 'function(){return false;}()',
  registerVehicleByProcessData: 'none',
  ...off('boundDataPreloaded', 'callAlertTextList', 'callDangerousGoodsAdvice'),
  tourContextNoSet: "'always'",
  setComIdActive: false,
  setOpenStatus: true,
  tourStartActivityStatus: "'TOP'",
  tourPreload: { ...view(), milageDistanceForRemark: 0 },
});

/** Settings for loading the data of one checkpoint. */
export const checkpointPreload = () =>
  perCheckpoint(allBut('NEUTRAL', 'SERVICE', 'DOCUMENTATION'), () => ({
    ...request(),
    ...view(),
    ...noText('title', 'processStatus', 'processZel3RefIdLabel'),
    ...off('setGPSTrackDistanceToNull', 'deleteDataForAllCheckpoints', 'tourStart'),
    ...on('processingProcessParamSet', 'deleteDataBeforeRequest', 'showDetailedUpdateView'),
    noAcknowledgeStatus: 'false',
    tourStatePreload: 20,
    saveLastTourState: 'self.groupage.tourState() === 100',
    tourContextNoSet: "'off'",
    showDataChange: 'true',
    updateViewTemplate: 'masterData/templates/checkpointPreload/detailed',
    checkMileageForRemark: 'false',
    useGatesListFromHost: { enable: false, useValue: 'Name' },
  }));

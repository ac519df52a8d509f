/*
 * Builds the settings for transshipment from general values and a block for the depot checkpoints,
 * which is spread last. The decisions are JavaScript kept as text and evaluated later with names
 * such as `self`, `data` and `status`; they can't use the constants or imports of this module, and
 * the type checker doesn't look into them. One text picks the tour, one decides about unknown
 * scans and one adds a loading unit to a status. The other helpers build the searches, menus and
 * footers around them.
 */
import { allBut, depotCheckpoints, perCheckpoint } from '../builders/checkpoints';
import { buttonStep, stepTo } from '../builders/clicks';
import { dataInput } from '../builders/dataInput';
import { backEntry, cancelEntry, emptyEntry, footer, footerEntry, okEntry } from '../builders/footer';
import { groupageSearch } from '../builders/groupageRequests';
import { itemRegistration } from '../builders/itemRegistration';
import { entry, menu } from '../builders/menu';
import { noList, noText, off, on } from '../builders/values';

/**
 * Used both for the general settings and for the dialog of the checkpoint block, so the two stay
 * the same.
 */
const TEMPLATE = 'masterData/templates/onlineTransshipment/onlineTransshipmentEntriesDefault';
/**
 * Three searches use these states: the one for scans, the one for a location and the one for the
 * process list. A change affects them all, though each call returns its own array.
 */
const STATES = () => ['REROUTED', 'DELETED', 'TO_BE_DELETED'];

/** Returns the tour to work on if there are several: goods in stock first, then a tour that has not ended. */
const tourToProcess = `function(){
  var isRelevant = function(name){ return self.callParams.relevantCheckpoints.indexOf(name) >= 0; };
  var isUnloading = isRelevant('GROUPAGE_SERVICE_UNLOAD') || isRelevant('CARGO_CARRIER_UNLOAD_HUB');
  var names = isUnloading
    ? ['INVENTORY_HUB', 'GROUPAGE_SERVICE_UNLOAD', 'CARGO_CARRIER_UNLOAD_HUB']
    : ['CARGO_CARRIER_LOAD_HUB'];
  var sets = data || [];
  var ofCheckpoint = function(name){ return sets.filter(function(set){ return set.checkpoint === name; }); };
  if (isRelevant('INVENTORY_HUB') && ofCheckpoint('INVENTORY_HUB').length) return ofCheckpoint('INVENTORY_HUB')[0];
  var candidates = names.reduce(function(found, name){ return found.concat(ofCheckpoint(name)); }, []);
  var isOpen = function(set){
    var info = set.pro()[0] && set.pro()[0].target.processingInfo;
    return !info || !(info.endTime || info.endTimeUnloading || info.endTimeLoading);
  };
  return candidates.filter(isOpen)[0] || candidates[0];
}()`;

/**
 * Registering needs two things: an unloading checkpoint among the relevant ones, and a prepared
 * registration whose own checkpoint is an unloading one. The two may differ: with
 * `CARGO_CARRIER_UNLOAD_HUB` relevant and `GROUPAGE_SERVICE_UNLOAD` prepared the result is
 * `register`. Without a prepared registration, or with one for `NEUTRAL`, it is `showMessage`.
 */
const unknownAction = `function(){
  var unloading = ['GROUPAGE_SERVICE_UNLOAD', 'CARGO_CARRIER_UNLOAD_HUB'];
  var isRelevant = unloading.some(function(name){ return self.callParams.relevantCheckpoints.indexOf(name) >= 0; });
  var prepared = self.prepareRegistrationObj;
  return isRelevant && prepared && unloading.indexOf(prepared.checkpoint) >= 0 ? 'register' : 'showMessage';
}()`;

/**
 * The input counts only for the four listed statuses. `EOP` with the input `WB 1` gives
 * `{loadingUnit: {no: 'WB 1', type: 'SWAP_BODY'}}`. With another status such as `URG`, or with an
 * empty input, the function ends without a return and yields undefined, so no loading unit is
 * added.
 */
const loadingUnitOfStatus = `function(){
  var no = ['EOP', 'BOP', 'RGG', 'RGL'].indexOf(status) >= 0 && self.viewUserInputLoadingUnit();
  if (no) return {loadingUnit: {no: no, type: 'SWAP_BODY'}};
}()`;

function locationSearch(storageComObj: string, level?: string) {
  // One array goes into both filters, so changing it in place through one filter also changes the
  // other.
  const bitMask = STATES();
  // Spreading an undefined `level` adds nothing. The search for a location therefore has `level:
  // 'uni'`, while the one for the process list has no such key at all.
  return {
    searchFilter: { storageComObj, bitMask },
    outputFilter: { ...(level && { level }), bitMask, ignoreOutputFilterForSearchData: false },
  };
}

/**
 * The menu starts without entries. The matching `moreEntry` tests the length of this list, so it
 * stays hidden until entries are configured.
 */
const itemMenu = (caption: string) => ({ ...menu(`'${caption}'`, []), footerEntries: footer(backEntry()) });

/** Returns an entry that opens the menu of the checkpoint. It is hidden if that menu is empty. */
const moreEntry = (result: string, menus: string, isMore: string) =>
  menu("'onlineScan.title'", [
    entry({
      caption: "'onlineTransshipment.additionalFunctions'",
      ...stepTo(result, {}),
      icon: "'mox_icons_displaylist'",
      visible: `$root.checkpointSettings() && $root.checkpointSettings().${menus}.${result}.entries.length${isMore}`,
    }),
  ]);

/**
 * `visible` is the text of an expression, hence the default `'true'` and not a boolean. The button
 * is enabled only while there is active data.
 */
const itemButton = (icon: string, result: string, visible = 'true') =>
  footerEntry({
    enable: '$root.groupage.activeData()',
    icon: `'mox_icons_${icon}'`,
    click: buttonStep(result),
    visible,
  });

/**
 * `moreEntry` joins the two names into a path, such as
 * `$root.checkpointSettings().unitMenus.unitMenu.entries`. They must match the keys in `block`;
 * renaming a menu in only one place breaks the `visible` condition.
 */
const dialog = () => ({
  title: '',
  template: TEMPLATE,
  iconList: { entries: [] },
  footerEntries: footer(
    itemButton('info', 'jobInfo', '!$root.callParams.doNotshowBackButton'),
    itemButton('minus_circle', 'reset'),
    cancelEntry(),
    okEntry(),
  ),
  unitStatus: moreEntry('unitMenu', 'unitMenus', '>0'),
  jobStatus: moreEntry('jobMenu', 'jobMenus', ' > 0'),
});

/**
 * Values that name an action have inner quotes because they are expressions that yield a text. In
 * `registration`, the keys after `itemRegistration()` override what that builder returns, so new
 * exceptions belong below the spread.
 */
const block = () => ({
  actionForFirstScan: "'setStatus'",
  actionForSecondScan: "'showMessage'",
  actionForSecondScanWithoutStatus: "'showMessage'",
  ...off('allowRegisterNewItem', 'captureRelation'),
  captureGate: "'none'",
  ...noText('captureStorageLocation', 'captureLoadingUnit'),
  registrationChangeGate: "'none'",
  registrationChangeStorageLocation: "'none'",
  registrationChangeLoadingUnit: "'none'",
  // The spelling "storageLcation" stays: expression texts never change (see `defaultSettings`).
  registrationChangeResetValue: "['gate','storageLcation','loadingUnit']",
  ...noText('trackingStatus', 'routingInfo'),
  checkScanAllowed: 'true',
  allowChangeItem: 'true',
  useFollowStatusRule: true,
  ...noText('defaultUnitStatus', 'defaultJobStatus'),
  ...noText('defaultUnitStatusForAddInfo', 'defaultJobStatusForAddInfo'),
  ...noText('processStatusBegin', 'processStatusEnd', 'processStatusResetRegistration'),
  callParamsForProcessStatus: loadingUnitOfStatus,
  setStatusForAllData: false,
  checkpointForSummery: '',
  ...noList('followWorkflowAfterProcessClose', 'followWorkflowAfterRegistrationChange'),
  copyDataToCheckpoint: {
    ...noText('checkpoint', 'copyCurrentToTargetStatus'),
    ...noText('newTraRefIdLabel', 'newJobRefIdLabel', 'newUnitRefIdLabel'),
  },
  unitMenus: { unitMenu: itemMenu('unitEditMenu.title') },
  jobMenus: { jobMenu: itemMenu('jobEditMenu.title') },
  dialog: dialog(),
  registration: {
    ...itemRegistration(),
    allowAddNewData: '',
    registeringUnitToSpecialPlace: true,
    ...noText('newJobTicketId', 'newProcessZel3RefIdLabel'),
  },
});

/** Settings for moving goods from one vehicle or place to another. The back-end answers each scan. */
export const onlineTransshipment = () => ({
  dataToProcess: tourToProcess,
  getProcessListFromRegistration:
    'self.callParams.registerData && self.callParams.registerData.gate && self.viewUserInputGate() ? true : false',
  processStatusResetRegistration: 'URG',
  actionForUnknownData: unknownAction,
  template: TEMPLATE,
  ...noList('allowedUnitBarcodeTypes', 'allowedMasterBarcodeTypes', 'allowedJobBarcodeTypes'),
  soundForMessage: [
    { template: 'always', sound: 'unknownBarcode', vibration: false, loop: false, volume: 0 },
  ],
  nextDialogAfterAddInfoScan: true,
  inputType: 'text',
  registrationChangeGateDefault: "'none'",
  registrationChangeStorageLocationDefault: "'none'",
  registrationChangeLoadingUnitDefault: "'none'",
  followWorkflow: [],
  defaultFooterEntries: footer(
    emptyEntry(),
    footerEntry({
      enable: 'true',
      icon: "'mox_icons_pen'",
      ...stepTo('inputDataManual', { groupage: true }),
    }),
    cancelEntry(),
    okEntry(),
  ),
  ...on('scanBeamAlwaysOn', 'showMessageInDialog'),
  interface: 'OrderData',
  interfaceComObj: 'DeviceComObj',
  getGroupageService: { noAcknowledgeStatus: true, ...groupageSearch('job', STATES()) },
  getGroupageServiceForLocation: locationSearch('none', 'uni'),
  getGroupageServiceForProcessList: locationSearch(
    "{storagePointType: 'GATE', storagePoint: self.viewUserInputGate()}",
  ),
  groupageDataInput: { ...dataInput(), allowedSubMasterBarcodeTypes: [], searchOption: false },
  ...perCheckpoint(depotCheckpoints, block),
});

/**
 * Leaves out the same three checkpoints as the settings for combining packages.
 */
export const unitTransshipment = () =>
  perCheckpoint(allBut('SERVICE', 'DOCUMENTATION', 'NEUTRAL'), () => ({ statusValue: '' }));

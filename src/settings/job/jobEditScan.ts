import { perCheckpoint, tourStopsAndService } from '../builders/checkpoints';
import { dataInput } from '../builders/dataInput';
import { doneIcons, jobEditList } from '../builders/editList';
import { clickActions } from '../builders/itemActions';
import { itemMenus, jobStatusEntry, unitEntries, unitMenu } from '../builders/itemMenus';
import { itemRegistration } from '../builders/itemRegistration';
import {
  continueEntry,
  deferEntry,
  hiddenUnlessAskedEntries,
  jobEditFooter,
  packedJobEntries,
  unitEntriesWithImages,
  unitFooter,
} from '../builders/jobEdit';
import type { MenuEntry } from '../builders/menu';
import { editListOrder } from '../builders/sortCriterias';
import { noList, noText, off } from '../builders/values';

const scanning = () => ({
  actionForFirstUnitScan: "'setStatus'",
  actionForSecondUnitScan: "'prev:viewEditList'",
  actionForFirstJobScan: "'viewJobStatusMenu'",
  actionForSecondJobScan: "'viewJobMenu'",
  ...clickActions(),
  actionForMasterScan: "'setMasterStatus'",
  actionForSubMasterScan: "'nothing'",
  ...off('useUnitBarcodeForSetMasterStatus', 'useUnitBarcodeForSetSubMasterStatus'),
  ...noList('allowedUnitBarcodeTypes', 'allowedJobBarcodeTypes', 'allowedMasterBarcodeTypes'),
  ...noList('allowedSubMasterBarcodeTypes', 'allowedChamberBarcodeTypes'),
  useCustomBarcodeDataDefinition: 'false',
  initialLabelInputLevel: '',
  userObstacle: 'first',
  userObstacleInputCount: 3,
  obstacleForNonreadableOnly: false,
  // This is an expression here, but a plain word in `jobEditShared`.
  chaoticScan: "'ask'",
  arrivalTimeForChaoticScan: true,
  scanBeamAlwaysOn: false,
  enableScannerInExternalDialog: 'false',
});

const processing = () => ({
  changeCommission: 'on',
  ...noText('setTransactionStatusWithFirstUnitStatus', 'autoStatusForNext', 'maxJobOrderState4Processing'),
  acquireStatusAppointments: {},
  automaticStatusBeforeProcessing: { level: 'job', status: '', condition: 'all' },
  finalStatusEnrichment: noText('uni', 'job', 'tra', 'pro'),
  skipJobStatusProcessings: {
    ...noText('skipRemark', 'skipDataEdit', 'skipNewAppointment', 'skipWaitingTime', 'skipPositionInfo'),
    ...noText('skipPacking', 'skipPayment', 'skipExtraServices', 'skipGoodsImageCapture', 'skipImageCapture'),
  },
  applyStatusRuleBeforeSigning: 'false',
  ...noText('checkConditionCallSignature', 'transferDataCondition'),
  ...off('showSignatureSummary', 'waitForDataTransmission', 'alwaysShowUpdates'),
  reeditJobData: true,
  jobPacking: { collective: true },
  showTemperatureInfo: '{ show: false, printCheckbox: false, fromTime: "", toTime: "", getClosestTo: false}',
  ...off('captureChamber', 'getChamberFromInput', 'captureRelation'),
  captureChamberManualInput: true,
});

const newData = () => ({
  ...off('registerNewJobIfNotExists', 'addShipmentNoIfNotExist', 'allowRegisterNewItem'),
  jobIdLabel: "'$DEVICEID$$TIME$$DATE$'",
  registration: {
    ...itemRegistration(),
    setRegistrationAbortStatus: noText('job', 'uni'),
    registerNewJobMode: 'active',
  },
  copyDataToCheckpoint: {
    ...noText('checkpoint', 'copyCurrentToTargetStatus'),
    ...noText('newTraRefIdLabel', 'newJobRefIdLabel', 'newUnitRefIdLabel'),
  },
  followProcessing: [],
  followProcessingMatchRule: 'refIdLabel',
  followProcessingCloseStatus: '',
  followProcessingPrefillSignerName: 'false',
  followWorkflow: [],
});

function menus(ofJob: MenuEntry[] = [], ofUnit: MenuEntry[] = []) {
  const ofItems = itemMenus(ofJob, ofUnit);
  return { ...ofItems, unitMenus: { ...ofItems.unitMenus, unitScanStatusMenu: unitMenu() } };
}

/** Returns differences for `perCheckpoint`: other entries in the menus of a consignment and of a package. */
const menuEntries = (ofJob: MenuEntry[], ofUnit: MenuEntry[]) => ({
  jobMenus: { jobMenu: { entries: ofJob } },
  unitMenus: { unitMenu: { entries: ofUnit } },
});

const packed = () => menuEntries(packedJobEntries(), unitEntriesWithImages());
const unitsOnly = () => menuEntries([], unitEntries());

/** Whether the consignment can be postponed. There must be another one, and none of its own packages may be done. */
const canDefer =
  '$root.groupage.data().job().length > 1 && (!$root.groupage.activeData().unit || $root.groupage.activeData().unit().maxOrderState() < 1090)';

/**
 * Settings for the pages on which the driver scans consignments and packages of a stop, or chooses them from a list, to
 * set their statuses.
 */
export const jobEditScan = () => ({
  ...noList('footerEntriesResultView', 'footerEntriesResultViewQuestion'),
  ...perCheckpoint(
    tourStopsAndService,
    () => ({
      ...scanning(),
      ...processing(),
      ...newData(),
      jobEditView: 'jobEditList',
      viewEditList: 'true',
      ...off('showPhotoIcon', 'showStatusIcons'),
      extendJob: true,
      extendUnit: true,
      ...off('singleEditJobList', 'showContextMenuSingleEditJobList', 'showPackagingInfoButton'),
      jobEditList: { ...jobEditList(jobEditFooter()), showImportantNotes: true, showSum: false },
      sortCriterias: editListOrder(),
      ...doneIcons(),
      groupageDataInput: dataInput(),
      ...menus(),
    }),
    {
      GROUPAGE_SERVICE_PICKUP: { showPhotoIcon: true, ...packed() },
      GROUPAGE_SERVICE_DELIVERY: {
        jobEditView: 'jobEditListUnit',
        jobEditList: { showImportantNotes: false, footerEntries: unitFooter(continueEntry()) },
        ...menuEntries([jobStatusEntry(), deferEntry(canDefer)], hiddenUnlessAskedEntries()),
      },
      CARGO_PRECARRIER_LOAD: { showPhotoIcon: true, ...packed() },
      CARGO_PRECARRIER_UNLOAD: { showPhotoIcon: true, jobEditView: 'jobEditListUnit', ...packed() },
      CARGO_CARRIER_LOAD: { jobEditList: { showImportantNotes: false }, ...unitsOnly() },
      CARGO_CARRIER_UNLOAD: { jobEditList: { showImportantNotes: false }, ...unitsOnly() },
      GROUPAGE_SERVICE_PICKUP_EMPTIES: { viewEditList: 'false', ...packed() },
      GROUPAGE_SERVICE_DELIVERY_EMPTIES: { viewEditList: 'false', ...packed() },
      GROUPAGE_SERVICE_LOAD: {
        jobEditView: 'jobEditListUnit',
        reeditJobData: false,
        jobPacking: { collective: false },
        jobEditList: {
          footerEntries: jobEditFooter(
            undefined,
            continueEntry('$root.groupage.data().job().minOrderState() >= 1090'),
          ),
        },
        ...unitsOnly(),
      },
      SERVICE: { reeditJobData: false, jobEditList: { showImportantNotes: false }, ...unitsOnly() },
    },
  ),
});

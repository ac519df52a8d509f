import { perCheckpoint, tourStopsAndService } from '../forms/checkpoints';
import { dataInput } from '../forms/dataInput';
import { doneIcons, jobEditList } from '../forms/editList';
import { clickActions } from '../forms/itemActions';
import { itemMenus, jobStatusEntry, unitEntries, unitMenu } from '../forms/itemMenus';
import { itemRegistration } from '../forms/itemRegistration';
import {
  deferEntry,
  goOnEntry,
  hiddenUnlessAskedEntries,
  jobEditFooter,
  looselyAskedEntries,
  packedJobEntries,
  unitFooter,
} from '../forms/jobEdit';
import type { MenuEntry } from '../forms/menu';
import { editListOrder } from '../forms/sortCriterias';
import { noList, noText, off } from '../forms/values';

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
  // An expression here, but a plain word in `jobEditShared`.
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

/** Returns only the entries of these menus, because nothing else in them differs. */
const menuEntries = (ofJob: MenuEntry[], ofUnit: MenuEntry[]) => ({
  jobMenus: { jobMenu: { entries: ofJob } },
  unitMenus: { unitMenu: { entries: ofUnit } },
});

const packed = () => menuEntries(packedJobEntries(), looselyAskedEntries());
const unitsOnly = () => menuEntries([], unitEntries());

/** Whether the consignment can be put off. There must be another one, and none of its packages may be done. */
const canDefer =
  '$root.groupage.data().job().length > 1 && (!$root.groupage.activeData().unit || $root.groupage.activeData().unit().maxOrderState() < 1090)';

/** Lets the driver scan consignments and packages of a stop, or choose them from a list, to set their statuses. */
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
        jobEditList: { showImportantNotes: false, footerEntries: unitFooter(goOnEntry()) },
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
            goOnEntry('$root.groupage.data().job().minOrderState() >= 1090'),
          ),
        },
        ...unitsOnly(),
      },
      SERVICE: { reeditJobData: false, jobEditList: { showImportantNotes: false }, ...unitsOnly() },
    },
  ),
});

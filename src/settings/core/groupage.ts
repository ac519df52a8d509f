import { allCheckpoints, perCheckpoint, tourStops } from '../builders/checkpoints';
import { everyLevel, type LevelRules } from '../builders/levels';

/**
 * Changes the status of a consignment according to its flags. If it has several of these flags, the first one decides.
 */
const jobStatusRule = `
var status = item.currentStatus;
if (['C50', 'C55', 'S27', 'S28'].indexOf(status.value) !== -1) {
  var value = status.hasFlag('SIGN_ON_SHIPPING_NOTE') ? 'C55'
    : status.hasFlag('DEPOSIT_PERMISSION') ? 'S27'
    : status.hasFlag('DELIVERY_TO_PRIVATE_ADDRESS') ? 'S28'
    : 'C50';
  if (value !== status.value) {
    groupage.changeStatus(item, value, null);
  }
}`;

/** Statements that run for each `item`. `addParamNames` contains the names of further arguments. */
interface ChangeRule {
  rule: string;
  addParamNames?: string[];
}

/**
 * Expressions that return anonymous data: for the additional information of a status, for the status itself, and for
 * activities. The setting can have several such entries. A status or an activity gets the results of all of them, each
 * under the name of its entry.
 */
interface AnonymousData {
  statusAddInfo?: Partial<LevelRules>;
  zel3AddInfo?: Partial<LevelRules>;
  activityAddInfo?: { activity: string };
}

const openOrRefused = 'item.currentStatus.orderState < 1090 || item.currentStatus.orderState == 1095';

/**
 * Rules for tour data: how they are matched, updated, acknowledged and closed, and when the driver is reminded of them.
 */
export const groupage = {
  transactionMatchRule: {
    default:
      'item.target.address.matchcode === matchTo.target.address.matchcode && item.checkpoint === matchTo.checkpoint && item.currentStatus.orderState === matchTo.currentStatus.orderState',
    fastMatching: false,
  },
  transactionGroupRule: '',
  allowUpdateRule: {
    pro: 'true',
    tra: `${openOrRefused} || item.currentStatus.orderState == 1200`,
    job: openOrRefused,
    uni: openOrRefused,
  },
  allowAddRule: everyLevel('parentAllowsUpdate'),
  updateUnchangedTaskRule: everyLevel('false'),
  silentUpdateRule: everyLevel('false'),
  allowUpdateStatusRule: everyLevel('false'),
  updateAcknowledgeStatusRule: {
    acknowledge: everyLevel("'MAD'"),
    notAcknowledge: everyLevel("'MNA'"),
  },
  addAcknowledgeStatusRule: {
    acknowledge: everyLevel("'MAD'"),
    notAcknowledge: everyLevel("'MNA'"),
  },
  updateReplaceRule: everyLevel(''),
  updateReplaceStatus: '',
  setDeleteStatusForUpdateWithCheckpoint: [] as string[],
  findUpdateChanges: false,
  showPickupsToAccept: true,
  showPickupsToAcceptAfterPreload: false,
  closeEmptyTransactions: true,
  initialTourState: 0,
  debounceUpdateTrigger: 0, // seconds
  allowUpdatesWithinUpdateLock: true,
  enablePausedProcessing: false,
  resumeAfterReboot: true,
  useOrderManagementInterface: false,
  deactivateAutoOpenProcessing: true,
  maxAgeOfDoneGroupageData: 1440, // minutes
  checkDbForDeletingDoneGroupageDataPeriod: 0, // minutes, 0: never
  createdByUser: 'registration.getDriverId()',
  createdByFromParent: true,
  generateJobRefIdLabelAlways: false,
  generateJobZel3RefIdLabelAlways: false,
  searchZel3ForScannedBarcode: false,
  editState: {
    jobData: 'state',
    remark: 'state',
    image: 'state',
    docImage: 'state',
    goodsImage: 'state',
    packing: 'state',
    packingAddress: 'state',
    packingRemark: 'state',
    payment: 'state',
    positionInfo: 'state',
    newAppointment: 'state',
    waitingTime: 'state',
    extraServices: 'state',
  },
  changeData: { jobStatus: { rule: jobStatusRule } } as Record<string, ChangeRule>,
  /**
   * The checkpoint of the tour that a registration creates. If it is empty, the checkpoint of the registration applies.
   */
  checkpointForRegisteredProcess: perCheckpoint(allCheckpoints, () => 'NEUTRAL', {
    SERVICE: '',
    DOCUMENTATION: '',
    NEUTRAL: '',
  }),
  anonymousData: {} as Record<string, AnonymousData>,
  resetStatusTime: {
    status: [] as string[],
    resetTime: 0, // minutes
  },
  implicitArrivalTimeForArrivalStatusTime: false,
  implicitArrivalTimeIsLastHaltTime: false,
  getUnitCounterFromProcessing: false,
  countEmptyJobAsOneUnit: false,
  reminder: {
    enabled: 'false', // "true", or "appointmentMonitoring" for consignments with the flag APPOINTMENT_MONITORING
    preTime: 60, // minutes
    maxOrderState: '1089',
    minOrderState: '0',
    groupByTransaction: false,
  },
  etaReminder: {
    enabled: false,
    preTime: 60, // minutes
    maxOrderState: '1089',
    minOrderState: '0',
    etaField: 'firstEta',
    filter: 'true',
    additionalInfosGenerator: '[]',
  },
  appointments: {
    appointmentSort: 'earliest',
    appointmentSortPeriodField: 'latest',
    appointmentFilters: perCheckpoint([...tourStops, 'SERVICE', 'DOCUMENTATION', 'NEUTRAL'], () => ({
      appointmentFilters: [],
    })),
  },
  deleteDataAfterComIdChange: false,
  implicitArrivalIsPreliminary: true,
  registerComIdsForOpenProcessing: "['own']",
};

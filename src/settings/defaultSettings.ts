import { actionsMenu } from './actionsMenu';
import { activity } from './activity';
import { activityHistory } from './activityHistory';
import { admin } from './admin';
import { alarmInfoText } from './alarmInfoText';
import { lockDisplay, statusAuthorization } from './authorization';
import { createLazyObject } from './builders/createLazyObject';
import { changeConfiguration } from './changeConfiguration';
import { checkList } from './checkList';
import { core } from './core';
import { customer } from './customer';
import { customerLanguage } from './customerLanguage';
import { addressPositionValidation, arrival } from './depot/arrival';
import { checkpointMenus } from './depot/checkpointMenus';
import { crossDocking, onlineScan } from './depot/crossDocking';
import { bulkinessDoc, loadingAreaDoc, packageDoc, searchImage } from './depot/documentation';
import { internalMail } from './depot/internalMail';
import { intraMenu } from './depot/intraMenu';
import { masterConsolidation } from './depot/masterConsolidation';
import { newOnlineTaskId } from './depot/newOnlineTaskId';
import { onlineTransshipment, unitTransshipment } from './depot/onlineTransshipment';
import { processingProcess } from './depot/processingProcess';
import { processingShared, taskInfoText } from './depot/processingShared';
import { transponderMenu, volumeMenu } from './deviceMenus';
import { docImageCapture } from './docImageCapture';
import { employeeActivity } from './employeeActivity';
import { executeFunction } from './executeFunction';
import { extraServices } from './extraServices';
import { globalConditions } from './globalConditions';
import { hardware } from './hardware';
import { hub } from './hub';
import { imageCapture } from './imageCapture';
import { infoMenu } from './infoMenu';
import { itemCheck } from './itemCheck';
import { crossoverTraffic } from './job/crossoverTraffic';
import { jobDataEdit } from './job/jobDataEdit';
import { jobEdit } from './job/jobEdit';
import { jobEditScan } from './job/jobEditScan';
import { jobEditShared } from './job/jobEditShared';
import { additionalJobInfos, jobInfo, jobPositionInfo, loadingUnitCheck } from './job/jobInfo';
import { jobPacking } from './job/jobPacking';
import { jobPayment } from './job/jobPayment';
import { driverPause, drivingStyle, waitingTime } from './job/pauses';
import { reasonCode } from './job/reasonCode';
import { jobSetStatus, unitSetStatus } from './job/setStatus';
import { language } from './language';
import { loadingCheck } from './loadingCheck';
import { maintenanceTasks } from './maintenanceTasks';
import { masterData } from './masterData';
import { notification } from './notification';
import { privacyPolicyMenu } from './privacyPolicyMenu';
import { refuel } from './refuel';
import { registerDravikDriver } from './registerDravikDriver';
import { registerDravikVehicle } from './registerDravikVehicle';
import { registerUser } from './registerUser';
import { satisfactionRating } from './satisfactionRating';
import { settingsMenu } from './settingsMenu';
import { startup } from './startup';
import { timeControlledTask } from './timeControlledTask';
import { accountPackingReprocess } from './tour/accountPackingReprocess';
import { cargoCapacityManagement } from './tour/cargoCapacityManagement';
import { driverLicenseCheck } from './tour/driverLicenseCheck';
import { confirmImportantNotes, importantNotes } from './tour/importantNotes';
import { keyManagement } from './tour/keyManagement';
import { addressNew, transactionNew } from './tour/newStops';
import { pawnArticle } from './tour/pawnArticle';
import { checkpointPreload, tourPreload } from './tour/preload';
import { processConfirm } from './tour/processConfirm';
import { processDataEdit, processInfo, processMenu, tourSelect } from './tour/processes';
import { processPacking } from './tour/processPacking';
import { processSetStatus, remark, transactionSetStatus } from './tour/setStatus';
import { tachoArchiveLog } from './tour/tachoArchiveLog';
import { tourEnd, tourRestart } from './tour/tourEnd';
import { tourMenu } from './tour/tourMenu';
import { tourSignature } from './tour/tourSignature';
import { registerCombined, tourInfo, tourStart } from './tour/tourStart';
import { tourUpdateChange, tourUpdateConfirm, tourUpdateResult } from './tour/tourUpdate';
import { transactionInfo } from './tour/transactionInfo';
import { transactionList } from './tour/transactionList';
import { transactionMenu } from './tour/transactionMenu';
import { reassignDevice, temperatureMonitoring } from './tour/vehicle';
import { tracking } from './tracking';
import { loadingEquipment } from './unit/loadingEquipment';
import { loadingUnitManager } from './unit/loadingUnitManager';
import { directMessage, messengerList } from './unit/messages';
import { miscItem } from './unit/miscItem';
import { switchServer, systemNotifications } from './unit/notifications';
import { reminderView, transactionReminderView } from './unit/reminders';
import { jobReedit, jobSelection } from './unit/selection';
import { palletsStorageRoomSignature, signature } from './unit/signature';
import { terminalEmulation } from './unit/terminalEmulation';
import { wheelLoader, wheelLoaderNewOrder } from './unit/wheelLoader';
import { vehicleCheck } from './vehicleCheck';
import { vehicleCheckReminder } from './vehicleCheckReminder';

/** All modules, in the order in which configuration tools list them. */
const modules = {
  core: () => core,
  changeConfiguration,
  globalConditions,
  hardware,
  hub,
  tracking,
  activity,
  activityHistory,
  employeeActivity,
  alarmInfoText,
  customer,
  maintenanceTasks,
  timeControlledTask,
  executeFunction,
  vehicleCheckReminder,
  processConfirm,
  tourSignature,
  reassignDevice,
  pawnArticle,
  temperatureMonitoring,
  driverLicenseCheck,
  tachoArchiveLog,
  cargoCapacityManagement,
  registerUser,
  processPacking,
  accountPackingReprocess,
  startup,
  actionsMenu,
  infoMenu,
  settingsMenu,
  privacyPolicyMenu,
  admin,
  language,
  customerLanguage,
  lockDisplay,
  statusAuthorization,
  transponderMenu,
  volumeMenu,
  tourMenu,
  intraMenu,
  ...checkpointMenus,
  packageDoc,
  bulkinessDoc,
  loadingAreaDoc,
  searchImage,
  keyManagement,
  tourStart,
  tourInfo,
  addressNew,
  transactionNew,
  registerCombined,
  tourPreload,
  checkpointPreload,
  tourEnd,
  tourRestart,
  tourUpdateResult,
  tourUpdateConfirm,
  tourUpdateChange,
  transactionList,
  transactionInfo,
  importantNotes,
  confirmImportantNotes,
  processMenu,
  tourSelect,
  processInfo,
  processDataEdit,
  transactionMenu,
  transactionSetStatus,
  processSetStatus,
  remark,
  processingProcess,
  crossDocking,
  onlineScan,
  onlineTransshipment,
  taskInfoText,
  processingShared,
  internalMail,
  unitTransshipment,
  masterConsolidation,
  arrival,
  addressPositionValidation,
  newOnlineTaskId,
  jobEditScan,
  jobEditShared,
  jobEdit,
  jobInfo,
  jobPacking,
  jobSetStatus,
  crossoverTraffic,
  driverPause,
  drivingStyle,
  waitingTime,
  unitSetStatus,
  reasonCode,
  imageCapture,
  docImageCapture,
  extraServices,
  jobDataEdit,
  jobPayment,
  jobPositionInfo,
  additionalJobInfos,
  loadingUnitCheck,
  loadingUnitManager,
  miscItem,
  loadingEquipment,
  vehicleCheck: () => vehicleCheck,
  checkList,
  itemCheck,
  loadingCheck,
  registerDravikDriver,
  registerDravikVehicle,
  notification,
  refuel,
  satisfactionRating,
  signature,
  palletsStorageRoomSignature,
  jobSelection,
  jobReedit,
  terminalEmulation,
  masterData,
  directMessage,
  messengerList,
  transactionReminderView,
  reminderView,
  wheelLoader,
  wheelLoaderNewOrder,
  systemNotifications,
  switchServer,
};

type Modules = typeof modules;

/**
 * The built-in default settings: one module per screen or service, each built when it is first read. Keys and
 * expression texts never change, because configurations override them.
 */
export const defaultSettings = createLazyObject(Object.keys(modules), (name) =>
  modules[name as keyof Modules](),
) as {
  readonly [Name in keyof Modules]: ReturnType<Modules[Name]>;
};

import { actionsMenu } from './actionsMenu';
import { activity } from './activity';
import { activityHistory } from './activityHistory';
import { alarmInfoText } from './alarmInfoText';
import { changeConfiguration } from './changeConfiguration';
import { checkList } from './checkList';
import { core } from './core';
import { customer } from './customer';
import { customerLanguage } from './customerLanguage';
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
import { tracking } from './tracking';
import { vehicleCheck } from './vehicleCheck';
import { vehicleCheckReminder } from './vehicleCheckReminder';

/**
 * The built-in default settings: one module per screen or service, in the order in which configuration tools list
 * them. A module that is still empty here reads as nothing and counts as off; to fill it, write a file with its name
 * from the builders in `forms`. Keys and expression texts are what configurations override: they never change.
 */
export const defaultSettings = {
  core,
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
  processConfirm: {},
  tourSignature: {},
  reassignDevice: {},
  pawnArticle: {},
  temperatureMonitoring: {},
  driverLicenseCheck: {},
  tachoArchiveLog: {},
  cargoCapacityManagement: {},
  registerUser,
  processPacking: {},
  accountPackingReprocess: {},
  startup,
  actionsMenu,
  infoMenu,
  settingsMenu,
  privacyPolicyMenu,
  admin: {},
  language,
  customerLanguage,
  lockDisplay: {},
  statusAuthorization: {},
  transponderMenu: {},
  volumeMenu: {},
  tourMenu: {},
  intraMenu: {},
  loadingDepotMenu: {},
  unloadingDepotMenu: {},
  hubArrivalMenu: {},
  hubDepartureMenu: {},
  deliveryEmptiesMenu: {},
  loadingDepotMenuHD: {},
  unloadingDepotMenuHD: {},
  unloadingReturnMenuHD: {},
  crossDockingMenu: {},
  inventoryMenu: {},
  cargoPackingMenu: {},
  cargoPackingHubMenu: {},
  cargoUnpackingHubMenu: {},
  cargoRegistrationMenu: {},
  packageDoc: {},
  bulkinessDoc: {},
  loadingAreaDoc: {},
  searchImage: {},
  keyManagement: {},
  tourStart: {},
  tourInfo: {},
  addressNew: {},
  transactionNew: {},
  registerCombined: {},
  tourPreload: {},
  checkpointPreload: {},
  tourEnd: {},
  tourRestart: {},
  tourUpdateResult: {},
  tourUpdateConfirm: {},
  tourUpdateChange: {},
  transactionList: {},
  transactionInfo: {},
  importantNotes: {},
  confirmImportantNotes: {},
  processMenu: {},
  tourSelect: {},
  processInfo: {},
  processDataEdit: {},
  transactionMenu: {},
  transactionSetStatus: {},
  processSetStatus: {},
  remark: {},
  processingProcess: {},
  crossDocking: {},
  onlineScan: {},
  onlineTransshipment: {},
  taskInfoText: {},
  processingShared: {},
  internalMail: {},
  unitTransshipment: {},
  masterConsolidation: {},
  arrival: {},
  addressPositionValidation: {},
  newOnlineTaskId: {},
  jobEditScan: {},
  jobEditShared: {},
  jobEdit: {},
  jobInfo: {},
  jobPacking: {},
  jobSetStatus: {},
  crossoverTraffic: {},
  driverPause: {},
  drivingStyle: {},
  waitingTime: {},
  unitSetStatus: {},
  reasonCode: {},
  imageCapture,
  docImageCapture,
  extraServices,
  jobDataEdit: {},
  jobPayment: {},
  jobPositionInfo: {},
  additionalJobInfos: {},
  loadingUnitCheck: {},
  loadingUnitManager: {},
  miscItem: {},
  loadingEquipment: {},
  vehicleCheck,
  checkList,
  itemCheck,
  loadingCheck,
  registerDravikDriver,
  registerDravikVehicle,
  notification,
  refuel,
  satisfactionRating,
  signature: {},
  palletsStorageRoomSignature: {},
  jobSelection: {},
  jobReedit: {},
  terminalEmulation: {},
  masterData,
  directMessage: {},
  messengerList: {},
  transactionReminderView: {},
  reminderView: {},
  wheelLoader: {},
  wheelLoaderNewOrder: {},
  systemNotifications: {},
  switchServer: {},
};

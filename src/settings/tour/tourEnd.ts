/*
 * Builds the settings for closing a tour and for restarting one. Both begin with the shared values
 * of `closing`, which describe the clean-up of data in the app, and then add their own, so a key
 * repeated further down would replace the shared one.
 */
import { homeDelivery } from '../builders/checkpoints';
import { dataConfirmFooter } from '../builders/footer';
import { menu } from '../builders/menu';
import { off, on } from '../builders/values';

/** Settings for the data in the app after a tour was closed. */
const closing = () => ({
  genAddProStatus: '',
  ...off('confirmTourEnd', 'setSYSStatusOnUnprocessedItems', 'setSystemStatus', 'saveAppDb'),
  setComIdInactive: true,
});

/**
 * Keep the kind of each value: 'true' and '-1' are texts, `milageMaxDistance` is a number, and the
 * inner quotes in "'TCL'" are part of the value. The condition for undone stops holds for an item
 * whose checkpoint is in `checkpointList` and whose status is not done; an item at another
 * checkpoint never counts as undone.
 */
export const tourEnd = () => ({
  ...closing(),
  forceFinalization: 'true',
  footerEntries: dataConfirmFooter(),
  // These are texts here, but numbers in `tourStart`.
  minOrderStateForTourEnd: '-1',
  maxOrderStateForTourEnd: '-1',
  showTourSummaryTemplate: 'masterData/templates/tourEnd/tourSummary',
  ...off('setGPSTrackDistanceToNull', 'showTourDuration', 'performProcessPacking', 'allowOnlyOnline'),
  ...on('showWarning', 'deleteTourData', 'deleteKeyManagementData'),
  ...on('allowUnfinished', 'allowUndonePickups', 'setCloseStatus', 'unregisterTourNo'),
  checkpointsForUnfinishedCheck: [
    'GROUPAGE_SERVICE_PICKUP',
    'GROUPAGE_SERVICE_DELIVERY',
    'CARGO_PRECARRIER_LOAD',
    'CARGO_PRECARRIER_UNLOAD',
    ...homeDelivery,
    'SERVICE',
    'CARGO_CARRIER_LOAD',
    'CARGO_CARRIER_UNLOAD',
    'GROUPAGE_SERVICE_PICKUP_EMPTIES',
  ],
  undoneTransactionCondition: 'checkpointList.indexOf(item.checkpoint) !== -1 && !item.currentStatus.done',
  orderStateForOpenProcess: 1020,
  ...off('checkUndone', 'deleteMessages', 'requestData', 'milageEditable', 'showBreakDuration'),
  ...off('currentLocationIdEditable', 'unregisterVehicle', 'unregisterDriver'),
  prefillMileage: 'lastMileage',
  milageMaxDistance: 0,
  milageDistanceForRemark: 0,
  verifyCode: '',
  currentLocationIdReset: true,
  currentLocationIdFromGeoAddress: 'address.city',
  tourContextNoReset: 'true',
  deleteActivityStatus: [],
  tourEndActivityStatus: "'TCL'",
  followWorkflow: [],
  menu: menu('', []),
});

/**
 * The fields of the page lie in `tourPreload`, apart from the switches for the restart itself.
 */
export const tourRestart = () => ({
  ...closing(),
  showDetailedUpdateView: true,
  ...off('allowOpenPickup', 'allowOpenDelivery', 'offlineAllowed'),
  tourPreload: {
    ...on('driverIdVisible', 'vehicleNoVisible', 'tourNumberEditable'),
    ...off('milageEditable', 'setGPSTrackDistanceToNull'),
    prefillMileage: 'lastMileage',
  },
});

/*
 * Builds the settings for starting a tour, for registering on one combined page and for the info
 * about a tour. The two pages for registration start from the same `registrationFields` and then
 * switch single fields on, so the order of the spreads decides which value holds.
 */
import { backButton, cancelButton, confirmFooter, dataConfirmFooter } from '../builders/footer';
import { journeyFields, registrationFields } from '../builders/registrationFields';
import { off, on } from '../builders/values';
import { jobDangerousGoods } from './dangerousGoods';

/**
 * The limits are numbers here. In `tourStartView`, `milageDistanceForRemark` stands after
 * `journeyFields()` so that its 0 holds in any case.
 */
export const tourStart = () => ({
  minOrderStateForTourStart: -1,
  maxOrderStateForTourStart: -1,
  ...off('setGPSTrackDistanceToNull', 'showDialog', 'startVehicleCheckSmall', 'offlineAllowed'),
  ...off('callAlertTextList', 'callDangerousGoodsAdvice'),
  footerEntries: dataConfirmFooter(),
  initalStoringPositions: -1,
  startVehicleCheck: true,
  registerVehicleByProcessData: 'none',
  tourContextNoSet: "'always'",
  tourStartActivityStatus: "'TOP'",
  followWorkflow: [],
  tourStartView: {
    ...registrationFields(),
    ...on('tourNumberVisible', 'tourNumberEditable', 'tourNumberPreset'),
    ...journeyFields(),
    milageDistanceForRemark: 0,
  },
});

/** Settings for a page on which the driver registers themselves, the vehicle, the branch and the tour. */
export const registerCombined = () => ({
  ...registrationFields(),
  ...on('driverIdEditable', 'vehicleNoVisible', 'vehicleNoEditable', 'branchSelect', 'branchEditable'),
  ...on('tourNumberAutofocus', 'tourNumberPreset'),
  followWorkflow: [],
  offlineAllowed: false,
  footerEntries: confirmFooter(),
});

/**
 * `attr` and `visible` come after the spread, so they replace those of the cancel button.
 */
export const tourInfo = () => ({
  ...jobDangerousGoods(),
  ...off('showUnAggregation', 'showUnDuplicatesOnly', 'showPackingOverview'),
  footerBtn1: backButton(),
  footerBtn3: { ...cancelButton(), attr: '', visible: 'true' },
});

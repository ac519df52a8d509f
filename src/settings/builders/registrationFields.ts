import { off } from './values';

/**
 * The fields for driver, vehicle, branch and tour on the pages that open a tour: whether they are visible, and whether
 * the driver may change them.
 */
export const registrationFields = () => ({
  ...off('useCombinedScanning', 'infoTextVisible'),
  driverIdVisible: true,
  ...off('driverIdEditable', 'driverIdCameraScannable', 'driverIdCleared', 'driverAliasEditable'),
  driverAliasToDriverIdRule: "'self.viewDriverAlias()'",
  showMasterDataDriverFilter: '',
  ...off('showMasterDataDriverList', 'driverNumberPreset', 'driverNameVisible'),
  ...off('addInfoDriverNameVisible', 'addInfoDriverNameEditable'),
  ...off('addInfoDriverPhoneVisible', 'addInfoDriverPhoneEditable'),
  ...off('vehicleNoVisible', 'vehicleNoEditable', 'vehicleNoCameraScannable', 'vehicleNoCleared'),
  ...off('showMasterDataVehicleList', 'vehicleNumberPreset'),
  ...off('vehicleRegNoVisible', 'vehicleRegNoEditable', 'vehicleRegNoCameraScannable', 'vehicleRegNoCleared'),
  ...off('trailerRegNoEditable', 'trailerRegNoCameraScannable', 'trailerRegNoCleared'),
  ...off('subcontractorVisible', 'subcontractorEditable', 'subcontractorCameraScannable'),
  ...off('subcontractorCleared', 'showMasterDataSubcontractorList'),
  ...off('branchVisible', 'branchSelect', 'branchEditable'),
  ...off('tourNumberVisible', 'tourNumberEditable', 'tourNumberAutofocus'),
  ...off('tourNumberCameraScannable', 'tourNumberPreset', 'tourNumberCleared'),
});

/** More fields of these pages: mileage, place, chamber, seal and gate. */
export const journeyFields = () => ({
  ...off('registerNewProcess', 'milageEditable'),
  prefillMileage: 'lastMileage',
  milageMaxDistance: 0,
  ...off('currentLocationIdEditable', 'currentLocationIdReset'),
  currentLocationIdFromGeoAddress: 'address.city',
  ...off('chamberEditable', 'chamberReset', 'sealEditable', 'gateEditable'),
});

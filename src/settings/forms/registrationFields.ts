import { off } from './values';

/** Which fields of the registration the view of a tour shows, and what a driver may change in them. */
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

/** What such a view can ask for besides. */
export const journeyFields = () => ({
  ...off('registerNewProcess', 'milageEditable'),
  prefillMileage: 'lastMileage',
  milageMaxDistance: 0,
  ...off('currentLocationIdEditable', 'currentLocationIdReset'),
  currentLocationIdFromGeoAddress: 'address.city',
  ...off('chamberEditable', 'chamberReset', 'sealEditable', 'gateEditable'),
});

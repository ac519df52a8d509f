import { off } from './values';

/** The fields of the registration that the view of a tour shows, and whether the driver may change them. */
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

/** Further fields of this view. */
export const journeyFields = () => ({
  ...off('registerNewProcess', 'milageEditable'),
  prefillMileage: 'lastMileage',
  milageMaxDistance: 0,
  ...off('currentLocationIdEditable', 'currentLocationIdReset'),
  currentLocationIdFromGeoAddress: 'address.city',
  ...off('chamberEditable', 'chamberReset', 'sealEditable', 'gateEditable'),
});

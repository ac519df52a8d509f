import { backEntry, cancelEntry, emptyEntry, footer } from '../builders/footer';
import { signaturePad } from '../builders/signaturePad';

const vehicleText =
  'function(item) { return item.SymbolicName ? item.SymbolicName : item.RegistrationNo ? item.RegistrationNo : item.No; }';

export const registration = {
  comObj: "{'tourNo': tourNo, 'branch': branch}",
  comObjActive: 'leave',
  rerouteComObj: '',
  rerouteComObjActive: 'leave',
  vehicleNo: '',
  vehicleRegNo: '',
  branch: '',
  subcontractorNo: '',
  userName: '',
  label: '',
  onlyOnlineLogin: true,
  unregisterOnAuthBlock: false,
  synchronizeBranchFromServer: false,
  selectBranchFromList: false,
  smartLoginType: 'vehicleRegNo',
  branchRegistrationDialog: {
    footerEntries: footer(emptyEntry(), emptyEntry(), cancelEntry()),
  },
  coDriver: {
    enable: 'no', // "no", "optional" or "mandatory"
    registerCoDriverForBranch: false,
    showMasterDataCoDriverList: false,
    showMasterDataCoDriverFilter: '',
    sortMasterDataCoDriverListBy: 'No',
    showMasterDataCoDriverListValues: 'function(item) { return item.No; }',
    usePassword: false,
    signature: { enable: 'no', ...signaturePad() },
    useOwnDialog: false,
    showCoDriverInfo: false,
    showAdditionalInfoText: '',
    registrationAllowedWithBatteryLevel: 0,
  },
  driver: {
    registerDriverForBranch: false,
    switchToPreferredLanguage: false,
    showMasterDataDriverList: false,
    showMasterDataDriverFilter: '',
    sortMasterDataDriverListBy: 'No',
    showMasterDataDriverListValues: 'function(item) { return item.No; }',
    usePassword: false,
    signature: { enable: 'no', ...signaturePad() },
    showDriverInfo: false,
    showAdditionalInfoText: '',
    useNfcTag: false,
    scanOnly: false,
    showPreferredLanguage: 'No',
    driverNumberPreset: false,
    registrationAllowedWithBatteryLevel: 0,
    followWorkflow: [],
  },
  vehicle: {
    logonMode: 0,
    showMasterDataVehicleList: false,
    sortMasterDataVehicleListBy: 'RegistrationNo',
    showMasterDataVehicleListValues: vehicleText,
    reduceMasterDataList: {
      reduce: [] as ('proximity' | 'bluetooth')[],
      intervalForGPRS: 0, // minutes between two searches, 0: one search
    },
    radiusForVehicleIdsInProximity: 500,
    maxAgeOfGeoposition: 1440, // minutes
    unregisterDriver: false,
    showSearchRadiusButton: true,
    followWorkflow: [],
    scanOnly: false,
    allowCameraScan: false,
  },
  trailer: {
    showMasterDataTrailerList: false,
    sortMasterDataTrailerListBy: 'RegistrationNo',
    showMasterDataTrailerListValues: vehicleText,
    reduceMasterDataList: {
      reduce: false,
      intervalForGPRS: 0,
    },
    radiusForVehicleIdsInProximity: 500,
    maxAgeOfGeoposition: 1440,
    showSearchRadiusButton: true,
  },
  subcontractor: {
    showMasterDataSubcontractorList: false,
    sortMasterDataSubcontractorListBy: 'Id',
    showMasterDataSubcontractorListValues: 'function(item) { return item.Id; }',
  },
  user: {
    showMasterDataUserList: false,
    sortMasterDataUserListBy: 'NfcUid',
    showMasterDataUserListValues: 'function(item) { return item.UserName; }',
    footerEntries: footer(backEntry()),
  },
};

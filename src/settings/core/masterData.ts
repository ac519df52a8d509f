const orderTemplates = () => ({
  skipDeviceUserRestrictionsForRepOrderTemplates: false,
  fillUserNameForRepOrderTemplates: false,
  filterByBranch: true,
  enable: false,
  onlyWithRegisteredUser: true,
});

/** Which master data the device fetches and how it filters and checks them. */
export const masterData = {
  vehicle: false,
  vehicleIncludeSubcontractor: false,
  vehicleIncludeFleets: false,
  vehicleFilterByBranch: 'all', // "all", "registration", or "list" for the branches that follow
  vehicleBranchList: [] as string[],
  checkVehicleMasterData: false,
  checkTrailerMasterData: 'self.checkVehicleMasterData',
  useGroupFilterForVehicle: false,
  registerDravikByVehicleMasterData: '',
  registerCarBoxByVehicleMasterData: '',
  driver: false,
  requestDriverMasterDataByBranch: false,
  requestDriverMasterDataByTypes: [] as string[],
  requestDriverMasterDataActivated: true,
  checkDriverMasterData: false,
  subcontractor: false,
  requestSubcontractorMasterDataByBranch: false,
  checkSubcontractorMasterData: false,
  user: false,
  checkUserMasterData: false,
  miscItems: {
    filter:
      '{ branchFilter: self.registration.getBranch() ? [self.registration.getBranch()] : undefined, includeDeleted: true, includeInactive: true, typeFilter: []}',
    enable: false,
  },
  repOrders: orderTemplates(),
  reducedRepOrders: orderTemplates(),
  anonymous: [] as string[],
  /**
   * Which customers are loaded: "no" (none), "all", "registration" (those of the registered branch) or "configuration"
   * (those of `customerBranches`). "registrationIncludeGeofence" and "configurationIncludeGeofence" also load their
   * geofences.
   */
  customer: 'no',
  customerBranches: [] as string[],
  storagePoints: { enable: false, filterByBranch: false },
  addressData: {
    enable: false,
    filterByBranch: false,
    addressTypes: ['SUPPLIER'],
    forceUpdateOnStartup: false,
  },
  dddDriverEvent: true,
  branches: false,
  contacts: false,
  loadingUnit: true,
  stockLocationProperties: false,
  customerForceUpdateOnStartup: false,
};

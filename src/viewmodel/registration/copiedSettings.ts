/*
 * Gathers values from eight settings groups into one flat object. Each group is fetched once, and
 * its values are then picked out under names that stay distinct without the group. The type at the
 * end is derived from the returned object, so a member added there needs no second declaration.
 */
import type { MdSettings } from '../../masterData/mdSettings';

/**
 * Copies the settings of the registration, under the names that pages use. The copies keep the values from when the
 * module was opened.
 */
export function copySettings(settings: MdSettings) {
  const registration = settings.getGroup('core.registration');
  // The flags for using and checking master data lie outside the registration groups. The
  // co-driver has none of their own here: the driver lists apply the driver's flags to both roles.
  const masterData = settings.getGroup('core.masterData');
  const driver = settings.getGroup('core.registration.driver');
  // Shares keys such as `usePassword` with the driver group, hence the separate names in the
  // result.
  const coDriver = settings.getGroup('core.registration.coDriver');
  const vehicle = settings.getGroup('core.registration.vehicle');
  const trailer = settings.getGroup('core.registration.trailer');
  const subcontractor = settings.getGroup('core.registration.subcontractor');
  const user = settings.getGroup('core.registration.user');
  return {
    onlyOnlineLogin: registration.onlyOnlineLogin,

    showMasterDataDriverList: driver.showMasterDataDriverList,
    showMasterDataDriverFilter: driver.showMasterDataDriverFilter,
    useDriverPassword: driver.usePassword,
    showMasterDataCoDriverList: coDriver.showMasterDataCoDriverList,
    showMasterCoDataDriverFilter: coDriver.showMasterDataCoDriverFilter,
    useCoDriverPassword: coDriver.usePassword,
    useDriverMasterData: masterData.driver,
    checkDriverMasterData: masterData.checkDriverMasterData,

    showMasterDataSubcontractorList: subcontractor.showMasterDataSubcontractorList,
    useSubcontractorMasterData: masterData.subcontractor,
    checkSubcontractorMasterData: masterData.checkSubcontractorMasterData,
    showMasterDataUserList: user.showMasterDataUserList,
    useUserMasterData: masterData.user,
    checkUserMasterData: masterData.checkUserMasterData,

    /** How vehicles may be registered: a `VehicleLogon`. */
    vehicleLogonMode: vehicle.logonMode,
    showMasterDataVehicleList: vehicle.showMasterDataVehicleList,
    showMasterDataTrailerList: trailer.showMasterDataTrailerList,
    useVehicleMasterData: masterData.vehicle,
    checkVehicleMasterData: masterData.checkVehicleMasterData,
    useGroupFilterForVehicle: masterData.useGroupFilterForVehicle,
  };
}

/**
 * Read-only for the compiler only; the object is not frozen.
 */
export type CopiedSettings = Readonly<ReturnType<typeof copySettings>>;

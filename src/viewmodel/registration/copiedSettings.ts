import type { MdSettings } from '../../masterData/mdSettings';

/** The settings of the registration, under the names that pages read. They stay as they were when the module opened. */
export function copySettings(settings: MdSettings) {
  const registration = settings.getSettings('core.registration');
  const masterData = settings.getSettings('core.masterData');
  const { driver, coDriver, vehicle, trailer, subcontractor, user } = registration;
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

    /** A `VehicleLogon`. */
    vehicleLogonMode: vehicle.logonMode,
    showMasterDataVehicleList: vehicle.showMasterDataVehicleList,
    showMasterDataTrailerList: trailer.showMasterDataTrailerList,
    useVehicleMasterData: masterData.vehicle,
    checkVehicleMasterData: masterData.checkVehicleMasterData,
    useGroupFilterForVehicle: masterData.useGroupFilterForVehicle,
  };
}

export type CopiedSettings = Readonly<ReturnType<typeof copySettings>>;

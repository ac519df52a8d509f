/*
 * Converts the registration that comes with a login into the app's own objects. Parts that the
 * back-end leaves out become objects with default values, so callers need not check for them.
 */
import { getObjectValue } from '../../../core/objectPath';
import { ComObject } from '../../data/comObject';
import type { Driver } from '../../data/driver';
import { RegistrationAddInfo } from '../../data/registrationAddInfo';
import type { Subcontractor } from '../../data/subcontractor';
import type { Vehicle } from '../../data/vehicle';
import { fill, readDriver, readSubcontractor, readVehicle } from '../registered';

export interface SmartLoginResult {
  device: { deviceNo: string; uniqueDeviceNo: string };
  comObj: ComObject;
  driver: Driver;
  coDriver: Driver;
  vehicle: Vehicle;
  subcontractor: Subcontractor;
  addInfo: RegistrationAddInfo;
}

/** Reads the registration from the answer to a login. */
export function mapSmartLoginResult(registration: Record<string, unknown>): SmartLoginResult {
  // Each entry maps a member of the target to its name in the answer. The names differ in places:
  // `driverNo` is read from `DriverId`.
  const comObj = fill(new ComObject(), registration.ComObj, {
    comId: 'ComId',
    branch: 'Branch',
    deviceId: 'DeviceId',
    driverNo: 'DriverId',
    subcontractor: 'Subcontractor',
    tourNo: 'Tour',
    vehicleNo: 'VehicleId',
    label: 'Label',
  });
  comObj.active = getObjectValue(registration, 'ComObj.Active') ?? false;
  // Derived from the filled `comId`, so it must come after `fill`. Without a `ComObj` in the
  // answer, `comId` stays empty and the result is false.
  comObj.valid = !!comObj.comId;
  const addInfo = new RegistrationAddInfo();
  // The paths start at the registration itself, not at one of its parts.
  fill(addInfo.driver, registration, { name: 'AddInfo.Driver.Name', phone: 'AddInfo.Driver.PhoneNo' });
  return {
    device: fill({ deviceNo: '', uniqueDeviceNo: '' }, registration.Device, {
      deviceNo: 'No',
      uniqueDeviceNo: 'UniqueNo',
    }),
    comObj,
    driver: readDriver(registration.Driver),
    coDriver: readDriver(registration.CoDriver),
    vehicle: readVehicle(registration.Vehicle),
    subcontractor: readSubcontractor(registration.Subcontractor),
    addInfo,
  };
}

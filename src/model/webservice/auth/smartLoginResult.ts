import { getObjectValue } from '../../../core/objectPath';
import { ComObject } from '../../data/comObject';
import { Driver } from '../../data/driver';
import { RegistrationAddInfo } from '../../data/registrationAddInfo';
import { Subcontractor } from '../../data/subcontractor';
import { Vehicle } from '../../data/vehicle';

export interface SmartLoginResult {
  device: { deviceNo: string; uniqueDeviceNo: string };
  comObj: ComObject;
  driver: Driver;
  coDriver: Driver;
  vehicle: Vehicle;
  subcontractor: Subcontractor;
  addInfo: RegistrationAddInfo;
}

/** Fills texts of a record from paths in what the back-end sent; a missing one becomes empty. */
function fill<T extends object>(record: T, source: unknown, paths: { [Name in keyof T]?: string }): T {
  for (const name of Object.keys(paths) as (keyof T)[])
    record[name] = (getObjectValue(source, paths[name]) ?? '') as T[keyof T];
  return record;
}

const driverPaths = {
  driverNo: 'No',
  driverCardNo: 'CardNo',
  driverName1: 'Address.Name1',
  driverName2: 'Address.Name2',
  driverName3: 'Address.Name3',
  driverType: 'Type',
};

/** What the driver is registered with, from the answer to the login. */
export function mapSmartLoginResult(registration: Record<string, unknown>): SmartLoginResult {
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
  comObj.valid = !!comObj.comId;
  const addInfo = new RegistrationAddInfo();
  fill(addInfo.driver, registration, { name: 'AddInfo.Driver.Name', phone: 'AddInfo.Driver.PhoneNo' });
  return {
    device: fill({ deviceNo: '', uniqueDeviceNo: '' }, registration.Device, {
      deviceNo: 'No',
      uniqueDeviceNo: 'UniqueNo',
    }),
    comObj,
    driver: fill(new Driver(), registration.Driver, driverPaths),
    coDriver: fill(new Driver(), registration.CoDriver, driverPaths),
    vehicle: fill(new Vehicle(), registration.Vehicle, {
      vehicleNo: 'No',
      vehicleRegNo: 'RegistrationNo',
      vehicleIdentNo: 'IdentificationNo',
      vehicleType: 'Type',
    }),
    subcontractor: fill(new Subcontractor(), registration.Subcontractor, {
      subcontractorNo: 'Id',
      name: 'Name',
      address: 'Address',
      phone: 'Phone',
      email: 'Email',
      web: 'Web',
      postcode: 'Postcode',
      city: 'City',
    }),
    addInfo,
  };
}

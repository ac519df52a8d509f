import { type DateTime, moment, parseDateTime } from '../../core/date';
import { isTruthy, keep } from '../../core/fields';
import { ignoreError } from '../../core/ignoreError';
import type { LogValues } from '../../device/logRecord';
import { ReportingLevel } from '../../device/reporting';
import { ComObject } from '../data/comObject';
import type { Driver, DriverLicenseCheck } from '../data/driver';
import { RegistrationType } from '../utils/appConstants';
import type { SmartLoginResult } from '../webservice/auth/smartLoginResult';
import { ActivateDataTransferTask } from '../webservice/task/wsqTaskActivateDataTransfer';
import type { Controls } from './changeRegistration';
import type { Registration } from './registration';
import { applyLicenseCheck } from './registrationAnswers';
import { addressees, type ChangeMap, itemNames } from './registrationItems';

type Text = string | null;

/** A signature as it is drawn. */
interface Signature {
  data: string;
}

/** Name of a stored text: when the user was registered. Missing while there is no user. */
const USER_TIME = 'userRegistrationTimestamp';

/** A missing number keeps the present driver; null or an empty text ends the registration. */
interface DriverEntry {
  driverNo?: Text;
  driverCardNo?: Text;
  signature?: Signature | null;
}

/**
 * Returns the details of a driver who is being registered. The number of the card is only used if the box has read the
 * card.
 */
function describeDriver(
  { driverNo, driverCardNo, signature }: DriverEntry,
  registrationType?: string | null,
): Partial<Driver> {
  const driver: Partial<Driver> = {};
  const isFromBox =
    registrationType === RegistrationType.DRAVIK || registrationType === RegistrationType.DRAVIK_GPS;
  if (isFromBox && driverCardNo != null) Object.assign(driver, { driverCardNo, registrationType });
  if (!registrationType && driverNo) driver.registrationType = RegistrationType.MANUALLY;
  if (signature) driver.signature = { signerName: '', signerType: 'EMPLOYEE', signatureData: signature.data };
  return driver;
}

/** Registers drivers, users and subcontractors. */
export const drivers = {
  registerDrivers(
    driver: DriverEntry,
    coDriver: DriverEntry,
    registrationType?: string | null,
    controls?: Controls,
  ): Promise<void> {
    const entry = {
      items: { driverNo: driver.driverNo, coDriverNo: coDriver.driverNo },
      driver: describeDriver(driver, registrationType),
      coDriver: describeDriver(coDriver, registrationType),
    };
    return this.change(entry, controls);
  },

  /** Does the same as `registerDrivers`, for other apps of the family, which pass the values in this order. */
  setDriverId(
    driverNo?: Text,
    driverCardNo?: Text,
    blocking?: boolean,
    coDriverNo?: Text,
    coDriverCardNo?: Text,
    discardOnFailure?: boolean,
    registrationType?: string | null,
    signature?: Signature | null,
    coSignature?: Signature | null,
  ): Promise<void> {
    const driver = { driverNo, driverCardNo, signature };
    const coDriver = { driverNo: coDriverNo, driverCardNo: coDriverCardNo, signature: coSignature };
    return this.registerDrivers(driver, coDriver, registrationType, { blocking, discardOnFailure });
  },

  setSubcontractor(subcontractor: Text, blocking?: boolean): Promise<void> {
    return this.change({ items: { subcontractor } }, { blocking });
  },

  async setUser(user: Text, blocking?: boolean): Promise<void> {
    if (user) await this.noteUserTime();
    const changing = this.change({ items: { user } }, { blocking });
    // The time is deleted last. If the app is killed before, the back-end can still log the user off, because
    // `checkUnregister` needs this time.
    if (!user) this.repository.deletePersistantData(USER_TIME).catch(ignoreError);
    await changing;
  },

  noteUserTime(): Promise<void> {
    return this.repository.savePersistantData(USER_TIME, moment().toISOString());
  },

  unregisterUser(): Promise<void> {
    return this.setUser('');
  },

  /** Logs a user off at the request of the back-end, unless they have logged in again since. */
  async checkUnregister(userName: string, requestTime?: DateTime | string): Promise<void> {
    const registeredTime = await this.repository.loadPersistantData(USER_TIME);
    if (!registeredTime) return;
    const report = (text: string, values?: LogValues) =>
      this.reporting.report(
        ReportingLevel.NORMAL,
        'registration',
        'model/registration',
        'checkUnregister',
        text,
        values,
      );
    const user = this.getUserName();
    if (!user) report('no user registered');
    else if (user !== userName)
      report('user differs', [
        ['registered user', user],
        ['unreg request user', userName],
      ]);
    else if (requestTime && parseDateTime(registeredTime).isBefore(requestTime))
      this.unregisterUser().catch(ignoreError);
    else
      report('timestamp outdated', [
        ['registered time', registeredTime],
        ['unreg request time', requestTime],
      ]);
  },

  /** Stores the language in which the back-end writes to the driver, and sends it to the back-end. */
  async saveDriverPreferredLanguage(language?: string | null): Promise<void> {
    const { driver } = this.record;
    if (!language || language === driver.preferredLanguage) return;
    driver.preferredLanguage = language;
    await this.repository.updateMdDriverData(driver);
    this._signalRegistrationChange({});
    await this.webService.setDriverLanguage(driver.driverNo, language);
  },

  async saveDriverLicenseCheckData(answered?: Partial<DriverLicenseCheck> | null): Promise<void> {
    const { driver } = this.record;
    if (!applyLicenseCheck(driver, answered)) return;
    await this.repository.updateMdDriverData(driver);
    this._signalDriverLicenseCheckChange();
  },

  /** Sets whether the device receives data for its addressee. */
  async activateComObj(isActive: boolean): Promise<void> {
    const { comObj, deviceId } = this.record;
    comObj.active = isActive;
    const task = ActivateDataTransferTask.create(this.device.getUniqueDeviceId(), deviceId, comObj);
    // Both writes begin together, so that a killed app hardly ever stores only one of them.
    await Promise.all([this.repository.updateSavedRegistration(this.record), this.queue.enqueue(task)]);
    this._signalRegistrationChange({ comObj: isActive ? 'registered' : 'unregistered' });
  },

  /** Applies the registration that came with a login. It is not sent, because the back-end knows it already. */
  async setSmartRegistration(result: SmartLoginResult): Promise<void> {
    const { record } = this;
    const { device, addInfo, subcontractor, vehicle, driver, coDriver } = result;
    const { tourNo = '', branch = '', label = '' } = result.comObj;
    // Empty parts are left out: with them, the addressee would count as invalid after the next start.
    const comObj = new ComObject(keep(isTruthy, result.comObj));
    Object.assign(record, { deviceId: device.deviceNo, tourNo, branch, label, comObj });
    Object.assign(record, { subcontractor, vehicle, driver, coDriver, registrationAddInfo: addInfo });
    // The login has given the device a new unique number. No request may combine it with the former device number.
    this.webService.setDeviceId(record.deviceId);
    this.resetDistanceFor(vehicle);
    await this.saveAsNew();
    await this.repository.forgetFormerRegistration();
    const changes: ChangeMap = { vehicleSymbolicName: 'changed' };
    for (const name of [...itemNames, ...addressees]) changes[name] = 'changed';
    this._signalRegistrationChange(changes);
  },
} satisfies ThisType<Registration>;

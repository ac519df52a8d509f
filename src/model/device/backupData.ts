/*
 * Sets up a device again from the content of a backup. The forms that a backup can have are first
 * brought into one: readRegistration gives a flat registration, and readDevices gives the
 * Bluetooth devices by type. restoreBackupData then stores the registration and, only after that
 * has succeeded, the devices. A backup without a device number changes nothing.
 */
import { Container, Inject, Service } from '../../core/dependencyInjection';
import { logModel } from '../modelLog';
import { Registration } from '../registration/registration';
import { BluetoothDevices } from './bluetoothDevices';

/** The registration as older versions wrote it. */
interface FlatRegistration {
  deviceId?: string;
  tourNo?: string;
  vehicleNo?: string;
  vehicleRegNo?: string;
  driverNo?: string;
  driverName?: string;
  driverPhone?: string;
  coDriverNo?: string;
  branch?: string;
  subcontractor?: string;
  userName?: string;
  hubId?: string;
  label?: string;
}

/**
 * Either part may be missing or empty; restoreBackupData passes on only complete pairs.
 */
interface StoredDevice {
  deviceAddress?: string;
  deviceName?: string;
}

/** The content of "backup.json", including its older forms. */
export interface Backup {
  oldReg?: FlatRegistration;
  registration?: {
    deviceId?: string;
    tourNo?: string;
    vehicle?: { vehicleNo?: string; vehicleRegNo?: string };
    driver?: { driverNo?: string };
    coDriver?: { driverNo?: string };
    registrationAddInfo?: { driver?: { name?: string; phone?: string } };
    branch?: string;
    subcontractor?: string | { subcontractorNo?: string };
    user?: { userName?: string };
    hubId?: string;
    label?: string;
  };
  dravik?: { btDeviceAddress?: string; btDeviceName?: string };
  /**
   * The key is the type of the device, and is passed on as such when the device is stored.
   */
  bluetooth?: Record<string, StoredDevice>;
}

/** Some older versions stored this text instead of the subcontractor. */
const BROKEN_TEXT = '[object Object]';

/**
 * An oldReg is returned as it is, even if it is empty and a registration exists too. The result is
 * undefined if the backup has neither.
 */
function readRegistration({ oldReg, registration }: Backup): FlatRegistration | undefined {
  if (oldReg || !registration) return oldReg;
  // The nested parts are taken out by name, so that only the fields that are equal in both forms
  // remain in same: deviceId, tourNo, branch, hubId and label.
  const { vehicle, driver, coDriver, registrationAddInfo, subcontractor, user, ...same } = registration;
  // Both 'S1' and { subcontractorNo: 'S1' } give 'S1', and a missing subcontractor gives ''.
  const subcontractorNo =
    typeof subcontractor === 'string' ? subcontractor : (subcontractor?.subcontractorNo ?? '');
  return {
    ...same,
    vehicleNo: vehicle?.vehicleNo,
    vehicleRegNo: vehicle?.vehicleRegNo,
    driverNo: driver?.driverNo,
    driverName: registrationAddInfo?.driver?.name,
    driverPhone: registrationAddInfo?.driver?.phone,
    coDriverNo: coDriver?.driverNo,
    subcontractor: subcontractorNo === BROKEN_TEXT ? '' : subcontractorNo,
    userName: user?.userName,
  };
}

/**
 * The single device wins if it has a name. Otherwise the map is used, or an empty one if the
 * backup has none.
 */
function readDevices({ dravik, bluetooth = {} }: Backup): Record<string, StoredDevice> {
  return dravik?.btDeviceName
    ? { DRAVIK: { deviceAddress: dravik.btDeviceAddress, deviceName: dravik.btDeviceName } }
    : bluetooth;
}

@Service()
export class BackupData {
  @Inject(() => Registration) private readonly registration!: Registration;
  @Inject(() => BluetoothDevices) private readonly bluetoothDevices!: BluetoothDevices;

  constructor() {
    Container.fillInjectionsOf(this);
  }

  /** Restores the registration from the backup. Returns false if the backup contains no device number. */
  async restoreBackupData(backup: Backup): Promise<boolean> {
    logModel('restoreBackupData', 'restoring backup', 'backup', ['data', JSON.stringify(backup)]);
    const old = readRegistration(backup);
    if (!old?.deviceId) return false;
    const { deviceId, tourNo = '', vehicleNo = '', vehicleRegNo = '', driverNo = '', coDriverNo = '' } = old;
    const { driverName = '', driverPhone = '', branch = '', subcontractor = '', userName = '' } = old;
    // All values are texts passed by position, so the compiler does not notice two swapped ones. A
    // failure here ends the restore before a device is stored.
    await this.registration.setRegistration(
      deviceId,
      tourNo,
      vehicleNo,
      vehicleRegNo,
      driverNo,
      driverName,
      driverPhone,
      coDriverNo,
      branch,
      subcontractor,
      userName,
      old.hubId ?? '',
      old.label ?? '',
    );
    // The devices are stored side by side. If one fails, the whole call fails, although others may
    // already be stored.
    await Promise.all(
      Object.entries(readDevices(backup)).map(async ([type, { deviceAddress, deviceName }]) => {
        // Skips types without a device, so that empty texts are never stored as one.
        if (deviceAddress && deviceName)
          await this.bluetoothDevices.setBluetoothDeviceData(deviceAddress, deviceName, type);
      }),
    );
    return true;
  }
}

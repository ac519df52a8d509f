import { AppInfo } from '../core/appInfo';
import { moment } from '../core/date';
import { Container } from '../core/dependencyInjection';
import { ignoreError } from '../core/ignoreError';
import { Model } from '../model/model';
import { Registration } from '../model/registration/registration';
import { BackupManager } from './backup';

const DEVICE_TYPES = ['DRAVIK', 'HEADSET', 'CARBOX'];

/** The last write. Each one waits for the one before it, so that an older state never replaces a newer one. */
let lastWrite: Promise<void> = Promise.resolve();

/**
 * Writes the registration and the Bluetooth devices to the backup file, so that the device can be set up again after
 * its data were lost.
 */
export function writeBackupFile(): Promise<void> {
  // Leaves out signatures, because other apps can read the file.
  const withoutSignatures = (name: string, value: unknown) => (name === 'signatureData' ? undefined : value);
  const { trailers: _, ...registration } = JSON.parse(
    JSON.stringify(Container.get(Registration).getRegistration(), withoutSignatures),
  );
  const write = async () => {
    const model = Container.get(Model);
    const devices = await Promise.all(DEVICE_TYPES.map((type) => model.getBluetoothDeviceData(type, false)));
    await Container.get(BackupManager).writeFile({
      appVersion: Container.get(AppInfo).version,
      timestamp: moment().toISOString(),
      registration,
      bluetooth: Object.assign({}, ...DEVICE_TYPES.map((type, index) => ({ [type]: devices[index] }))),
    });
  };
  const result = lastWrite.then(write);
  lastWrite = result.catch(ignoreError);
  return result;
}

import { AppInfo } from '../core/appInfo';
import { moment } from '../core/date';
import { Container } from '../core/dependencyInjection';
import { ignoreError } from '../core/ignoreError';
import { Model } from '../model/model';
import { Registration } from '../model/registration/registration';
import { BackupManager } from './backup';

const DEVICE_TYPES = ['DRAVIK', 'HEADSET', 'CARBOX'];

/** Each write waits for the one before it, so that an older state never takes the place of a newer one. */
let lastWrite: Promise<void> = Promise.resolve();

/** Keeps what sets the device up again after its data was lost. */
export function writeBackupFile(): Promise<void> {
  // The file lies where other apps can read it.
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

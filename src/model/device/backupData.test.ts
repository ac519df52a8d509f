// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { BackupManager } from '../../application/backup';
import { writeBackupFile } from '../../application/backupWriter';
import { provideServices } from '../../application/providedServices';
import { Container } from '../../core/dependencyInjection';
import { Model } from '../model';
import { Registration } from '../registration/registration';
import { modelWith } from '../testing/modelWith';
import type { Backup } from './backupData';

provideServices();

/**
 * Restores a backup in a model that only records what would be stored. The arguments of
 * setRegistration come back as one flat list, which stays empty if it was not called.
 */
async function restore(backup: Backup) {
  const setRegistration = vi.fn(async () => undefined);
  const devices: string[][] = [];
  const model = modelWith({
    registration: { setRegistration },
    setBluetoothDeviceData: async (...device: string[]) => devices.push(device),
  });
  const isRestored = await model.restoreBackupData(backup);
  return { isRestored, registered: setRegistration.mock.calls.flat(), devices };
}

/**
 * The values stand in the order of the parameters of setRegistration. They all differ, so that two
 * swapped fields make a test fail.
 */
const registered = ['4711', 'T1', 'V1', 'AB 1', 'D1', 'Erika', '0170', 'D2', 'B1', 'S1', 'erika', 'H1', 'L1'];

// Goes the whole way round: it fills the live registration, lets writeBackupFile build the content
// and restores from that. A field renamed only in the writer or only in the reader is noticed
// here.
test('a device can be set up again with its backup file', async () => {
  const record = Container.get(Registration).getRegistration();
  const [deviceId, tourNo, vehicleNo, vehicleRegNo, driverNo, name, phone, coDriverNo, ...rest] = registered;
  const [branch, subcontractorNo, userName, hubId, label] = rest;
  Object.assign(record, { deviceId, tourNo, branch, hubId, label });
  Object.assign(record.vehicle, { vehicleNo, vehicleRegNo });
  record.driver.driverNo = driverNo!;
  record.coDriver.driverNo = coDriverNo!;
  Object.assign(record.registrationAddInfo, { driver: { name, phone } });
  Object.assign(record.subcontractor, { subcontractorNo });
  record.user.userName = userName!;
  // Only DRAVIK has a device. Any other type that is asked for gets empty texts, and the single
  // expected device shows that such entries are skipped.
  Object.assign(Container.get(Model), {
    getBluetoothDeviceData: async (type: string) =>
      type === 'DRAVIK'
        ? { deviceAddress: '00:11', deviceName: 'box' }
        : { deviceAddress: '', deviceName: '' },
  });
  // Catches the content instead of writing a file; the test takes it from the first argument of
  // the first call.
  const writeFile = vi.spyOn(Container.get(BackupManager), 'writeFile').mockResolvedValue();

  await writeBackupFile();
  // The round trip through JSON gives the backup the form that it has when read from a file:
  // undefined fields disappear and only plain data remain.
  const backup = JSON.parse(JSON.stringify(writeFile.mock.calls[0]![0]));
  expect(await restore(backup)).toEqual({
    isRestored: true,
    registered,
    devices: [['00:11', 'box', 'DRAVIK']],
  });
});

test('backups of older versions can be read', async () => {
  const [deviceId, tourNo, vehicleNo, vehicleRegNo, driverNo, driverName, driverPhone, coDriverNo, ...rest] =
    registered;
  const [branch, subcontractor, userName, hubId, label] = rest;
  const oldReg = {
    ...{ deviceId, tourNo, vehicleNo, vehicleRegNo, driverNo, driverName, driverPhone, coDriverNo },
    ...{ branch, subcontractor, userName, hubId, label },
  };
  const dravik = { btDeviceAddress: '00:11', btDeviceName: 'box' };
  expect(await restore({ oldReg, dravik })).toEqual({
    isRestored: true,
    registered,
    devices: [['00:11', 'box', 'DRAVIK']],
  });
  // Only the device number is usable here. The text in place of the subcontractor counts as empty,
  // and the twelve missing values must arrive as '' and not as undefined.
  const registration = { deviceId: '4711', subcontractor: '[object Object]' };
  expect((await restore({ registration })).registered).toEqual(['4711', ...Array(12).fill('')]);
});

// A missing registration, one without a device number and an empty old one all have to end before
// anything is stored.
test.each<Backup>([{}, { registration: { tourNo: 'T1' } }, { oldReg: {}, bluetooth: {} }])(
  'a backup without a device restores nothing: %j',
  async (backup) => {
    expect(await restore(backup)).toEqual({ isRestored: false, registered: [], devices: [] });
  },
);

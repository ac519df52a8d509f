// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { Container } from '../core/dependencyInjection';
import { PlatformError } from '../core/errors';
import { Model } from '../model/model';
import { Registration } from '../model/registration/registration';
import { BackupManager } from './backup';
import { writeBackupFile } from './backupWriter';
import { provideServices } from './providedServices';

provideServices();

test('an older backup never replaces a newer one, and a failed write does not stop later ones', async () => {
  const record = Container.get(Registration).getRegistration();
  Object.assign(Container.get(Model), { getBluetoothDeviceData: async () => ({}) });
  record.driver.signature.signatureData = 'data:image/png;base64,drawn';
  const written: string[] = [];
  const write = vi.spyOn(Container.get(BackupManager), 'writeFile').mockImplementation(async (data) => {
    const { tourNo } = (data as { registration: typeof record }).registration;
    if (tourNo === 'second') throw new PlatformError('no space');
    // The first write takes longest.
    await new Promise((resolve) => setTimeout(resolve, tourNo === 'first' ? 30 : 0));
    written.push(tourNo);
  });
  // The calls start without waiting for each other. writeBackupFile copies the registration at
  // once, so each call keeps its own tourNo although the loop goes on changing the shared record.
  const results = ['first', 'second', 'third'].map((tourNo) => {
    record.tourNo = tourNo;
    return writeBackupFile().then(
      () => 'written',
      (error) => error.message,
    );
  });
  // The error reaches only the caller whose write failed.
  expect(await Promise.all(results)).toEqual(['written', 'no space', 'written']);
  // Without the queue, the third write with its delay of 0 ms would finish before the first with
  // 30 ms.
  expect(written).toEqual(['first', 'third']);
  expect(write).toHaveBeenCalledTimes(3);
  // Looks through the data of all three calls, including the failed one.
  expect(JSON.stringify(write.mock.calls)).not.toContain('drawn');
});

/*
 * Takes a backup through its life with a file plugin made for tests: nothing stored, written,
 * private file lost, damaged, deleted. The steps depend on the files that earlier steps left
 * behind, so their order matters.
 */
import { expect, test, vi } from 'vitest';
import { createTestFilePlugin } from '../../platform/testing/file';
import { createTestPlatform } from '../../platform/testing/plugins';
import { Container } from '../core/dependencyInjection';
import { File } from '../device/file';
import { Mdm } from '../device/mdm';
import { BackupManager } from './backup';

test('after a reinstallation, the backup is read from the public copy if the agent is installed', async () => {
  const { platform } = createTestPlatform({ File: createTestFilePlugin() });
  const file = Container.get(File);
  await file.initialize(platform.file);
  // In this test, the public folder is inside the folder of the app.
  vi.spyOn(file, 'getPublicUri').mockImplementation((path) => file.getDataUri(`public/${path}`));
  const isInstalled = vi.spyOn(Container.get(Mdm), 'isInstalled').mockReturnValue(true);

  const backup = new BackupManager();
  expect(await backup.loadFile()).toBeNull();
  await backup.writeFile({ registration: { deviceId: '12' } });
  const publicCopy = file.getDataUri('public/Download/backup.json')!;
  // writeFile does not wait for the public copy, so the test polls for it.
  await expect.poll(() => file.fileExists(publicCopy)).toBe(true);

  await file.deleteFile(file.getDataUri('backup.json')!);
  isInstalled.mockReturnValue(false);
  expect(await new BackupManager().loadFile()).toBeNull();
  isInstalled.mockReturnValue(true);
  expect(await new BackupManager().loadFile()).toEqual({ registration: { deviceId: '12' } });

  // Cut-off JSON counts as no backup. The private file exists, so the intact public copy is not
  // used in its place.
  await file.writeFile(file.getDataUri('backup.json')!, '{"registration"');
  expect(await backup.loadFile()).toBeNull();
  await backup.deleteFile();
  expect(await file.fileExists(publicCopy)).toBe(false);
});

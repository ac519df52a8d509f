/*
 * Watches a real temporary folder and checks that replaced files, new folders and files inside
 * them cause calls.
 */
import { mkdir, mkdtemp, rename, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { watchFolders } from './watchFolders.mjs';

test('every change is reported, even of replaced files and in folders that were added later', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'watched-'));
  const [file, inner] = [join(folder, 'file'), join(folder, 'inner')];
  await writeFile(file, '');
  let count = 0;
  const end = watchFolders([folder], () => {
    count += 1;
  });
  // Watching ends before the folder is deleted, so that the deletion sets off no further calls or
  // renewals.
  onTestFinished(async () => {
    end();
    await rm(folder, { recursive: true });
  });
  /**
   * Makes a change and expects a call. Before that, waits for the last calls of the previous change, which can cause
   * several.
   */
  const expectChange = async (change: () => Promise<unknown>) => {
    // No count equals -1, so the first poll cannot succeed, and at least one interval without a
    // call has to pass.
    let last = -1;
    await expect
      .poll(
        () => {
          const isQuiet = count === last;
          last = count;
          return isQuiet;
        },
        { interval: 100 },
      )
      .toBe(true);
    await change();
    await expect.poll(() => count).toBeGreaterThan(last);
  };

  // Repeats the round, because the watchers must survive a replaced file and a folder that is
  // deleted and created again.
  for (let time = 0; time < 3; time += 1) {
    await expectChange(async () => {
      // The new file is written beside the watched folder, so that only the renaming touches it.
      await writeFile(`${folder}.new`, String(time));
      await rename(`${folder}.new`, file);
    });
    await expectChange(() => mkdir(inner));
    await expectChange(() => writeFile(join(inner, 'file'), ''));
    await expectChange(() => writeFile(join(inner, 'file'), 'changed'));
    await expectChange(() => rm(inner, { recursive: true }));
  }
});

import type { Page } from 'playwright-core';
import { expect, loadModuleInto, test } from './browserTest';
import { Driver } from './driver';

/** The browser keeps the database under another name; its own one stands in the first sector. */
const SECTOR = 4096;

/** Writes rubbish over the beginning of the database, as a failing memory card would. */
const damage = (page: Page) =>
  page.evaluate(async (sector) => {
    const root = await navigator.storage.getDirectory();
    const folder = await (await root.getDirectoryHandle('.databases')).getDirectoryHandle('.opaque');
    const handles = folder as unknown as { values(): AsyncIterable<FileSystemFileHandle> };
    for await (const handle of handles.values()) {
      const [name] = (await (await handle.getFile()).slice(0, sector).text()).split('\0');
      if (name !== '/app') continue;
      const file = await handle.createWritable({ keepExistingData: true });
      await file.write({ type: 'write', position: sector, data: 'x'.repeat(100) });
      await file.close();
    }
  }, SECTOR);

test('a device with a damaged database tells the driver so, and works again with a new one', async ({
  openApp,
  page,
}) => {
  const driver = new Driver(page);
  await openApp();
  await driver.setsUp();
  await loadModuleInto(page, 'src/core/date.ts', true);
  await page.evaluate(async () => {
    const { sqlite } = window.mox.platform;
    await sqlite!.open({ name: 'app' });
    // What was written last moves from the log into the file.
    await sqlite!.close({ name: 'app' });
  });
  await loadModuleInto(page, 'src/core/date.ts');
  // For a moment the files still belong to the page before.
  await expect.poll(() => damage(page).then(() => 'done', String)).toBe('done');

  await openApp();
  await page.getByText('Checks that were not sent yet may be missing.').waitFor();
  await page.getByRole('button', { name: 'Try again' }).click();
  await driver.setsUp();

  const copies = await page.evaluate(async () => {
    const file = window.mox.platform.file!;
    const folder = await file.getUri('data');
    const names = (await file.readDirectory({ uri: folder })).map(({ name }) => name);
    const damaged = names.filter((name) => name.endsWith('-damaged-application.db'));
    return Promise.all(damaged.map((name) => file.readFile({ uri: `${folder}/${name}`, encoding: 'utf-8' })));
  });
  expect(copies, 'for support').toEqual([expect.stringContaining('erika@fleet.example')]);
});

import type { Page } from 'playwright-core';
import { expect, openEmptyPage, test } from './browserTest';

/** On the first screen. */
const FIRST_TEXT = "By using the app 'Morvell'";

/** The browser keeps databases under other names; their own ones stand in the first sector. */
const SECTOR = 4096;

/** Writes rubbish over the beginning of the databases, as a failing memory card would. */
const damage = (page: Page) =>
  page.evaluate(async (sector) => {
    const root = await navigator.storage.getDirectory();
    const folder = await (await root.getDirectoryHandle('.databases')).getDirectoryHandle('.opaque');
    const handles = folder as unknown as { values(): AsyncIterable<FileSystemFileHandle> };
    for await (const handle of handles.values()) {
      const [name] = (await (await handle.getFile()).slice(0, sector).text()).split('\0');
      if (name !== '/app' && name !== '/reporting') continue;
      const file = await handle.createWritable({ keepExistingData: true });
      await file.write({ type: 'write', position: sector, data: 'x'.repeat(100) });
      await file.close();
    }
  }, SECTOR);

test('a device with a damaged database tells the driver so, and works again with a new one', async ({
  openApp,
  page,
}) => {
  await openApp();
  await page.getByText(FIRST_TEXT).waitFor();
  await openEmptyPage(page, true);
  await page.evaluate(async () => {
    const { sqlite } = window.mox.platform;
    for (const name of ['app', 'reporting']) {
      await sqlite!.open({ name });
      // What was written last moves from its journal into the file.
      await sqlite!.close({ name });
    }
  });
  await openEmptyPage(page);
  // For a moment the files still belong to the page before.
  await expect.poll(() => damage(page).then(() => 'done', String)).toBe('done');

  await openApp();
  await page.getByText('Checks that were not sent yet may be missing.').waitFor();
  await page.getByRole('button', { name: 'Try again' }).click();
  await page.getByText(FIRST_TEXT).waitFor();

  const copies = await page.evaluate(async () => {
    const file = window.mox.platform.file!;
    const folder = await file.getUri('data');
    const names = (await file.readDirectory({ uri: folder })).map(({ name }) => name);
    const damaged = names.filter((name) => name.endsWith('-damaged-application.db'));
    return Promise.all(damaged.map((name) => file.readFile({ uri: `${folder}/${name}`, encoding: 'utf-8' })));
  });
  expect(copies, 'for support').toEqual([expect.stringContaining('CREATE TABLE webservice_queue')]);

  const countRecords = () =>
    page.evaluate(async () => {
      const query = { minTimestamp: 0, maxTimestamp: 0, offset: 0, count: 0, ascending: true };
      return (await window.mox.platform.reporting!.getReportEntries(query)).length;
    });
  await expect.poll(countRecords).toBeGreaterThan(0);
});

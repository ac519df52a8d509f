/** In these tests, the browser behaves like other browsers. */
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium } from 'playwright-core';
import { addTestPlugin } from '../../platform/testing/page';
import { runSql } from './appDatabase';
import { expect, test } from './browserTest';
import { getLaunchOptions } from './launchOptions';

/** A text on the first screen. */
const FIRST_TEXT = "By using the app 'Morvell'";

test('files can be written and an unusable database replaced, even if only workers can write files', async ({
  openApp,
  page,
}) => {
  await page.addInitScript(() => {
    // Removed from the prototype before the app loads, so no file handle in the page offers it.
    delete (FileSystemFileHandle.prototype as { createWritable?: unknown }).createWritable;
  });
  await openApp();
  await page.getByText(FIRST_TEXT).waitFor();
  const found = await page.evaluate(async () => {
    const file = window.mox.platform.file!;
    const uri = 'file:///data/a/b.txt';
    // The shorter text comes second to show that the file is cut: its 7 bytes over the 11 of the
    // first would otherwise leave 'Größetext'. The umlaut also checks the encoding.
    for (const data of ['a long text', 'Größe']) await file.writeFile({ uri, encoding: 'utf-8', data });
    const names = (await file.readDirectory({ uri: 'file:///data/a' })).map(({ name }) => name);
    return [names, await file.readFile({ uri, encoding: 'utf-8' })];
  });
  // A single name also shows that writing leaves no other file in the folder.
  expect(found).toEqual([['b.txt'], 'Größe']);

  // Makes the database unusable for the app, which only notices when it opens it again after the
  // reload.
  await runSql(page, 'UPDATE database_info SET version = 9999');
  await page.reload();
  await page.getByText('Checks that were not sent yet may be missing.').waitFor();
  await page.getByRole('button', { name: 'Try again' }).click();
  await page.getByText(FIRST_TEXT).waitFor();
});

/**
 * A browser that blocks cookies blocks all kinds of storage. A private window of Firefox or Safari blocks fewer, but
 * among them the files, which the app needs.
 */
test('a window that cannot store anything says so, and not that the app is open in another one', async ({
  backend,
  onTestFinished,
}) => {
  const profile = await mkdtemp(join(tmpdir(), 'without-cookies-'));
  await mkdir(join(profile, 'Default'));
  const preferences = { profile: { default_content_setting_values: { cookies: 2 } } };
  // Has to be written before the launch, because the browser reads its preferences when it starts.
  await writeFile(join(profile, 'Default/Preferences'), JSON.stringify(preferences));
  const context = await chromium.launchPersistentContext(profile, {
    ...getLaunchOptions(),
    locale: 'nb-NO',
  });
  onTestFinished(async () => {
    // The browser has to be closed first, as it still uses the folder of its profile.
    await context.close();
    await rm(profile, { recursive: true, force: true });
  });
  const page = await context.newPage();
  await page.goto(backend.url);
  await page.getByText('Dette vinduet kan ikke lagre noe.').waitFor();
});

test.for([
  ['a browser', 'This browser is too old for the app.'],
  ['a phone, which has plugins of its own,', FIRST_TEXT],
])('%s with an older engine shows "%s"', async ([device, message], { openApp, page }) => {
  await page.addInitScript(() => {
    delete (window as { CompressionStream?: unknown }).CompressionStream;
  });
  // The plugin has to be there before the app is opened, because the app then decides whether it
  // may start with this engine.
  if (device !== 'a browser') await addTestPlugin(page, 'Printer');
  await openApp();
  await page.getByText(message!).waitFor();
  // The platform exists only if the app really started: not after the message in the browser, but
  // on the phone.
  expect(await page.evaluate(() => 'platform' in window.mox)).toBe(message === FIRST_TEXT);
});

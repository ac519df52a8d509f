/** Compares the start of the app on a new device, with a long tour, and after a year. */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type BrowserContext, chromium } from 'playwright-core';
import { Driver } from '../browser/driver';
import { getLaunchOptions } from '../browser/launchOptions';
import { loadModuleInto } from '../browser/loadModule';
import { startMenu } from './openPage';
import { watchScreens } from './screens';
import { measureScripts } from './scriptTime';
import { Times, toLine } from './times';

/**
 * Ten rounds over three devices give each device ten values in its row, and 30 measured starts of
 * the menu in all.
 */
const STARTS = 10;
const MESSAGES = 2000;
const READS = 5;

/**
 * The two names are functions exported by grownDatabase. startDevice uses them as keys to call the
 * right one in the page, so a new kind of device needs both an export there and a name here.
 */
type Fill = 'addTour' | 'addYear';

/** The compared devices. Each has its own browser. */
const kinds: [name: string, fill?: Fill][] = [
  ['A later start of a new device'],
  ['… with a tour of 30 stops and 480 packages', 'addTour'],
  ['… after a year', 'addYear'],
];

async function openDatabase(context: BrowserContext) {
  const page = await context.newPage();
  const path = 'test/speed/grownDatabase.ts';
  return { page, module: await loadModuleInto<typeof import('./grownDatabase')>(page, path, true) };
}

/**
 * Returns the device with its browser still open and its profile still on the disk. The caller
 * owns both: measureGrownDevices closes the context and removes the folder after the last
 * measurement.
 */
async function startDevice(baseURL: string, name: string, fill?: Fill) {
  const profile = await mkdtemp(join(tmpdir(), 'app-bench-profile-'));
  const context = await chromium.launchPersistentContext(profile, {
    ...getLaunchOptions(),
    baseURL,
    locale: 'en-GB',
    permissions: ['geolocation'],
  });
  // An init script only reaches documents that are loaded later, so it is added before the first
  // page. Without it window.seenScreens would not exist, and startMenu could not read the screens.
  await context.addInitScript(watchScreens);
  const page = await context.newPage();
  await page.goto('/');
  await new Driver(page).setsUp();
  await page.close();
  if (fill) {
    const database = await openDatabase(context);
    // Runs inside the page: fill arrives there as a plain string and selects the function to call,
    // for example addYear.
    await database.module.evaluate((module, name) => module[name](), fill);
    await database.page.close();
  }
  // The first start after a change is not measured, because there are no stored answers for it.
  await startMenu(context, 3000);
  return { name, context, profile };
}

/** @param url of the app */
export async function* measureGrownDevices(url: string): AsyncGenerator<string> {
  const devices = [];
  for (const [name, fill] of kinds) devices.push(await startDevice(url, name, fill));

  const starts = new Times();
  // The devices take turns within a round, so a slow phase of the machine affects all of them and
  // not just one row.
  for (let start = 0; start < STARTS; start++)
    for (const { name, context } of devices) {
      const { painted } = await startMenu(context);
      const page = await context.newPage();
      // The scripts are measured in another start on an empty page, because measureScripts opens
      // the app itself. The row gets two values, in the order of the header: painted, then
      // scripts.
      starts.add(name, painted, await measureScripts(page));
      await page.close();
    }
  const reading = new Times();
  // Index 0 is the device without a fill, the first entry of kinds. The page opened here stays
  // open until its context is closed below.
  const { module } = await openDatabase(devices[0]!.context);
  for (let read = 0; read < READS; read++) {
    const time = await module.evaluate(({ timeMessages }, count) => timeMessages(count), MESSAGES);
    reading.add(`${MESSAGES.toLocaleString('en')} messages are read`, time);
  }
  for (const { context, profile } of devices) {
    await context.close();
    await rm(profile, { recursive: true, force: true });
  }
  // Yields only after the browsers are closed and their profiles removed, so a caller that stops
  // reading early leaves nothing behind.
  yield toLine('', 'painted', 'its scripts');
  yield* starts.toLines();
  yield* reading.toLines();
}

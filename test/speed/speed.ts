/**
 * Measures how long a driver waits for the app. To measure something else, add a file with a function that yields lines
 * of text (`Times` and `toLine` create them), and call it with `yield*` at the end of this file.
 */
import { copyFile, mkdtemp, rm, stat } from 'node:fs/promises';
import { availableParallelism, cpus, loadavg, tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { type BrowserContext, chromium } from 'playwright-core';
import { startBackend } from '../../backend/backend';
import { Driver } from '../browser/driver';
import { getLaunchOptions } from '../browser/launchOptions';
import { loadModuleInto } from '../browser/loadModule';
import { measureDepot } from './depot';
import { measureGrownDevices } from './grownDevices';
import { measureLongLists } from './longLists';
import { measureNewTours } from './newTours';
import { open, START, startMenu, takeScreens } from './openPage';
import { measureReports } from './reports';
import { type SeenScreen, watchScreens } from './screens';
import { measureScripts } from './scriptTime';
import { atQuarterSpeed } from './slowBrowser';
import { measureStoredTours } from './storedTours';
import { Times, toLine } from './times';
import { measureTours } from './tours';

/** The number of devices. Each has a first start and some later ones, and makes some checks. */
const DEVICES = 3;
/**
 * With three devices this makes 15 later starts for each of their rows, and with the next constant
 * nine checks at each speed.
 */
const LATER_STARTS = 5;
const CHECKS = 3;
const PHOTOS = 20;
/** Milliseconds for which the app stays open after the last entry. */
const USE = 1500;

/**
 * Both times count from the opening of the page, so a touch at 2000 and a paint at 2150 give 150.
 * Without a touch, touched is 0 and the result is the time since the page was opened.
 */
const getDelay = ({ touched, painted }: SeenScreen): number => painted - touched;

/**
 * Gives a base to compare the app with: a page without the app, opened in the same way and with
 * the same waiting time as startMenu.
 */
async function openEmptyPage(context: BrowserContext, time?: number): Promise<number> {
  const page = await open(context, '/emptyPage.html', time);
  // Waits until the page has set openedAt to a value other than 0. The time is taken by the page
  // itself, so the waiting in open does not add to it.
  const opened = await page.waitForFunction(() => (window as { openedAt?: number }).openedAt);
  const openedAt = (await opened.jsonValue()) as number;
  await page.close();
  return openedAt;
}

/** Makes a check without defects, in which the driver looks at one area. */
async function makeCheck(driver: Driver): Promise<void> {
  await driver.startsCheck();
  await driver.opens('Wheels, tyres, suspension');
  await driver.leavesArea();
  await driver.touchCell(4);
  await driver.signsOff();
  // Ends where it began, on the main page, so that the next check can follow in the same page.
  await driver.goesOn('mainpage', 'Main page');
}

/** Uses one device after another, and collects everything that was measured. */
class Measurement {
  /**
   * Each row gets its values from all devices. Most rows hold a painted and a usable time; those
   * of the empty page hold one value, as it has no screens to use.
   */
  readonly starts = new Times();
  /** The times from each tap of a check to the page that it opens, at full speed and at a quarter of it. */
  readonly taps = new Times();
  /**
   * Only filled by storePhotos, with one value from each device.
   */
  readonly storing = new Times();
  readonly scripts = new Times();
  /**
   * A set, because every device loads the files again: a file that three devices request is
   * counted once.
   */
  private readonly loadedFiles = new Set<string>();

  constructor(
    private readonly appFolder: string,
    private readonly url: string,
  ) {}

  /**
   * The order of the steps matters. startFirst sets the device up, and the later starts and the
   * check need that. The profile is new for each device, so no device profits from what another
   * one has stored.
   */
  async useDevice(): Promise<void> {
    const profile = await mkdtemp(join(tmpdir(), 'app-bench-profile-'));
    // The database is only on the disk if the browser has a profile there.
    const context = await chromium.launchPersistentContext(profile, {
      ...getLaunchOptions(),
      baseURL: this.url,
      locale: 'en-GB',
      timezoneId: 'Europe/Berlin',
      viewport: { width: 400, height: 720 },
      // The driver has already allowed this.
      permissions: ['geolocation'],
      geolocation: { latitude: 48.4, longitude: 10 },
    });
    // Added before the first page opens, so that even the first screen of the first start is
    // noted.
    await context.addInitScript(watchScreens);
    try {
      await this.startFirst(context);
      for (let start = 0; start < LATER_STARTS; start++) await this.startLater(context, profile);
      await this.check(context);
      await this.storePhotos(context);
    } finally {
      // The context is closed first, so the browser no longer uses the profile when it is removed.
      // Both happen even if a measurement throws.
      await context.close();
      await rm(profile, { recursive: true, force: true });
    }
  }

  /** Returns how many kilobytes are loaded before the main menu is shown. */
  async getLoadedSize(): Promise<number> {
    const files = [...this.loadedFiles].map((path) => join(this.appFolder, path));
    const sizes = await Promise.all(files.map(async (file) => (await stat(file)).size));
    // Uses kilobytes of 1000 bytes: files of 250,000 and 50,000 bytes give 300.
    return sizes.reduce((sum, size) => sum + size, 0) / 1000;
  }

  private async startFirst(context: BrowserContext): Promise<void> {
    const page = await context.newPage();
    // Listens before the page is opened, so the request for the page itself is included.
    page.on('request', (request) => {
      // The pathname has no query, so one file requested with different queries counts once. Calls
      // to the data services are left out because they are not files of the app, and the root is
      // stored as index.html because stat needs the name of a file.
      const { pathname } = new URL(request.url());
      if (!pathname.startsWith('/DataServices/'))
        this.loadedFiles.add(pathname === '/' ? 'index.html' : pathname);
    });
    await page.goto('/');
    await new Driver(page).setsUp();
    // Takes the noted screens in the order in which they appeared and skips the second. A change
    // to the number of screens during the setup has to be followed here, or the menu row would
    // show another screen.
    const [policy, , menu] = await takeScreens(page);
    this.starts.add('First start: the first screen', policy.painted, policy.usable);
    this.starts.add('First start: the main menu, two screens later', menu.painted, menu.usable);
    await page.waitForTimeout(USE);
    await page.close();
  }

  /**
   * Each round measures the menu and the empty page at full speed and again at a quarter, so the
   * four rows have equally many values from similar conditions.
   */
  private async startLater(context: BrowserContext, profile: string): Promise<void> {
    const menu = await startMenu(context);
    this.starts.add('Later start: the main menu', menu.painted, menu.usable);
    this.starts.add('The same database in an empty page', await openEmptyPage(context));
    // Waits four times as long, 4000 instead of 1000 milliseconds, before it accesses the page,
    // because the slowed browser needs about four times as long. The profile tells atQuarterSpeed
    // which processes to stop.
    const slowMenu = await atQuarterSpeed(profile, () => startMenu(context, 4 * START));
    this.starts.add('A quarter: the main menu', slowMenu.painted, slowMenu.usable);
    const slowTime = await atQuarterSpeed(profile, () => openEmptyPage(context, 4 * START));
    this.starts.add('A quarter: the empty page', slowTime);

    // A page that has not opened anything yet: measureScripts first prepares its measurement and
    // then opens the app itself.
    const measured = await context.newPage();
    this.scripts.add('Later start: the scripts until the main menu', await measureScripts(measured));
    await measured.close();
  }

  private async check(context: BrowserContext): Promise<void> {
    const page = await open(context, '/');
    const driver = new Driver(page);
    await driver.sees('mainpage', 'Main page');
    const session = await context.newCDPSession(page);
    // Makes one whole check at the given slowness and returns its screens, in the order of the
    // taps.
    const answerTaps = async (slowness: number): Promise<SeenScreen[]> => {
      // A rate of 1 is full speed, and 4 is a quarter. The rate stays until the next call, so each
      // check sets its own.
      await session.send('Emulation.setCPUThrottlingRate', { rate: slowness });
      // Throws away the screens noted so far, such as the main page. The first screen returned
      // after the check is then the answer to its first tap.
      await takeScreens(page);
      await makeCheck(driver);
      return takeScreens(page);
    };
    for (let check = 0; check < CHECKS; check++) {
      const fast = await answerTaps(1);
      const slow = await answerTaps(4);
      // Pairs the two checks by position, so both must show the same screens in the same order.
      // The number keeps rows apart whose screens have the same caption: index 0 with the caption
      // Wheels becomes "1. Wheels".
      for (const [index, { caption }] of fast.entries())
        this.taps.add(`${index + 1}. ${caption}`, getDelay(fast[index]), getDelay(slow[index]));
    }
    await page.close();
  }

  private async storePhotos(context: BrowserContext): Promise<void> {
    const page = await context.newPage();
    const path = 'test/speed/storeCheck.ts';
    // The module runs in a page of this context, so it stores the photos in the profile of the
    // device that has just been used, not in a fresh one.
    const module = await loadModuleInto<typeof import('./storeCheck')>(page, path, true);
    const time = await module.evaluate(({ storeCheck }, photos) => storeCheck(photos), PHOTOS);
    this.storing.add(`A check with ${PHOTOS} photos is stored`, time);
    await page.close();
  }
}

/**
 * A generator, so it works only as far as its lines are read. Each part starts when the part
 * before has yielded its last line, and the measurements do not compete for the processor.
 */
export async function* measureSpeed(appFolder: string): AsyncGenerator<string> {
  // Puts the empty page beside the app, so that the back-end serves it from the same origin. That
  // gives openEmptyPage access to the same database.
  await copyFile(
    fileURLToPath(new URL('emptyPage.html', import.meta.url)),
    join(appFolder, 'emptyPage.html'),
  );
  const backend = await startBackend({ appFolder, log: () => undefined });
  // The average of the last minute, read before the first browser starts, so it shows what else
  // the machine was doing.
  const load = loadavg()[0].toFixed(0);
  yield `Medians (and best values) in milliseconds, on ${availableParallelism()} × ${cpus()[0].model} with a load of ${load}`;
  const measurement = new Measurement(appFolder, backend.url);
  // One device after another: two browsers at once would slow each other down.
  for (let device = 0; device < DEVICES; device++) await measurement.useDevice();
  yield toLine('', 'painted', 'usable');
  yield* measurement.starts.toLines();
  yield toLine('', 'full speed', 'a quarter');
  yield* measurement.taps.toLines();
  yield toLine('', 'total');
  yield* measurement.storing.toLines();
  yield* measurement.scripts.toLines();
  // Has to wait until the devices were used, because their first starts fill the set of files;
  // before that the sum would be 0.
  yield toLine('Kilobytes loaded before the main menu', (await measurement.getLoadedSize()).toFixed(0));
  // The parts that get an address share this back-end, so it has to stay open. measureReports and
  // measureNewTours get the folder instead and start a back-end of their own.
  yield* measureGrownDevices(backend.url);
  yield* measureTours(backend.url);
  yield* measureStoredTours(backend.url);
  yield* measureReports(appFolder);
  yield* measureDepot(appFolder);
  yield* measureLongLists(backend.url);
  yield* measureNewTours(appFolder);
  // Comes after the last part that uses its address. It is reached only when the caller reads the
  // lines to the end.
  await backend.close();
}

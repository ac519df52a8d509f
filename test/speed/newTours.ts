/** Measures how long a driver waits for new tours, and for the start of the app before and after them. */
import { cp, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium, type JSHandle } from 'playwright-core';
import { type Backend, startBackend } from '../../backend/backend';
import { makeDepot } from '../../backend/tours';
import { bundleModule } from '../../scripts/bundle.mjs';
import { getLaunchOptions } from '../browser/launchOptions';
import { Times, toLine } from './times';

const RUNS = 5;
/**
 * Also the order of the columns: the devices of a run are collected in this order, and the header
 * is made from the same array.
 */
const SIZES = [100, 1000, 10_000];

/** Measures a new device, because the back-end only sends changes to one that it knows. */
async function timeDevice(backend: Backend, packages: number) {
  // One back-end serves all 5 × 3 = 15 devices, so its tours are replaced before each device
  // starts.
  backend.state.dispatcher.tours = makeDepot(packages);
  const profile = await mkdtemp(join(tmpdir(), 'app-bench-profile-'));
  const context = await chromium.launchPersistentContext(profile, {
    ...getLaunchOptions(),
    baseURL: backend.url,
    permissions: ['geolocation'],
  });
  try {
    const page = await context.newPage();
    // Opens the app again in the same page. This invalidates handles from the page before, so each
    // start returns its own app handle.
    const start = async () => {
      await page.goto('/');
      await page.getByText('The driver is on the way.').waitFor();
      // The bundle is made with the name app, which gives the page a global with the exports of
      // newTourTimes.
      const app = (await page.evaluateHandle('app')) as JSHandle<typeof import('./newTourTimes')>;
      // startTime is a promise in the page, and evaluate waits for it. The number counts from the
      // opening of that page, so starts can be compared.
      const time = await app.evaluate(({ startTime }) => startTime);
      return { app, time, readingTime: await app.evaluate(({ readingTime }) => readingTime) };
    };
    // Three starts are needed. This one only registers the device, and its time is dropped; the
    // second measures a registered device before it fetches the tours, and the third one after
    // that.
    await (await start()).app.evaluate(({ register }) => register());
    const { app, time: emptyStart } = await start();
    // The size is also a check: timeFetch throws if a different number of packages is stored, so
    // an incomplete fetch never becomes a time.
    const fetch = await app.evaluate(({ timeFetch }, size) => timeFetch(size), packages);
    const { time: laterStart, readingTime } = await start();
    return { emptyStart, fetch, laterStart, readingTime };
  } finally {
    // The browser is closed before its profile is removed, also when a step above has failed.
    await context.close();
    await rm(profile, { recursive: true, force: true });
  }
}

export async function* measureNewTours(appFolder: string): AsyncGenerator<string> {
  const ownFolder = await mkdtemp(join(tmpdir(), 'app-bench-'));
  await cp(appFolder, ownFolder, { recursive: true });
  // Replaces app.js in the copy only, so the folder of the caller keeps its own app.
  await writeFile(join(ownFolder, 'app.js'), await bundleModule('test/speed/newTourTimes.ts', 'app'));
  const backend = await startBackend({ appFolder: ownFolder, log: () => undefined });
  const times = new Times();
  for (let run = 0; run < RUNS; run++) {
    const devices = [];
    // One device after another, because they share the tours of the back-end. The array keeps the
    // order of SIZES, so each row below has its values for 100, 1000 and 10,000 packages in that
    // order.
    for (const packages of SIZES) devices.push(await timeDevice(backend, packages));
    times.add('From the answer until all is stored', ...devices.map(({ fetch }) => fetch));
    times.add('A start before that', ...devices.map(({ emptyStart }) => emptyStart));
    times.add('A start after that', ...devices.map(({ laterStart }) => laterStart));
    times.add('Its tours are there', ...devices.map(({ readingTime }) => readingTime));
  }
  await backend.close();
  await rm(ownFolder, { recursive: true, force: true });
  yield toLine('New tours, packages:', ...SIZES.map((size) => size.toLocaleString('en')));
  yield* times.toLines();
}

/** Measures how long it takes to store and read the tours of a depot on the disk. */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium } from 'playwright-core';
import { getLaunchOptions } from '../browser/launchOptions';
import { loadModuleInto } from '../browser/loadModule';
import { compareSizes } from './times';

const RUNS = 5;

/** @param url of the app */
export async function* measureStoredTours(url: string): AsyncGenerator<string> {
  const profile = await mkdtemp(join(tmpdir(), 'app-bench-profile-'));
  const context = await chromium.launchPersistentContext(profile, { ...getLaunchOptions(), baseURL: url });
  const page = await context.newPage();
  const path = 'test/speed/storedTourTimes.ts';
  const module = await loadModuleInto<typeof import('./storedTourTimes')>(page, path, true);
  const time = (packages: number) =>
    module.evaluate(({ timeStoredTours }, count) => timeStoredTours(count), packages);
  const lines = await compareSizes('A depot on the disk, packages:', [1000, 10_000], RUNS, time);
  await context.close();
  await rm(profile, { recursive: true, force: true });
  yield* lines;
}

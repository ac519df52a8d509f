/** Measures how long the app works on the tours of a depot in memory. */
import { chromium } from 'playwright-core';
import { getLaunchOptions } from '../browser/launchOptions';
import { loadModuleInto } from '../browser/loadModule';
import { compareSizes } from './times';

const RUNS = 7;

/** @param url of the app */
export async function* measureTours(url: string): AsyncGenerator<string> {
  const browser = await chromium.launch(getLaunchOptions());
  const page = await browser.newPage({ baseURL: url });
  const time = async (packages: number) => {
    const memory = await loadModuleInto<typeof import('./tourTimes')>(page, 'test/speed/tourTimes.ts');
    const times = await memory.evaluate(({ timeTours }, size) => timeTours(size), packages);
    const scan = await loadModuleInto<typeof import('./scanTimes')>(page, 'test/speed/scanTimes.ts', true);
    const scanTimes = await scan.evaluate(({ timeScan }, size) => timeScan(size), packages);
    // Each module replaces the page of the one before.
    const lists = await loadModuleInto<typeof import('./listTimes')>(page, 'test/speed/listTimes.ts');
    const listTimes = await lists.evaluate(({ timeLists }, size) => timeLists(size), packages);
    return { ...times, ...scanTimes, ...listTimes };
  };
  const lines = await compareSizes('A depot, packages:', [1000, 10_000], RUNS, time);
  await browser.close();
  yield* lines;
}

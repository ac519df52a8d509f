/** Measures how long a page is busy when it fetches the tours of a depot. */
import { chromium } from 'playwright-core';
import { startBackend } from '../../backend/backend';
import { makeDepot } from '../../backend/tours';
import { getLaunchOptions } from '../browser/launchOptions';
import { loadModuleInto } from '../browser/loadModule';
import type { DepotTimes } from './depotTimes';
import { Times, toLine } from './times';

const RUNS = 5;

/**
 * The type demands a label for each field of `DepotTimes`, so a new field does not compile without
 * one. The keys also decide which times are collected below.
 */
const names: Record<keyof DepotTimes, string> = {
  parsing: 'The answer is parsed, in one piece',
  reading: 'From the answer to the set, without that',
  gap: 'The longest time without a reaction to taps',
};

/**
 * Yields the lines of each depot size as soon as it is measured, so a caller can show them while
 * the next size is still running.
 */
export async function* measureDepot(appFolder: string): AsyncGenerator<string> {
  const backend = await startBackend({ appFolder, log: () => undefined, open: true });
  const browser = await chromium.launch(getLaunchOptions());
  const page = await browser.newPage({ baseURL: backend.url });
  const session = await page.context().newCDPSession(page);
  const module = await loadModuleInto<typeof import('./depotTimes')>(page, 'test/speed/depotTimes.ts');
  const time = async (packages: number, slowness: number) => {
    backend.state.dispatcher.tours = makeDepot(packages);
    // A rate of 4 slows the processor to a quarter of its speed, and 1 removes the brake. It has
    // to be set for each run, because the previous one leaves its own rate behind.
    await session.send('Emulation.setCPUThrottlingRate', { rate: slowness });
    return module.evaluate(({ fetchDepot }, count) => fetchDepot(count), packages);
  };
  for (const packages of [1000, 10_000]) {
    // New for each size, so that the times of 1000 and 10,000 packages are not mixed.
    const times = new Times();
    for (let run = 0; run < RUNS; run++) {
      // The two runs follow one another, because the second `await` only starts after the first
      // has ended. They share the page and the tours of the back-end, so they must not overlap.
      const [fast, slow] = [await time(packages, 1), await time(packages, 4)];
      for (const name of Object.keys(names) as (keyof DepotTimes)[])
        times.add(names[name], fast[name], slow[name]);
    }
    yield toLine(`A depot of ${packages.toLocaleString('en')} packages arrives`, 'full speed', 'a quarter');
    yield* times.toLines();
  }
  await browser.close();
  await backend.close();
}

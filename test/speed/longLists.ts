/** Compares a list of ten thousand entries with a short one: how fast it is shown, and how it scrolls. */
import { type CDPSession, chromium } from 'playwright-core';
import { fling } from '../browser/fling';
import { getLaunchOptions } from '../browser/launchOptions';
import { loadModuleInto } from '../browser/loadModule';
import { compareSizes } from './times';

const RUNS = 5;
const FLINGS = 10;
/** Milliseconds from one fling to the next. */
const FLING_INTERVAL = 400;

/**
 * Returns kilobytes of 1024 bytes. The garbage is collected first; otherwise objects that are no
 * longer used would count, and the difference of two calls would depend on when the browser last
 * cleaned up.
 */
async function getMemory(session: CDPSession): Promise<number> {
  await session.send('HeapProfiler.collectGarbage');
  const { usedSize } = await session.send('Runtime.getHeapUsage');
  return usedSize / 1024;
}

/** @param url of the app */
export async function* measureLongLists(url: string): AsyncGenerator<string> {
  const browser = await chromium.launch(getLaunchOptions());
  const context = await browser.newContext({
    baseURL: url,
    viewport: { width: 400, height: 720 },
    hasTouch: true,
  });
  const page = await context.newPage();
  const session = await context.newCDPSession(page);

  // Measures one list of the given length and returns a value for each label. compareSizes gets it
  // as a callback, with both lengths and the number of runs.
  const time = async (count: number): Promise<Record<string, number>> => {
    const path = 'test/speed/longListTimes.ts';
    const module = await loadModuleInto<typeof import('./longListTimes')>(page, path);
    // Read after the module is loaded, so that its code is not counted as memory of the list.
    const before = await getMemory(session);
    // A handle instead of a value, because the result contains the list itself, which stays in the
    // page. The handle also keeps the list reachable while its memory is measured.
    const shown = await module.evaluateHandle(({ paintList }, count) => paintList(count), count);
    // Not awaited here: it has to watch the frames while the flings below happen. It watches for
    // 10 × 400 = 4000 milliseconds, about as long as the loop takes.
    const frame = module.evaluate(
      ({ findLongestFrame }, duration) => findLongestFrame(duration),
      FLINGS * FLING_INTERVAL,
    );
    for (let times = 0; times < FLINGS; times++) {
      await fling(session, 5);
      await page.waitForTimeout(FLING_INTERVAL);
    }
    // The order of the entries matters: the memory is read last, when the watching of the frames
    // has ended, so the collection of garbage cannot cause a long frame.
    return {
      'It is painted': await shown.evaluate(({ painted }) => painted),
      [`The longest frame of ${FLINGS} flings`]: await frame,
      'Kilobytes in memory': (await getMemory(session)) - before,
    };
  };
  const lines = await compareSizes('A long list, entries:', [100, 10_000], RUNS, time);
  // The lines are complete by now, so the browser is closed before the first one is yielded.
  await browser.close();
  yield* lines;
}

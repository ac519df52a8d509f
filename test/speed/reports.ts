/** Measures how long it takes to send the statuses that a driver has set without network. */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium } from 'playwright-core';
import { startBackend } from '../../backend/backend';
import { getLaunchOptions } from '../browser/launchOptions';
import { loadModuleInto } from '../browser/loadModule';
import { Times, toLine } from './times';

const RUNS = 3;
const STATUSES = 60;

/** Returns the milliseconds until the first status has arrived, and until all have. */
async function timeStatuses(appFolder: string): Promise<[first: number, all: number]> {
  const backend = await startBackend({ appFolder, log: () => undefined, open: true });
  // The database is only on the disk if the browser has a profile there.
  const profile = await mkdtemp(join(tmpdir(), 'app-bench-profile-'));
  const context = await chromium.launchPersistentContext(profile, {
    ...getLaunchOptions(),
    baseURL: backend.url,
  });
  try {
    const page = await context.newPage();
    const path = 'test/speed/waitingStatuses.ts';
    const module = await loadModuleInto<typeof import('./waitingStatuses')>(page, path, true);
    await module.evaluate(({ storeStatuses }, count) => storeStatuses(count), STATUSES);
    const start = performance.now();
    const arrivals: number[] = [];
    const { statuses } = backend.state.reports;
    const add = statuses.push;
    statuses.push = (...added) => {
      arrivals.push(performance.now() - start);
      return add.apply(statuses, added);
    };
    await module.evaluate(({ sendStatuses }) => sendStatuses());
    if (statuses.length !== STATUSES) throw new Error(`${statuses.length} of ${STATUSES} statuses arrived`);
    return [arrivals[0]!, arrivals.at(-1)!];
  } finally {
    await context.close();
    await backend.close();
    await rm(profile, { recursive: true, force: true });
  }
}

export async function* measureReports(appFolder: string): AsyncGenerator<string> {
  const times = new Times();
  for (let run = 0; run < RUNS; run++)
    times.add(`${STATUSES} waiting statuses with a photo each`, ...(await timeStatuses(appFolder)));
  yield toLine('At the back-end:', 'the first', 'all');
  yield* times.toLines();
}

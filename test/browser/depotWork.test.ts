/*
 * Kills a working page at several moments, opens a new one on the same browser context each time,
 * and finally compares what is stored with what was reported. The pages share the context's
 * storage, and `ended` collects the reports of all rounds.
 */
import { expect, kill, loadModuleInto, test } from './browserTest';
import { PACKAGES, PACKAGES_AT_ONCE } from './depotSize';

type DepotWork = typeof import('./depotWork');

declare global {
  interface Window {
    onEnded(work: number): Promise<void>;
  }
}

test('the statuses of finished work are sent exactly once, whenever the page is killed', async ({
  context,
}) => {
  const open = async () => {
    const page = await context.newPage();
    return { page, module: await loadModuleInto<DepotWork>(page, 'test/browser/depotWork.ts', true) };
  };
  const ended: number[] = [];
  await context.exposeFunction('onEnded', (work: number) => ended.push(work));

  // The first times are so short that only a part of the depot is stored.
  const moments = [
    { time: 300, count: 0 },
    { time: 700, count: 0 },
    { time: 1000, count: 0 },
    { time: 0, count: 3 },
    { time: 15, count: 7 },
    { time: 30, count: 12 },
  ];
  for (const [index, { time, count }] of moments.entries()) {
    const { page, module } = await open();
    // Not awaited, because the work has no end; the rejection caused by the kill is swallowed.
    // Round 2 numbers its work from 2000 on, so rounds do not share numbers.
    module.evaluate(({ work }, first) => work(first, window.onEnded), index * 1000).catch(() => undefined);
    await expect.poll(() => ended.length, { interval: 5 }).toBeGreaterThanOrEqual(count);
    await page.waitForTimeout(time);
    await kill(page);
  }

  const { module } = await open();
  const { packages, faults, statuses } = await module.evaluate(({ loadWork }) => loadWork());
  expect([packages, faults]).toEqual([PACKAGES, []]);
  expect(statuses.length).toBe(new Set(statuses).size);
  const counts = new Map<number, number>();
  for (const status of statuses) {
    const work = Number(status.split(' ')[0]);
    counts.set(work, (counts.get(work) ?? 0) + 1);
  }
  // Stored work may exceed the reported work, since a kill can come between storing and reporting.
  expect([...counts.keys()]).toEqual(expect.arrayContaining(ended));
  // A piece of work has either all its 40 statuses or none.
  expect(new Set(counts.values())).toEqual(new Set([PACKAGES_AT_ONCE]));
});

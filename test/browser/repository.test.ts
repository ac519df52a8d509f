/*
 * Kills the page at different moments while it saves numbered entries, then opens a last page in
 * the same browser context and compares what it loads with the numbers reported as saved.
 */
import { expect, kill, loadModuleInto, test } from './browserTest';

type Entries = typeof import('./entries');

declare global {
  interface Window {
    onSaved(entry: number): Promise<void>;
  }
}

test('all saved data are still there, whenever the page is killed', async ({ context }) => {
  const openEntries = async () => {
    const page = await context.newPage();
    const entries = await loadModuleInto<Entries>(page, 'test/browser/entries.ts', true);
    return { page, entries };
  };
  const saved: number[] = [];
  await context.exposeFunction('onSaved', (entry: number) => saved.push(entry));

  // Some times are so short that the page is killed during the first start.
  const moments = [
    { time: 100, count: 0 },
    { time: 300, count: 0 },
    { time: 600, count: 0 },
    { time: 0, count: 5 },
    { time: 0, count: 10 },
  ];
  for (const [index, { time, count }] of moments.entries()) {
    const { page, entries } = await openEntries();
    // Not awaited, because the kill interrupts it and the rejection is expected. Each page counts
    // from its own thousand, the third from 2000, so that numbers of different pages stay apart.
    entries.evaluate(({ enter }, first) => enter(first, window.onSaved), index * 1000).catch(() => undefined);
    await page.waitForTimeout(time);
    await expect.poll(() => saved.length).toBeGreaterThanOrEqual(count);
    await kill(page);
  }

  const { entries } = await openEntries();
  const { lists, last } = await entries.evaluate(({ loadEntries }) => loadEntries());
  for (const [kind, list] of Object.entries(lists)) {
    // The list may hold more than was reported, since a page can die between saving and reporting.
    expect(list, kind).toEqual(expect.arrayContaining(saved));
    // No entry may be stored twice or out of order.
    expect(list, kind).toEqual([...new Set(list)].sort((a, b) => a - b));
  }
  expect(last.tour).toBeGreaterThanOrEqual(Math.max(...saved));
  expect(last.value).toBeGreaterThanOrEqual(Math.max(...saved));
});

import type { Page } from 'playwright-core';

declare global {
  interface Window {
    tellPainted?(): void;
  }
}

/** Opens the app, and gives the milliseconds that its scripts work until the first page is painted. */
export async function measureScripts(page: Page): Promise<number> {
  const session = await page.context().newCDPSession(page);
  // Of the processor's time, whatever else the machine does.
  await session.send('Performance.enable', { timeDomain: 'threadTicks' });
  const painted = new Promise<void>((resolve) => {
    page.exposeFunction('tellPainted', resolve).then(() => page.goto('/', { waitUntil: 'commit' }));
  });
  await painted;
  const { metrics } = await session.send('Performance.getMetrics');
  return 1000 * metrics.find(({ name }) => name === 'ScriptDuration')!.value;
}

import type { Page } from 'playwright-core';

declare global {
  interface Window {
    reportPainted?(): void;
  }
}

/** Opens the app. Returns the milliseconds for which its scripts run until the first page is painted. */
export async function measureScripts(page: Page): Promise<number> {
  const session = await page.context().newCDPSession(page);
  // Measures the time of the processor, so that other work on the machine does not matter.
  await session.send('Performance.enable', { timeDomain: 'threadTicks' });
  const painted = new Promise<void>((resolve) => {
    page.exposeFunction('reportPainted', resolve).then(() => page.goto('/', { waitUntil: 'commit' }));
  });
  await painted;
  const { metrics } = await session.send('Performance.getMetrics');
  return 1000 * metrics.find(({ name }) => name === 'ScriptDuration')!.value;
}

import type { BrowserContext, Page } from 'playwright-core';
import type { SeenScreen } from './screens';

/** Milliseconds that a closed page needs to release the database. */
const CLOSING_TIME = 500;
/** Milliseconds for which a new page is not accessed, because that would slow it down. */
export const START = 1000;

export const takeScreens = (page: Page): Promise<SeenScreen[]> =>
  page.evaluate(() => window.seenScreens.splice(0));

/** Opens a page as a driver does: long after the last one was closed. */
export async function open(context: BrowserContext, address: string, time = START): Promise<Page> {
  const page = await context.newPage();
  await page.waitForTimeout(CLOSING_TIME);
  await page.goto(address, { waitUntil: 'commit' });
  await page.waitForTimeout(time);
  return page;
}

export async function startMenu(context: BrowserContext, time?: number): Promise<SeenScreen> {
  const page = await open(context, '/', time);
  await page.waitForFunction(() => window.seenScreens.length > 0);
  const [menu] = await takeScreens(page);
  await page.close();
  return menu;
}

import type { Page } from 'playwright-core';
import { openEmptyPage } from './browserTest';

/** Puts a settings file where devices are configured from outside; the app takes it over when it starts. */
export async function configure(page: Page, settings: object): Promise<void> {
  await openEmptyPage(page);
  await page.evaluate(async (text) => {
    const root = await navigator.storage.getDirectory();
    const folder = await root.getDirectoryHandle('data', { create: true });
    const file = await folder.getFileHandle('settings.json', { create: true });
    const stream = await file.createWritable();
    await stream.write(text);
    await stream.close();
  }, JSON.stringify(settings));
}

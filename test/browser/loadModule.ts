import type { JSHandle, Page } from 'playwright-core';
import { bundleModule } from '../../scripts/bundle.mjs';

/** @param withPlatform gives the page the plugins of the browser, too */
export async function loadModuleInto<Module>(
  page: Page,
  path: string,
  withPlatform = false,
): Promise<JSHandle<Module>> {
  const code = bundleModule(path, 'loadedModule');
  const address = '**/empty';
  await page.route(address, (route) =>
    route.fulfill({
      contentType: 'text/html',
      body: '<!DOCTYPE html><link rel="icon" href="data:,"><link rel="stylesheet" href="styles/app.css">',
    }),
  );
  await page.goto('/empty');
  await page.unroute(address);
  if (withPlatform) {
    await page.addScriptTag({ url: 'library.js' });
    await page.addScriptTag({ url: 'browser.js', type: 'module' });
    await page.addScriptTag({ url: 'platform.js' });
  }
  await page.addScriptTag({ content: await code });
  return page.evaluateHandle('loadedModule') as Promise<JSHandle<Module>>;
}

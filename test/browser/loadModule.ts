import type { JSHandle, Page } from 'playwright-core';
import { bundleModule } from '../../scripts/bundle.mjs';

const bundles = new Map<string, Promise<string>>();

/** Returns the script of a module, which is built only once for all tests. */
function getBundle(path: string): Promise<string> {
  const bundle = bundles.get(path) ?? bundleModule(path, 'loadedModule');
  bundles.set(path, bundle);
  return bundle;
}

/**
 * Opens a page that only has the styles of the app.
 *
 * @param withPlatform adds the plugins for browsers
 */
export async function openEmptyPage(page: Page, withPlatform = false): Promise<void> {
  const address = '**/empty';
  await page.route(address, (route) =>
    route.fulfill({
      contentType: 'text/html; charset=utf-8',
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
}

/** Loads a module into an empty page. */
export async function loadModuleInto<Module>(
  page: Page,
  path: string,
  withPlatform?: boolean,
): Promise<JSHandle<Module>> {
  const code = getBundle(path);
  await openEmptyPage(page, withPlatform);
  await page.addScriptTag({ content: await code });
  return page.evaluateHandle('loadedModule') as Promise<JSHandle<Module>>;
}

/** Once for all browser tests: the built app and a browser. */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium } from 'playwright-core';
import type { TestProject } from 'vitest/node';
import { buildApp } from '../../scripts/bundle.mjs';
import { requireBrowser } from '../../scripts/findBrowser.mjs';

declare module 'vitest' {
  interface ProvidedContext {
    appFolder: string;
    browserEndpoint: string;
  }
}

/**
 * What the browser does beside showing pages. Without the first two, which draw the menu of its address bar, a test
 * takes half the work. The list replaces that of the test library, so it repeats what matters there.
 */
const UNUSED_FEATURES = [
  'WebUIOmniboxPopup',
  'WebUIOmniboxAimPopup',
  'DestroyProfileOnBrowserClose',
  'HttpsUpgrades',
  'MediaRouter',
  'NetworkTimeServiceQuerying',
  'OptimizationHints',
  'PaintHolding',
  'PreconnectToSearch',
];

export default async function setUp(project: TestProject): Promise<() => Promise<void>> {
  const executablePath = requireBrowser();
  // A folder of its own: the app may be running from the usual one.
  const appFolder = await mkdtemp(join(tmpdir(), 'app-under-test-'));
  const [browser] = await Promise.all([
    chromium.launchServer({
      executablePath,
      args: [
        `--disable-features=${UNUSED_FEATURES}`,
        // A camera that shows moving shapes, for everybody who asks.
        '--use-fake-device-for-media-stream',
        '--use-fake-ui-for-media-stream',
      ],
    }),
    buildApp(appFolder),
  ]);
  project.provide('appFolder', appFolder);
  project.provide('browserEndpoint', browser.wsEndpoint());
  return async () => {
    await browser.close();
    await rm(appFolder, { recursive: true, force: true });
  };
}

import type { LaunchOptions } from 'playwright-core';
import { requireBrowser } from '../../scripts/findBrowser.mjs';

/**
 * Features of the browser that the tests do not need. Without the first two, which draw the menu of the address bar, a
 * test takes half the work. This list replaces the one of the test library, so it repeats its important entries.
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

/** Returns the options with which the browser is started. */
export const getLaunchOptions = (): LaunchOptions => ({
  executablePath: requireBrowser(),
  args: [
    `--disable-features=${UNUSED_FEATURES}`,
    // Simulates a camera that shows moving shapes. Pages may use it without asking.
    '--use-fake-device-for-media-stream',
    '--use-fake-ui-for-media-stream',
    // As on phones, a page is reloaded when it is pulled down.
    '--pull-to-refresh=2',
  ],
});

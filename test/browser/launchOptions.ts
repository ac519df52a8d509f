import type { LaunchOptions } from 'playwright-core';
import { requireBrowser } from '../../scripts/findBrowser.mjs';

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

/** How the browser starts that shows the app. */
export const getLaunchOptions = (): LaunchOptions => ({
  executablePath: requireBrowser(),
  args: [
    `--disable-features=${UNUSED_FEATURES}`,
    // A camera that shows moving shapes, for everybody who asks.
    '--use-fake-device-for-media-stream',
    '--use-fake-ui-for-media-stream',
    // As on phones: who pulls the page down loads it again.
    '--pull-to-refresh=2',
  ],
});

/**
 * Creates the picture in README.md: a driver finds a defect and signs the check. The picture is stored with the
 * sources, so run this again when these pages look different. With the font Roboto installed, the pages look as on most
 * phones.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { installMissing } from './install.mjs';

// Has to run before the dynamic imports below. A static import of playwright-core would be
// resolved before this call and fail while the package is missing.
installMissing();
const { chromium } = await import('playwright-core');
const { buildApp } = await import('./bundle.mjs');
const { importTypeScript } = await import('./importTypeScript.mjs');
/** @type {typeof import('../backend/backend')} */
const { startBackend } = await importTypeScript('backend/backend.ts');
/** @type {typeof import('../test/browser/driver')} */
const { Driver } = await importTypeScript('test/browser/driver.ts');
/** @type {typeof import('../test/browser/launchOptions')} */
const { getLaunchOptions } = await importTypeScript('test/browser/launchOptions.ts');

/** The signature, as an SVG path. */
const SIGNATURE = `M46 16 C34 4 14 12 22 24 C26 30 34 30 36 29 C20 28 6 48 22 56 C36 61 50 50 58 38 C57 46 56 52 60 54
  C66 54 68 42 74 40 C78 40 72 54 78 54 C84 54 88 46 92 38 C100 22 106 6 100 6 C92 8 88 40 88 56 C90 44 102 36 104 41
  C104 47 94 48 93 47 C100 48 104 58 112 52 C116 48 118 40 126 40 C118 38 112 54 120 55 C126 55 130 44 131 39
  C130 46 128 55 134 55 C144 54 148 44 152 44 C156 44 152 54 158 54 C164 54 166 44 170 44 C174 44 170 54 177 54
  C190 53 206 44 226 46`;

// Not `dist/`, because the app may be running from it.
const appFolder = await mkdtemp(join(tmpdir(), 'app-screenshot-'));
await buildApp(appFolder);
const backend = await startBackend({ appFolder, log: () => undefined });
const browser = await chromium.launch(getLaunchOptions());
const page = await browser.newPage({
  baseURL: backend.url,
  locale: 'en-GB',
  viewport: { width: 360, height: 700 },
});
const driver = new Driver(page);

/**
 * Returns the screen as an image element with the picture inside its address, so that the final
 * page can show it without any files. The class name replaces the other classes of the body, so a
 * call without an argument also ends the theme of the call before.
 */
async function takeScreen(theme = 'mox-theme-a') {
  await page.evaluate((name) => {
    document.body.className = name;
    document.body.style.fontFamily = 'Roboto, system-ui';
  }, theme);
  const picture = await page.screenshot({ animations: 'disabled' });
  return `<img src="data:image/png;base64,${picture.toString('base64')}">`;
}

async function sign() {
  // The path is measured inside the page, because `getPointAtLength` is a method of the browser.
  // The shape is handed over as an argument, because the function cannot see variables of this
  // script there.
  const points = await page.evaluate((shape) => {
    const path = document.createElementNS('http://www.w3.org/2000/svg', 'path');
    path.setAttribute('d', shape);
    // 225 points at a distance of 2.5 cover the path from 0 to 560 units.
    const places = Array.from({ length: 225 }, (_, index) => path.getPointAtLength(2.5 * index));
    // The coordinates are copied into plain objects, because those of an SVG point are inherited
    // getters, which would be lost on the way back.
    return places.map(({ x, y }) => ({ x, y }));
  }, SIGNATURE);
  const field = await driver.screen.locator('canvas:visible').first().boundingBox();
  if (!field) throw new Error('There is no field for the signature.');
  for (const [index, { x, y }] of points.entries()) {
    await page.mouse.move(field.x + 30 + x, field.y + 15 + y);
    // The button goes down only after the first move. Otherwise, the stroke would start where the
    // last tap left the mouse.
    if (index === 0) await page.mouse.down();
  }
  await page.mouse.up();
}

await page.goto('/');
await driver.setsUp();
await driver.startsCheck();
await driver.opens('Wheels, tyres, suspension');
await driver.touch('Air pressure');
await driver.marks('Front left');
const [remark, photo] = await driver.cellsOf('Front left').all();
await remark?.click();
await driver.screen.locator('textarea').fill('Loses air overnight');
await driver.goesOn('viewVehicleCheckListParts', 'Air pressure');
await photo?.click();
await driver.sees('viewCamera', 'Take picture');
await driver.goesOn('viewList', 'Picture number');
await driver.goesOn('viewVehicleCheckListParts', 'Air pressure');
const defect = await takeScreen('mox-theme-b');
await driver.leavesArea();
const list = await takeScreen();
await driver.goesOn('viewVehicleCheckResultList', 'Defect list');
await driver.goesOn('viewSignature', 'Departure check signature');
await driver.touch('Not ready for travel');
await driver.screen.getByPlaceholder('Driver name').fill('Erika Example');
await sign();
const signature = await takeScreen();

// The same page now shows the collage instead of the app, so all three screens must have been
// taken before. With borders and gaps they need 3 × 362 + 2 × 24 = 1134 pixels, which fit side by
// side into 1200.
await page.setViewportSize({ width: 1200, height: 800 });
await page.setContent(`<style>
  body { display: inline-flex; gap: 24px; margin: 0 }
  img { border: 1px solid #8a9aa2; border-radius: 16px }
</style>${list}${defect}${signature}`);
const path = fileURLToPath(new URL('../docs/screenshot.png', import.meta.url));
await page.locator('body').screenshot({ path, omitBackground: true });

await browser.close();
// The back-end is closed before its folder is deleted, because it serves the app from there.
await backend.close();
await rm(appFolder, { recursive: true, force: true });

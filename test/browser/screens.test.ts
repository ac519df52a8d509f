/*
 * Shows each screen on several simulated devices at once and collects what a driver could not read
 * or use. Each device is an iframe with its own copy of the bundled screen module, so languages,
 * themes and font sizes do not affect each other. The test starts all modules first, then goes
 * through the screens by name, looks for faults in each frame and takes one picture of all frames
 * together.
 */
import type { Frame, JSHandle } from 'playwright-core';
import { bundleModule } from '../../scripts/bundle.mjs';
import { expect, pictureFile, test } from './browserTest';

type ScreenPage = typeof import('./screenPage');

/** Devices that show each screen at the same time, side by side in one picture. */
const devices = [
  { language: 'en', theme: 'mox-theme-a', width: 360, height: 640 },
  { language: 'de', theme: 'mox-theme-b', width: 360, height: 640 },
  { language: 'de', theme: 'mox-theme-a', width: 360, height: 740 },
  { language: 'en', theme: 'mox-theme-b', width: 360, height: 740 },
  // The longest text of all languages, in the largest font size.
  { language: 'longest', theme: 'mox-theme-a', width: 360, height: 740, fontSize: 150 },
  { language: 'de', theme: 'mox-theme-a', width: 1280, height: 800 },
  { language: 'ar', theme: 'mox-theme-a', width: 360, height: 640 },
  { language: 'de', theme: 'mox-theme-b', width: 360, height: 640, hasTiles: true },
];

test('every screen can be read and used in both themes and all languages', async ({ page }) => {
  const code = await bundleModule('test/browser/screenPage.ts', 'screenPage');
  await page.route('**/device', (route) =>
    route.fulfill({
      contentType: 'text/html; charset=utf-8',
      body: '<!DOCTYPE html><link rel="icon" href="data:,"><link rel="stylesheet" href="styles/app.css"><body>',
    }),
  );
  const frames = devices.map(
    ({ width, height }) => `<iframe src="/device" width="${width}" height="${height}"></iframe>`,
  );
  await page.route('**/devices', (route) =>
    route.fulfill({
      contentType: 'text/html; charset=utf-8',
      body: `<!DOCTYPE html><link rel="icon" href="data:,">
        <style>body { margin: 0; background: #888 } iframe { border: 0; margin: 4px; vertical-align: top }</style>
        ${frames.join('')}`,
    }),
  );
  // All frames must fit, because the screenshot shows only the viewport. With margins, five phones
  // take 5 × 368 = 1840 pixels in the first row, and 1288 + 2 × 368 = 2024 in the second. The
  // heights are 748 + 808 = 1556.
  await page.setViewportSize({ width: 2050, height: 1560 });
  await page.goto('/devices');

  const start = async (
    frame: Frame,
    { language, theme, fontSize = 95, hasTiles }: (typeof devices)[number],
  ) => {
    await frame.addScriptTag({ content: code });
    const module = (await frame.evaluateHandle('screenPage')) as JSHandle<ScreenPage>;
    await module.evaluate(
      (screens, [language, theme, fontSize, hasTiles]) => screens.start(language, theme, fontSize, hasTiles),
      [language, theme, fontSize, hasTiles] as const,
    );
    return module;
  };
  // The first frame is the page itself. Without it, the index of a frame is also the index of its
  // device.
  const [, ...deviceFrames] = page.frames();
  const modules = await Promise.all(deviceFrames.map((frame, index) => start(frame, devices[index])));

  // One frame is enough for this question, as all of them run the same code.
  expect(await modules[0].evaluate((screens) => screens.getMissing()), 'pages without a screen').toEqual([]);
  const faults: Record<string, string[]> = {};
  for (const name of await modules[0].evaluate((screens) => screens.getNames())) {
    for (const [index, module] of modules.entries()) {
      const found = await module.evaluate((screens, name) => {
        screens.show(name);
        return screens.findFaults();
      }, name);
      const { language, width } = devices[index];
      // Faults are collected instead of thrown, so that a bad screen does not keep the later ones
      // from being examined and pictured.
      if (found.length > 0) faults[`${name} (${language}, ${width} px)`] = found;
    }
    await page.screenshot({ path: pictureFile(`screen ${name}`) });
  }
  expect(faults).toEqual({});
});

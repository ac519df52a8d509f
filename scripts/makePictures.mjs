/**
 * Converts the pictures of the start page from SVG to PNG, because the three SVG files would delay the start about as
 * much as the main menu does. The PNG files are stored with the sources, so run this again only after a change of the
 * SVG files.
 */
import { readFile } from 'node:fs/promises';
import { fileURLToPath } from 'node:url';
import { chromium } from 'playwright-core';
import { requireBrowser } from './findBrowser.mjs';

/** Widths in pixels. The wheel can be small, because it is only a faint background. */
const PICTURES = { logo: 320, loadingCursor: 144, wheel: 360 };

const browser = await chromium.launch({ executablePath: requireBrowser() });
const page = await browser.newPage();
for (const [name, width] of Object.entries(PICTURES)) {
  const file = fileURLToPath(new URL(`../src/startPage/images/${name}`, import.meta.url));
  await page.setContent(await readFile(`${file}.svg`, 'utf8'));
  await page.addStyleTag({ content: `svg { display: block; width: ${width}px }` });
  await page.locator('svg').screenshot({ path: `${file}.png`, omitBackground: true });
}
await browser.close();

import { readFile } from 'node:fs/promises';
import { fileURLToPath } from 'node:url';

const TABLE = new URL('../src/startPage/icons.json', import.meta.url);
const LIBRARY = new URL('../node_modules/@material-design-icons/svg/round/', import.meta.url);

const toDataAddress = (/** @type {string} */ svg) =>
  `data:image/svg+xml,${svg.replace(/"/g, "'").replace(/[<>#%]/g, encodeURIComponent)}`;

/** One class for each icon of the table; the styles draw its picture in the colour of the text. */
async function makeIconStyles() {
  /** @type {Record<string, string>} */
  const icons = JSON.parse(await readFile(TABLE, 'utf8'));
  const rules = Object.entries(icons).map(async ([name, picture]) => {
    const svg = await readFile(new URL(`${picture}.svg`, LIBRARY), 'utf8');
    return `.mox_icons_${name} { --mox-icon: url("${toDataAddress(svg)}") }\n`;
  });
  return (await Promise.all(rules)).join('');
}

/**
 * Adds the icons to the styles of the app.
 * @type {import('vite').Plugin}
 */
export const iconStyles = {
  name: 'icon-styles',
  enforce: 'pre',
  transform: {
    filter: { id: fileURLToPath(new URL('../src/startPage/styles/app.css', import.meta.url)) },
    handler: async (code) => ({ code: code + (await makeIconStyles()), map: null }),
  },
};

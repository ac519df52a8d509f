import { readFile } from 'node:fs/promises';
import { Readable } from 'node:stream';
import { text } from 'node:stream/consumers';
import { fileURLToPath } from 'node:url';
import svg2ttf from 'svg2ttf';
import { SVGIcons2SVGFontStream } from 'svgicons2svgfont';

const TABLE = new URL('../src/startPage/icons.json', import.meta.url);
const LIBRARY = new URL('../node_modules/@material-design-icons/svg/round/', import.meta.url);

/** The first character that Unicode reserves for private use. */
const FIRST_CHARACTER = 0xe000;

/**
 * Creates a font with a character for each picture. Separate images would cost a web view as much time as small pages.
 * @param {string[]} pictures
 */
async function makeFont(pictures) {
  const font = new SVGIcons2SVGFontStream({ fontName: 'icons', fontHeight: 960, descent: 0 });
  for (const [index, name] of pictures.entries()) {
    const glyph = Readable.from([await readFile(new URL(`${name}.svg`, LIBRARY), 'utf8')]);
    const metadata = { name, unicode: [String.fromCharCode(FIRST_CHARACTER + index)] };
    font.write(Object.assign(glyph, { metadata }));
  }
  font.end();
  return Buffer.from(svg2ttf(await text(font), { ts: 0 }).buffer);
}

/** Creates the font and a style class for each icon in `icons.json`. */
async function makeIconStyles() {
  /** @type {Record<string, string>} */
  const icons = JSON.parse(await readFile(TABLE, 'utf8'));
  const pictures = [...new Set(Object.values(icons))];
  const font = await makeFont(pictures);
  const rules = Object.entries(icons).map(([name, picture]) => {
    const character = (FIRST_CHARACTER + pictures.indexOf(picture)).toString(16);
    return `.mox_icons_${name}::before { content: "\\${character}" }`;
  });
  const source = `url("data:font/ttf;base64,${font.toString('base64')}")`;
  return `@font-face { font-family: icons; src: ${source} }\n${rules.join('\n')}`;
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

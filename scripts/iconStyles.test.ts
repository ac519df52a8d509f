/*
 * Collects the names that follow `mox_icons_` in the sources and fails for those without an entry
 * in icons.json.
 */
import { readdir, readFile } from 'node:fs/promises';
import { expect, test } from 'vitest';
import icons from '../src/startPage/icons.json';

test('every icon that the app uses has a picture', async () => {
  const files = await readdir('src', { recursive: true });
  const texts = await Promise.all(
    files.filter((file) => /\.(ts|html)$/.test(file)).map((file) => readFile(`src/${file}`, 'utf8')),
  );
  // Names that the code puts together from parts are left out.
  const names = texts.join().match(/(?<=mox_icons_)\w+\b(?!\$)/g) ?? [];
  // Without this, a pattern that finds too little would let the next check pass.
  expect(names.length).toBeGreaterThan(50);
  expect([...new Set(names)].filter((name) => !(name in icons))).toEqual([]);
});

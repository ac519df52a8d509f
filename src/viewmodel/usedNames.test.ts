// @vitest-environment jsdom
import { readdir, readFile } from 'node:fs/promises';
import { expect, test } from 'vitest';
import { defaultSettings } from '../settings/defaultSettings';
import { openPage } from './testing/openPage';

/** Objects whose members differ from module to module. */
const OPEN = ['callParams', 'checkpoints'];

test('pages and settings only name members that the view models have', async () => {
  const root = openPage('').vm as unknown as Record<string, object | undefined>;
  const texts = [JSON.stringify(defaultSettings)];
  for (const folder of [
    'packages/shared/modules',
    'packages/vehicleCheck/modules',
    'settings/masterData/templates',
  ])
    for (const file of await readdir(`src/${folder}`))
      texts.push(await readFile(`src/${folder}/${file}`, 'utf8'));
  const missing = new Set<string>();
  // `$root.check.save` gives the child `check` and the name `save`; deeper names are not compared.
  // `in` also finds inherited members. `Object(undefined)` is an empty object, so names of a child
  // that the root lacks are reported as missing instead of making `in` throw.
  for (const [, child = '', name = ''] of texts.join('\n').matchAll(/\$root\.(\w+)\.(\w+)/g))
    if (!OPEN.includes(child) && !(name in Object(root[child]))) missing.add(`${child}.${name}`);
  expect([...missing]).toEqual([]);
});

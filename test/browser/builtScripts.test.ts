/*
 * Searches the built scripts and HTML files for references that start a script and references that
 * import one, and requires that the two sets do not overlap. Both kinds are resolved against the
 * folder of the referring file, so that equal paths mean equal files.
 */
import { readdir, readFile } from 'node:fs/promises';
import { join, posix } from 'node:path';
import { expect, inject, test } from 'vitest';

const IMPORT = /(?:\bfrom|\bimport) ?\(?["'`](\.[^"'`]+)["'`]/g;
const START = /(?:<script [^>]*src=|\bnew Worker\([^"'`]*)["'`]([^"'`]+\.js)["'`]/g;

test('no script imports the first script of a page or worker, because Safari would run that twice', async () => {
  const folder = inject('appFolder');
  const names = (await readdir(folder, { recursive: true })).map((name) => name.replaceAll('\\', '/'));
  const starting = new Set<string>();
  const imported = new Set<string>();
  for (const name of names.filter((name) => /\.(js|html)$/.test(name))) {
    const text = await readFile(join(folder, name), 'utf8');
    const find = (pattern: RegExp) =>
      [...text.matchAll(pattern)].map(([, path]) => posix.join(posix.dirname(name), path!));
    for (const script of find(START)) starting.add(script);
    for (const script of find(IMPORT)) imported.add(script);
  }
  // Without these two known hits, a pattern that matches nothing would let the last check pass.
  expect(starting).toContain('browser/worker.js');
  expect(imported).toContain('browser/privateDatabases.js');
  expect([...imported].filter((script) => starting.has(script))).toEqual([]);
});

/*
 * Checks the file plugin through the platform interface: conversion between encodings, the order
 * of simultaneous writes, and the refusal of addresses outside the root. Before each test, a new
 * plugin is created and asked for its data folder, whose address the tests build on.
 */
import { beforeEach, expect, test } from 'vitest';
import type { FilePlugin } from '../plugins';
import { createTestFilePlugin } from '../testing/file';
import { createTestPlatform } from '../testing/plugins';

let file: FilePlugin;
let root: string;
beforeEach(async () => {
  file = createTestPlatform({ File: createTestFilePlugin() }).platform.file!;
  root = await file.getUri('data');
});

test('a file can be written in one encoding and read in the other, and missing folders are created', async () => {
  const uri = `${root}/attachments/1/note.txt`;
  await file.writeFile({ uri, encoding: 'base64', data: btoa('a longer text than the next') });
  await file.writeFile({ uri, encoding: 'utf-8', data: 'Größe' });
  // `btoa` takes one character per byte: ö is C3 B6 and ß is C3 9F, so the 5 characters become 7
  // bytes. Nothing may remain of the 27 bytes written before.
  expect(await file.readFile({ uri, encoding: 'base64' })).toBe(btoa('Gr\xc3\xb6\xc3\x9fe'));
  await file.copy({ fromUri: uri, toUri: `${root}/copies/note.txt` });
  await file.delete({ uri: `${root}/attachments` });
  await expect(file.stat({ uri })).rejects.toThrow();
  expect(await file.readFile({ uri: `${root}/copies/note.txt`, encoding: 'utf-8' })).toBe('Größe');
  expect(await file.readDirectory({ uri: root })).toMatchObject([{ name: 'copies', type: 'directory' }]);
  expect(await file.readDirectory({ uri: `${root}/copies` })).toMatchObject([
    { name: 'note.txt', type: 'file' },
  ]);
});

test('if several texts are written to a file at once, it contains the last one', async () => {
  const uri = `${root}/settings.json`;
  // The longest text comes first: if the writes overlapped, it could finish last and replace the
  // `z`.
  const texts = ['x'.repeat(1_000_000), 'y'.repeat(1000), 'z'];
  await Promise.all(texts.map((data) => file.writeFile({ uri, encoding: 'utf-8', data })));
  expect(await file.readFile({ uri, encoding: 'utf-8' })).toBe('z');
});

// The first address starts with the root but climbs out of it, the second only shares its leading
// characters, and the third lies somewhere else.
test.each(['ROOT/../other/secret', 'ROOT-other/secret', 'file:///etc/hostname'])(
  'files outside of the folder of the app cannot be accessed: %s',
  async (place) => {
    const uri = place.replace('ROOT', root);
    await expect(file.readFile({ uri, encoding: 'utf-8' })).rejects.toThrow(`No access to ${uri}`);
    await expect(file.writeFile({ uri, encoding: 'utf-8', data: '' })).rejects.toThrow('No access');
  },
);

test.each(['external-data', 'external-storage'] as const)('a browser has no folder %s', async (directory) => {
  await expect(file.getUri(directory)).rejects.toThrow(`There is no ${directory}`);
});

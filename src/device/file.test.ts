/*
 * Tests `File` on a test platform that answers with given folders and records the calls of the
 * plugin. The cases cover the forms of addresses, the choice of the root folder, paths with "..",
 * text and binary content, copying, and failures of the plugin.
 */
import { expect, test } from 'vitest';
import { type Answers, createTestPlatform } from '../../platform/testing/plugins';
import { PlatformError } from './error';
import { File } from './file';

/**
 * Creates an initialized `File`. `roots` maps the names of directories to their addresses, and
 * `answers` sets what other operations of the plugin return.
 */
async function createFile(roots: Record<string, string>, answers: Answers = {}) {
  const getUri = ({ directory }: { directory: string }) => {
    // A directory without a root fails, as on a platform that lacks it. `initialize` must cope
    // with that and leave the root unset.
    if (!(directory in roots)) throw 'No such directory';
    return { uri: roots[directory] };
  };
  const { platform, plugins } = createTestPlatform({ File: { ...answers, getUri } });
  const file = new File();
  await file.initialize(platform.file);
  // Drops the `getUri` calls made by `initialize`. The array is emptied in place, because the
  // plugin goes on recording into the same one.
  plugins.File.calls.length = 0;
  return { file, calls: plugins.File.calls };
}

// Backslashes and repeated slashes become single slashes, and a missing leading slash is added. A
// content address must stay untouched, even its double slash.
test.each([
  ['C:\\docs\\\\a.pdf', 'file:///C:/docs/a.pdf'],
  ['file://data//a.pdf', 'file:///data/a.pdf'],
  ['/data/a.pdf', 'file:///data/a.pdf'],
  ['content://media//1', 'content://media//1'],
])('the address %s becomes %s', (address, uri) => {
  expect(new File().normalizeUri(address)).toBe(uri);
});

test('data paths are in the external folder if there is one, and public paths in the public storage', async () => {
  const { file } = await createFile({ data: 'file:///data', 'external-data': 'file:///sd/app/' });
  // The external folder wins over 'data', and the slash at the end of its root disappears.
  expect(file.getDataUri()).toBe('file:///sd/app');
  expect(file.getDataUri('attachments//a.pdf')).toBe('file:///sd/app/attachments/a.pdf');
  // Two dots are refused only as a whole segment. Here they are part of longer names.
  expect(file.getDataUri('/a..b/..c')).toBe('file:///sd/app/a..b/..c');
  expect(file.getPublicUri('Download')).toBeUndefined();

  const { file: internal } = await createFile({ data: '/data', 'external-storage': '/sd' });
  expect(internal.getDataUri('backup.json')).toBe('file:///data/backup.json');
  expect(internal.getPublicUri('Download/backup.json')).toBe('file:///sd/Download/backup.json');
});

// Covers both kinds of slash and their encoded forms, in upper and lower case. Each ".." segment
// is refused, even where a folder before it would make up for it, as in 'a/..%5capp.db'.
test.each(['..', '../app.db', 'attachments/..\\../app.db', 'attachments/x/%2E%2e%2fapp.db', 'a/..%5capp.db'])(
  'the path %s is refused, because it leads out of the folder',
  async (path) => {
    const { file } = await createFile({ data: 'file:///data' });
    expect(() => file.getDataUri(path)).toThrow(PlatformError);
    expect(() => file.segmentsToUri(['data', path])).toThrow(PlatformError);
  },
);

test('texts lose their byte order mark, bytes keep it', async () => {
  // Both answers stand for the same content: a byte order mark and a pair of braces.
  const readFile = ({ encoding }: { encoding: string }) => ({
    data: encoding === 'base64' ? '77u/e30=' : '\uFEFF{}',
  });
  const { file, calls } = await createFile({}, { readFile });
  expect(await file.readFile('/a.json')).toBe('{}');
  expect([...(await file.readFile('/a.json', 'binary'))]).toEqual([0xef, 0xbb, 0xbf, 0x7b, 0x7d]);
  await file.writeFile('a.json', Uint8Array.of(0, 255));
  await file.writeFile('a.json', 'ä');
  // The first two calls are the reads above. Bytes must be written as base64, text as it is.
  expect(calls.slice(2).map(({ args }) => args)).toEqual([
    { uri: 'file:///a.json', encoding: 'base64', data: 'AP8=' },
    { uri: 'file:///a.json', encoding: 'utf-8', data: 'ä' },
  ]);
});

test('the platform copies only addresses of the file system', async () => {
  const { file, calls } = await createFile({}, { readFile: { data: 'AP8=' } });
  await file.copyFile('/a', '/b');
  // The plugin's `copy` must not see a content address, so this copy becomes a read and a write of
  // the bytes.
  await file.copyFile('content://media/1', '/b');
  expect(calls).toEqual([
    { operation: 'copy', args: { fromUri: 'file:///a', toUri: 'file:///b' } },
    { operation: 'readFile', args: { uri: 'content://media/1', encoding: 'base64' } },
    { operation: 'writeFile', args: { uri: 'file:///b', encoding: 'base64', data: 'AP8=' } },
  ]);
});

test('a missing file can be deleted but not read, and without a plugin no file exists', async () => {
  const fail = () => {
    throw { message: 'Not found', code: 'ENOENT' };
  };
  const { file } = await createFile({}, { stat: fail, delete: fail, readFile: fail });
  expect(await file.fileExists('/a')).toBe(false);
  // Must resolve although the plugin rejects, unlike the read below.
  await file.deleteFile('/a');
  await expect(file.readFile('/a')).rejects.toEqual(new PlatformError('Not found', 'ENOENT'));

  const none = new File();
  await none.initialize(undefined);
  expect(none.getDataUri('a')).toBeUndefined();
  expect(await none.fileExists('/a')).toBe(false);
  // Only failures of the deletion itself are ignored. A missing plugin still rejects.
  await expect(none.deleteFile('/a')).rejects.toEqual(new PlatformError('Plugin not available'));
});

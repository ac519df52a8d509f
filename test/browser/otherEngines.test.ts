/**
 * Starts the app in Firefox and in the engine of Safari. The tests only open a page in these browsers, and cannot
 * control them.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { cp, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, inject, test } from 'vitest';
import { startBackend } from '../../backend/backend';
import { findOtherBrowser } from '../../scripts/findBrowser.mjs';

/**
 * Replaces the synchronous access to files in workers, which Safari has, but not the WebKit of Debian. The content of
 * these files is lost when their worker ends.
 */
const WORKER_FILES = `FileSystemFileHandle.prototype.createSyncAccessHandle = async () => {
  let content = new Uint8Array();
  const resize = (size) => {
    const resized = new Uint8Array(size);
    resized.set(content.subarray(0, size));
    content = resized;
  };
  return {
    getSize: () => content.length,
    truncate: resize,
    read(bytes, { at }) {
      const found = content.subarray(at, at + bytes.length);
      bytes.set(found);
      return found.length;
    },
    write(bytes, { at }) {
      if (at + bytes.length > content.length) resize(at + bytes.length);
      content.set(bytes, at);
      return bytes.length;
    },
    flush() {},
    close() {},
  };
};
`;

const webKit = findOtherBrowser('WebKit');
const features = '--features=+StorageAPI,+FileSystem,+AccessHandle';

test.for<[name: string, program: string | undefined, options: string[]]>([
  ['Firefox', findOtherBrowser('Firefox'), ['--headless', '--no-remote', '--profile', '.']],
  ['WebKit', webKit && 'xvfb-run', ['-a', webKit!, features]],
])('the app starts in %s', async ([name, program, options], { onTestFinished, skip }) => {
  if (!program) return skip(`${name} is not installed`);
  const folder = await mkdtemp(join(tmpdir(), 'other-engine-'));
  onTestFinished(() => rm(folder, { recursive: true, force: true, maxRetries: 10 }));
  const appFolder = join(folder, 'app');
  await cp(inject('appFolder'), appFolder, { recursive: true });
  if (name === 'WebKit') {
    const script = join(appFolder, 'browser/worker.js');
    await writeFile(script, WORKER_FILES + (await readFile(script, 'utf8')));
  }
  const backend = await startBackend({ appFolder, log: () => undefined });
  onTestFinished(() => backend.close());

  // All processes of the browser end when the standard input is closed, even if the test itself is killed.
  const runAttended = '"$0" "$@" & read -r _; kill 0';
  const browser = spawn('sh', ['-c', runAttended, program, ...options, backend.url], {
    cwd: folder,
    env: { ...process.env, HOME: folder, TMPDIR: folder, XDG_DATA_HOME: folder, XDG_CACHE_HOME: folder },
    stdio: ['pipe', 'ignore', 'ignore'],
    // The processes are a group of their own, which `kill 0` ends.
    detached: true,
  });
  onTestFinished(async () => {
    browser.stdin.end();
    await once(browser, 'exit');
  });
  // The app only sends requests after it has opened its database.
  const getOperations = () => backend.requests.map(({ operation }) => operation);
  await expect.poll(getOperations).toContain('Auth/json/Heartbeat');
});

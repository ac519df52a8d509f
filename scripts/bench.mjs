/** Builds the app and measures in a real browser how fast it is. */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { installMissing } from './install.mjs';
import { warnOfLittleMemory } from './memory.mjs';

installMissing();
warnOfLittleMemory('The measurement', 2);
const { buildApp } = await import('./bundle.mjs');
const { importTypeScript } = await import('./importTypeScript.mjs');

// Not `dist/`, because the app may be running from it.
const appFolder = await mkdtemp(join(tmpdir(), 'app-bench-'));
try {
  await buildApp(appFolder);
  /** @type {typeof import('../test/speed/speed')} */
  const { measureSpeed } = await importTypeScript('test/speed/speed.ts');
  for await (const line of measureSpeed(appFolder)) console.log(line);
} finally {
  await rm(appFolder, { recursive: true, force: true });
}

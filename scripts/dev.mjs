/** Serves the app. After every change, it builds the app again and reloads open pages. */
import { basename, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import './build.mjs';

const { buildApp } = await import('./bundle.mjs');
const { serveApp } = await import('./serve.mjs');
const { watchFolders } = await import('./watchFolders.mjs');

const root = fileURLToPath(new URL('..', import.meta.url));
let backend = await serveApp({ liveReload: true });
console.log(`The driver app runs on ${backend.url} and follows changes`);

const changed = new Set();
let updating = false;

async function update() {
  if (updating) return;
  updating = true;
  while (changed.size > 0) {
    const backendChanged = changed.has('backend');
    changed.clear();
    try {
      await buildApp(`${root}/dist`);
      if (backendChanged) {
        await backend.close();
        backend = await serveApp({ liveReload: true });
      } else backend.reloadPages();
    } catch (error) {
      console.error(error instanceof Error ? error.message : error);
    }
  }
  updating = false;
}

watchFolders(
  ['src', 'platform', 'backend'].map((name) => join(root, name)),
  (folder) => {
    changed.add(basename(folder));
    // Wait a moment, because editors write a file in several steps.
    setTimeout(update, 50);
  },
);

import { fileURLToPath } from 'node:url';
import { runnerImport } from 'vite';

const root = fileURLToPath(new URL('..', import.meta.url));

/**
 * Starts the development back-end with the built app.
 * @param {{ liveReload?: boolean }} [options]
 * @returns {Promise<import('../backend/backend').Backend>}
 */
export async function serveApp({ liveReload = false } = {}) {
  // Node cannot run TypeScript itself.
  /** @type {{ module: typeof import('../backend/backend') }} */
  const { module } = await runnerImport('./backend/backend.ts', { configFile: false, root });
  const port = Number(process.env.PORT || 8080);
  try {
    const folders = { appFolder: `${root}dist`, checksFolder: `${root}received` };
    return await module.startBackend({ ...folders, port, liveReload });
  } catch (error) {
    if (/** @type {NodeJS.ErrnoException} */ (error).code !== 'EADDRINUSE') throw error;
    console.error(`Port ${port} is taken: choose another one with PORT.`);
    process.exit(1);
  }
}

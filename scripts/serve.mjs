import { fileURLToPath } from 'node:url';
import { importTypeScript } from './importTypeScript.mjs';

const root = fileURLToPath(new URL('..', import.meta.url));

/**
 * Starts the development back-end with the built app.
 * @param {{ liveReload?: boolean }} [options]
 * @returns {Promise<import('../backend/backend').Backend>}
 */
export async function serveApp({ liveReload = false } = {}) {
  /** @type {typeof import('../backend/backend')} */
  const { startBackend } = await importTypeScript('backend/backend.ts');
  const port = Number(process.env.PORT || 8080);
  try {
    const folders = { appFolder: `${root}dist`, receivedFolder: `${root}received` };
    return await startBackend({ ...folders, port, liveReload });
  } catch (error) {
    if (/** @type {NodeJS.ErrnoException} */ (error).code !== 'EADDRINUSE') throw error;
    console.error(`Port ${port} is taken: choose another one with PORT.`);
    process.exit(1);
  }
}

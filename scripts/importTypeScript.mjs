import { fileURLToPath } from 'node:url';
import { runnerImport } from 'vite';

/**
 * Node cannot run TypeScript itself.
 * @template Module
 * @param {string} path from the folder of the project
 * @returns {Promise<Module>}
 */
export async function importTypeScript(path) {
  const root = fileURLToPath(new URL('..', import.meta.url));
  const { module } = await runnerImport(`./${path}`, { configFile: false, root });
  return /** @type {Module} */ (module);
}

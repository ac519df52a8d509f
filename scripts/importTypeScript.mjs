import { fileURLToPath } from 'node:url';
import { runnerImport } from 'vite';

/**
 * Imports a TypeScript module, which Node cannot do by itself.
 * @template Module
 * @param {string} path relative to the project folder
 * @returns {Promise<Module>}
 */
export async function importTypeScript(path) {
  const root = fileURLToPath(new URL('..', import.meta.url));
  const { module } = await runnerImport(`./${path}`, { configFile: false, root });
  return /** @type {Module} */ (module);
}

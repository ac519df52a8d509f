import { webcrypto } from 'node:crypto';
import { components } from 'knockout';
import { onTestFinished, vi } from 'vitest';
import { startBackend } from '../../../backend/backend';
import { createSqlitePlugin } from '../../../platform/testing/sqlite';
import { KillableRun } from '../../model/repository/testing/killableRun';

Object.defineProperty(globalThis, 'crypto', { value: webcrypto });

/**
 * Lets the app register its components again. A test starts the app several times, but `components` keeps those of
 * earlier starts.
 */
const { register } = components;
vi.spyOn(components, 'register').mockImplementation((name, config) => {
  components.unregister(name);
  register(name, config);
});

interface StartOptions {
  masterData?: object;
  settings?: Record<string, unknown>;
}

/** Starts a development back-end, and a device on which the app can be killed and started again. */
export async function startBackendAndDevice({ masterData, settings }: StartOptions = {}) {
  const backend = await startBackend({ appFolder: import.meta.dirname, log: () => undefined, open: true });
  onTestFinished(() => backend.close());
  const database = createSqlitePlugin();
  const startApp = async () => {
    vi.resetModules();
    const run = new KillableRun(database);
    const { startScreens } = await import('../groupage/testing/startScreens');
    return { run, ...(await startScreens(run.plugin, backend.url, masterData, settings)) };
  };
  return { backend, startApp };
}

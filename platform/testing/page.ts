import type { Page } from 'playwright-core';
import type { Mox } from '../../src/contracts/mox';
import type { Bridge } from '../bridge';
import type { TestPlugin } from './plugins';

declare global {
  interface Window {
    testPlugins?: Record<string, TestPlugin>;
  }
}

/** Runs in the page before its scripts. The test plugins are registered as soon as there is a bridge. */
function preparePage([name, answers]: [string, Record<string, unknown>]): void {
  const known = window.testPlugins;
  window.testPlugins = { ...known, [name]: { answers, calls: [], emit: () => undefined } };
  if (known) return;
  let bridge: Bridge | undefined;
  window.mox = Object.defineProperty({} as Mox, 'bridge', {
    get: () => bridge,
    set(created: Bridge) {
      bridge = created;
      for (const [native, plugin] of Object.entries(window.testPlugins!)) {
        bridge.registerPlugin(native, (emit) => {
          Object.assign(plugin, { emit });
          const answer = (operation: string) => (args: unknown) => {
            plugin.calls.push({ operation, args });
            return plugin.answers[operation];
          };
          return new Proxy({}, { get: (_, operation: string) => answer(operation) });
        });
      }
    },
  });
}

/**
 * Adds a plugin with these answers to a page that is opened afterwards. It replaces the plugin for browsers.
 *
 * @param answers the replies by native operation
 */
export async function addTestPlugin(page: Page, name: string, answers: Record<string, unknown> = {}) {
  await page.addInitScript(preparePage, [name, answers] as [string, Record<string, unknown>]);
  return {
    /** Returns all calls since the page was loaded. */
    calls: () => page.evaluate((native) => window.testPlugins![native]!.calls, name),
    emit: (eventName: string, record?: unknown) =>
      page.evaluate(([native, event, value]) => window.testPlugins![native]!.emit(event, value), [
        name,
        eventName,
        record,
      ] as [string, string, unknown]),
  };
}

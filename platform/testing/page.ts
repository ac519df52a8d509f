import type { Page } from 'playwright-core';
import type { Bridge } from '../bridge';
import type { TestPlugin } from './plugins';

type TestPlugins = Record<string, TestPlugin>;
type TestWindow = Window & { mox?: { bridge?: Bridge }; testPlugins?: TestPlugins };

/** Runs in the page before its scripts: the plugins register as soon as there is a bridge. */
function preparePage([name, answers]: [string, Record<string, unknown>]): void {
  const page = window as unknown as TestWindow;
  const known = page.testPlugins;
  page.testPlugins = { ...known, [name]: { answers, calls: [], emit: () => undefined } };
  if (known) return;
  let bridge: Bridge | undefined;
  const register = (name: string, plugin: TestPlugin) =>
    bridge?.registerPlugin(name, (emit) => {
      Object.assign(plugin, { emit });
      const answer = (operation: string) => (args: unknown) => {
        plugin.calls.push({ operation, args });
        return plugin.answers[operation];
      };
      return new Proxy({}, { get: (_, operation: string) => answer(operation) });
    });
  page.mox = Object.defineProperty({}, 'bridge', {
    get: () => bridge,
    set(created: Bridge) {
      bridge = created;
      for (const [name, plugin] of Object.entries(page.testPlugins!)) register(name, plugin);
    },
  });
}

/**
 * A plugin that does what the test says, in a page that is opened afterwards; it takes the place of the browser's
 * own. `answers` holds the replies by native operation.
 */
export async function addTestPlugin(page: Page, name: string, answers: Record<string, unknown> = {}) {
  await page.addInitScript(preparePage, [name, answers] as [string, Record<string, unknown>]);
  return {
    /** Every call since the page was loaded. */
    calls: (): Promise<TestPlugin['calls']> =>
      page.evaluate((name) => (window as unknown as TestWindow).testPlugins![name]!.calls, name),
    emit: (eventName: string, record?: unknown): Promise<void> =>
      page.evaluate(
        ([name, eventName, record]) =>
          (window as unknown as TestWindow).testPlugins![name as string]!.emit(eventName as string, record),
        [name, eventName, record],
      ),
  };
}

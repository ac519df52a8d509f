import {
  type ArgumentRecord,
  type Bridge,
  createBridge,
  type OperationCallback,
  type PluginFactory,
} from '../bridge';
import { createPlatform } from '../createPlatform';
import type { Platform } from '../plugins';

/**
 * The reply of each native operation, or a function that returns it or throws. Operations that are missing here reply
 * with undefined.
 */
export type Answers = Record<
  string,
  unknown | ((args: ArgumentRecord, callback?: OperationCallback) => unknown)
>;

type Writable<T> = { -readonly [Name in keyof T]: T[Name] };

/** A plugin with answers that the test defines. */
export interface TestPlugin {
  /** The test may change the answers at any time. */
  readonly answers: Answers;
  /** All calls so far, with the arguments that the native side has got. */
  readonly calls: { operation: string; args?: ArgumentRecord }[];
  emit(eventName: string, record?: unknown): void;
}

/** Registers a plugin with these answers. If `source` is a real plugin, its calls are listed as well. */
export function registerTestPlugin(
  bridge: Bridge,
  name: string,
  source: Answers | PluginFactory = {},
): TestPlugin {
  const plugin = { calls: [] } as unknown as Writable<TestPlugin>;
  bridge.registerPlugin(name, (emit) => {
    plugin.emit = emit;
    plugin.answers = typeof source === 'function' ? source(emit) : source;
    const answer = (operation: string) => (args: ArgumentRecord, callback?: OperationCallback) => {
      plugin.calls.push(args === undefined ? { operation } : { operation, args });
      const reply = plugin.answers[operation];
      return typeof reply === 'function' ? reply(args, callback) : reply;
    };
    return new Proxy({}, { get: (_, operation: string) => answer(operation) });
  });
  return plugin;
}

/**
 * Creates the platform object with test plugins, by their native names:
 * `createTestPlatform({ Battery: { getState: { plugged: 'usb' } } })`.
 */
export function createTestPlatform<Name extends string = never>(
  sources: Record<Name, Answers | PluginFactory> = {} as Record<Name, Answers>,
): { platform: Platform; plugins: Record<Name, TestPlugin> } {
  const bridge = createBridge();
  const plugins = {} as Record<Name, TestPlugin>;
  for (const name of Object.keys(sources) as Name[]) {
    plugins[name] = registerTestPlugin(bridge, name, sources[name]);
  }
  return { platform: createPlatform(bridge), plugins };
}

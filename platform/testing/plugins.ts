import {
  type ArgumentRecord,
  type Bridge,
  createBridge,
  type OperationCallback,
  type PluginFactory,
} from '../bridge';
import { createPlatform } from '../createPlatform';
import type { Platform } from '../plugins';

/** By native operation: the reply, or a function that makes it (or throws). Other operations reply with nothing. */
export type Answers = Record<
  string,
  unknown | ((args: ArgumentRecord, callback?: OperationCallback) => unknown)
>;

type Writable<T> = { -readonly [Name in keyof T]: T[Name] };

/** A plugin that does what the test says. */
export interface TestPlugin {
  /** May be changed at any time. */
  readonly answers: Answers;
  /** Every call so far, as it reached the native side. */
  readonly calls: { operation: string; args?: ArgumentRecord }[];
  emit(eventName: string, record?: unknown): void;
}

/** The answers may also come from a real plugin, whose calls are then listed too. */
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
 * The platform object with test plugins, by native name:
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

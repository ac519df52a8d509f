import { type ArgumentRecord, type Bridge, createBridge, type OperationCallback } from '../bridge';
import { createPlatform } from '../createPlatform';
import type { Platform } from '../plugins';

/** By native operation: the reply, or a function that makes it (or throws). Other operations reply with nothing. */
export type Answers = Record<
  string,
  unknown | ((args: ArgumentRecord, callback?: OperationCallback) => unknown)
>;

/** A plugin that does what the test says. */
export interface TestPlugin {
  /** May be changed at any time. */
  readonly answers: Answers;
  /** Every call so far, as it reached the native side. */
  readonly calls: { operation: string; args?: ArgumentRecord }[];
  emit(eventName: string, record?: unknown): void;
}

export function registerTestPlugin(bridge: Bridge, name: string, answers: Answers = {}): TestPlugin {
  const calls: TestPlugin['calls'] = [];
  let emit!: TestPlugin['emit'];
  const answer = (operation: string) => (args: ArgumentRecord, callback?: OperationCallback) => {
    calls.push(args === undefined ? { operation } : { operation, args });
    const reply = answers[operation];
    return typeof reply === 'function' ? reply(args, callback) : reply;
  };
  bridge.registerPlugin(name, (emitEvent) => {
    emit = emitEvent;
    return new Proxy({}, { get: (_, operation: string) => answer(operation) });
  });
  return { answers, calls, emit };
}

/**
 * The platform object with test plugins, by native name:
 * `createTestPlatform({ Battery: { getState: { plugged: 'usb' } } })`.
 */
export function createTestPlatform<Name extends string = never>(
  answers: Record<Name, Answers> = {} as Record<Name, Answers>,
): { platform: Platform; plugins: Record<Name, TestPlugin> } {
  const bridge = createBridge();
  const plugins = {} as Record<Name, TestPlugin>;
  for (const name of Object.keys(answers) as Name[]) {
    plugins[name] = registerTestPlugin(bridge, name, answers[name]);
  }
  return { platform: createPlatform(bridge), plugins };
}

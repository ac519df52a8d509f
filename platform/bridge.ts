/**
 * Connects the app with its plugins. On a phone, the native side provides another bridge instead. In browsers and
 * tests, plugins written in TypeScript register with this one.
 */

// biome-ignore lint/suspicious/noExplicitAny: argument records differ from operation to operation
export type ArgumentRecord = any;

/** Receives an answer of an operation. Some operations call it several times. */
export type OperationCallback = (data: unknown, error?: unknown) => void;

/** The operations of a plugin by name. Each takes at most one argument record. */
export type PluginOperations = Record<
  string,
  (args: ArgumentRecord, callback?: OperationCallback) => unknown
>;

/** Creates the operations of a plugin. `emit` sends an event to its listeners. */
export type PluginFactory = (emit: (eventName: string, record?: unknown) => void) => PluginOperations;

export interface ListenerHandle {
  remove(): Promise<void>;
}

/**
 * A plugin, as the platform script uses it. It must not have a member `then`, because a promise that resolves with the
 * plugin would call this member.
 */
export interface PluginHandle {
  call(operation: string, args?: ArgumentRecord): Promise<ArgumentRecord>;
  callWithCallback(operation: string, args: ArgumentRecord, callback: OperationCallback): void;
  addListener(eventName: string, listener: (record: ArgumentRecord) => void): Promise<ListenerHandle>;
}

/** The function through which all calls of plugins pass. The platform script may replace it. */
export type NativeCall = (
  plugin: string,
  operation: string,
  args?: ArgumentRecord,
  callback?: OperationCallback,
) => Promise<unknown>;

export interface Bridge {
  /** "web" in a browser. */
  platform: string;
  nativeCall: NativeCall;
  isPluginAvailable(name: string): boolean;
  /** @param standIns replacements for a missing plugin, by platform; each is created at the first call */
  getPlugin(name: string, standIns?: Record<string, PluginFactory>): PluginHandle;
  registerPlugin(name: string, factory: PluginFactory): void;
}

export function createBridge(platform = 'web'): Bridge {
  const plugins = new Map<string, PluginOperations>();
  const standIns = new Map<string, PluginOperations>();
  const listeners = new Map<string, Set<(record: unknown) => void>>();

  const listenersOf = (plugin: string, eventName: string) => {
    const key = `${plugin}/${eventName}`;
    const known = listeners.get(key) ?? new Set();
    listeners.set(key, known);
    return known;
  };

  const create = (name: string, factory: PluginFactory) =>
    factory((eventName, record) => {
      for (const listener of [...listenersOf(name, eventName)]) listener(record);
    });

  const bridge: Bridge = {
    platform,

    async nativeCall(plugin, operation, args, callback) {
      const run = (plugins.get(plugin) ?? standIns.get(plugin))?.[operation];
      if (!run) throw new Error(`${plugin}.${operation} is not implemented on ${bridge.platform}`);
      return run(args, callback);
    },

    isPluginAvailable: (name) => plugins.has(name),

    getPlugin(name, factories = {}) {
      const ensureOperations = () => {
        const factory = factories[bridge.platform];
        if (factory && !plugins.has(name) && !standIns.has(name)) standIns.set(name, create(name, factory));
      };
      return {
        async call(operation, args) {
          ensureOperations();
          return bridge.nativeCall(name, operation, args);
        },
        callWithCallback(operation, args, callback) {
          ensureOperations();
          bridge.nativeCall(name, operation, args, callback).catch((error) => callback(undefined, error));
        },
        async addListener(eventName, listener) {
          const own = (record: unknown) => listener(record);
          listenersOf(name, eventName).add(own);
          return {
            async remove() {
              listenersOf(name, eventName).delete(own);
            },
          };
        },
      };
    },

    registerPlugin(name, factory) {
      plugins.set(name, create(name, factory));
    },
  };
  return bridge;
}

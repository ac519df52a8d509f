/**
 * The bridge between the app and what lies outside the web view. On a phone a native bridge takes its place; in a
 * browser and in tests, plugins written in TypeScript register with this one.
 */

// biome-ignore lint/suspicious/noExplicitAny: argument records differ from operation to operation
export type ArgumentRecord = any;

/** Reports one answer of a callback operation; an operation may call it several times. */
export type OperationCallback = (data: unknown, error?: unknown) => void;

/** The operations of a plugin by name. Each takes at most one argument record. */
export type PluginOperations = Record<
  string,
  (args: ArgumentRecord, callback?: OperationCallback) => unknown
>;

/** Makes the operations of a plugin; `emit` sends an event to those who listen. */
export type PluginFactory = (emit: (eventName: string, record?: unknown) => void) => PluginOperations;

export interface ListenerHandle {
  remove(): Promise<void>;
}

/** One plugin as the platform script sees it. It has no member `then`, since promises resolve with it. */
export interface PluginHandle {
  call(operation: string, args?: ArgumentRecord): Promise<ArgumentRecord>;
  callWithCallback(operation: string, args: ArgumentRecord, callback: OperationCallback): void;
  addListener(eventName: string, listener: (record: ArgumentRecord) => void): Promise<ListenerHandle>;
}

/** The one entry through which every call passes; the platform script may replace it. */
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
  /** `implementations` stand in, by platform name, where the plugin itself is missing; made on first use. */
  getPlugin(name: string, implementations?: Record<string, () => PluginOperations>): PluginHandle;
  registerPlugin(name: string, factory: PluginFactory): void;
}

export function createBridge(platform = 'web'): Bridge {
  const plugins = new Map<string, PluginOperations>();
  const listeners = new Map<string, Set<(record: unknown) => void>>();

  const listenersOf = (plugin: string, eventName: string) => {
    const key = `${plugin}/${eventName}`;
    const known = listeners.get(key) ?? new Set();
    listeners.set(key, known);
    return known;
  };

  const bridge: Bridge = {
    platform,

    async nativeCall(plugin, operation, args, callback) {
      const run = plugins.get(plugin)?.[operation];
      if (!run)
        throw {
          message: `${plugin}.${operation} is not implemented on ${bridge.platform}`,
          code: 'UNIMPLEMENTED',
        };
      return run(args, callback);
    },

    isPluginAvailable: (name) => plugins.has(name),

    getPlugin(name, implementations = {}) {
      const ensureImplementation = () => {
        const create = implementations[bridge.platform];
        if (create && !plugins.has(name)) plugins.set(name, create());
      };
      return {
        async call(operation, args) {
          ensureImplementation();
          return bridge.nativeCall(name, operation, args);
        },
        callWithCallback(operation, args, callback) {
          ensureImplementation();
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
      const emit = (eventName: string, record?: unknown) => {
        for (const listener of [...listenersOf(name, eventName)]) listener(record);
      };
      plugins.set(name, factory(emit));
    },
  };
  return bridge;
}

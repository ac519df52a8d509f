import { PlatformError } from '../core/errors';

export { PlatformError };

/** Turns whatever a plugin rejected with into a `PlatformError`. */
export function throwPlatformError(reason: unknown): never {
  if (reason instanceof PlatformError) throw reason;
  if (typeof reason === 'string') throw new PlatformError(reason);
  const { message, code } = (reason ?? {}) as { message?: string; code?: unknown };
  throw message ? new PlatformError(message, code) : new PlatformError();
}

const isPromise = (value: unknown): value is PromiseLike<unknown> =>
  typeof (value as PromiseLike<unknown> | null | undefined)?.then === 'function';

/** Wraps a plugin, so that its promises reject with a `PlatformError`. A missing plugin stays missing. */
export function wrapPlugin<T extends object | null | undefined>(plugin: T): T {
  if (!plugin) return plugin;
  const wrappers = new Map<PropertyKey, unknown>();
  return new Proxy(plugin, {
    get(target, name) {
      if (wrappers.has(name)) return wrappers.get(name);
      const member: unknown = Reflect.get(target, name);
      if (typeof member !== 'function') return member;
      const wrapper = (...args: unknown[]): unknown => {
        const result: unknown = member.apply(target, args);
        return isPromise(result) ? result.then(undefined, throwPlatformError) : result;
      };
      wrappers.set(name, wrapper);
      return wrapper;
    },
  });
}

/** Every call of a plugin begins with this, so that a missing plugin is an expected error and no crash. */
export function requirePlugin<T>(plugin: T | null | undefined): Promise<T> {
  return plugin == null ? Promise.reject(new PlatformError('Plugin not available')) : Promise.resolve(plugin);
}

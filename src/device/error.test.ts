/*
 * Checks that wrapping a plugin changes only how its promises fail, and that a missing plugin
 * leads to a rejection.
 */
import { expect, test } from 'vitest';
import { PlatformError, requirePlugin, wrapPlugin } from './error';

// Each row holds a title, the reason of the rejection, and the expected message and code. With an
// empty message the code 7 is dropped too.
test.each([
  ['a text', 'busy', 'busy', undefined],
  ['an object with a code', { message: 'busy', code: 7 }, 'busy', 7],
  ['an object without a text', { message: '', code: 7 }, '', undefined],
  ['nothing', undefined, '', undefined],
])('a plugin that rejects with %s causes a PlatformError', async (_, reason, message, code) => {
  const plugin = wrapPlugin({ scan: () => Promise.reject(reason) });
  const error = await plugin.scan().catch((error: unknown) => error);
  expect(error).toBeInstanceOf(PlatformError);
  expect(error).toMatchObject({ message, code });
});

test('a wrapped plugin returns and throws the same as the plugin', () => {
  const plugin = wrapPlugin({
    count: 1,
    add(step: number) {
      if (step < 0) throw new RangeError('negative');
      // Works only if the wrapper passes the plugin as `this`: 1 + 2 must be visible as 3 through
      // the proxy.
      this.count += step;
      return this.count;
    },
  });
  expect(plugin.add(2)).toBe(3);
  expect(plugin.count).toBe(3);
  // Wrappers are cached by name, so repeated reads give the same function.
  expect(plugin.add).toBe(plugin.add);
  // An error thrown synchronously keeps its type; only rejections are converted.
  expect(() => plugin.add(-1)).toThrow(RangeError);
});

test('a call of a missing plugin rejects with a PlatformError', async () => {
  expect(wrapPlugin(null)).toBeNull();
  await expect(requirePlugin(undefined)).rejects.toThrow(new PlatformError('Plugin not available'));
});

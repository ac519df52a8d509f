/*
 * Checks how the platform object translates between the methods of the app and the records of the
 * plugins. `createTestPlatform` takes fixed replies or functions that act as operations. The test
 * plugins keep their calls, so that operation and arguments can be compared, and `emit` sends
 * events the other way.
 */
import { describe, expect, test, vi } from 'vitest';
import { wrapPlugin } from '../src/device/error';
import { createBridge } from './bridge';
import { createPlatform } from './createPlatform';
import { createTestPlatform, registerTestPlugin } from './testing/plugins';
import { wrappers } from './wrappers';

/**
 * Joined to one text, this also fixes the order of the entries. A new plugin needs its name at the
 * same place here as in `wrappers`.
 */
const entries =
  'app audio battery _bluetooth camera controlChannel device _dimensioning _ecmr file keyboard location _mdm ' +
  'navigation network nfc notification _overlay _payment _printer reporting scanner _serialPort speechToText ' +
  'sqlite store textToSpeech _transponder';

test('the platform object has all entries, and without plugins only `textToSpeech` has a value', () => {
  const { platform } = createTestPlatform();
  expect(Object.keys(platform).join(' ')).toBe(entries);
  // `createPlatform` gives this entry a browser version to fall back on, so it exists without a
  // native plugin.
  expect(Object.keys(platform).filter((entry) => platform[entry as keyof typeof platform])).toEqual([
    'textToSpeech',
  ]);
  expect([wrappers._mdm.name, wrappers.sqlite.name]).toEqual(['MdmPlugin', 'SQLitePlugin']);
});

describe('a wrapper', () => {
  // A plugin with an empty record is available but has no prepared reply, so its calls resolve
  // with undefined. The rows below share these plugins.
  const { platform, plugins } = createTestPlatform({
    App: {},
    Bluetooth: { getDeviceAddress: { address: '00:11' } },
    File: { readFile: { data: 'text' } },
    Keyboard: {},
    Mdm: {},
    TextToSpeech: {},
  });
  const { app, _bluetooth, file, keyboard, _mdm, textToSpeech } = platform;

  test.each([
    ['works without arguments', () => app?.getVersion(), plugins.App, 'getVersion', undefined, undefined],
    [
      'sends its arguments by name',
      () => _bluetooth?.startPairingWithDevice('00:11', '1234'),
      plugins.Bluetooth,
      'startPairingWithDevice',
      { address: '00:11', pin: '1234' },
      undefined,
    ],
    [
      'returns a member of the reply',
      () => _bluetooth?.getDeviceAddress(),
      plugins.Bluetooth,
      'getDeviceAddress',
      undefined,
      '00:11',
    ],
    [
      'sends the record of its caller',
      () => file?.readFile({ uri: 'file:///data/a', encoding: 'utf-8' }),
      plugins.File,
      'readFile',
      { uri: 'file:///data/a', encoding: 'utf-8' },
      'text',
    ],
    [
      'sends a selector with `setLanguage`',
      () => keyboard?.setSelector(null),
      plugins.Keyboard,
      'setLanguage',
      { selector: null },
      undefined,
    ],
    [
      'returns undefined if there is no reply',
      () => _mdm?.moveToOtherServer('https://host', true),
      plugins.Mdm,
      'moveToOtherServer',
      { backendUrl: 'https://host', testRun: true },
      undefined,
    ],
    [
      'sends the language of a text as `lang`',
      () => textToSpeech.speak({ text: 'Hello', language: 'en-GB' }),
      plugins.TextToSpeech,
      'speak',
      { text: 'Hello', lang: 'en-GB' },
      undefined,
    ],
  ])('%s', async (_, run, plugin, operation, args, reply) => {
    expect(await run()).toEqual(reply);
    // The call was awaited above, so the last one recorded belongs to this row.
    expect(plugin.calls.pop()).toEqual(args ? { operation, args } : { operation });
  });
});

test('a failure becomes a platform error with its message and code', async () => {
  const { platform } = createTestPlatform({
    Battery: {
      getState() {
        // A plain object and not an `Error`, because a plugin can reject with any value.
        throw { message: 'No battery', code: 7 };
      },
    },
  });
  await expect(wrapPlugin(platform.battery)?.getState()).rejects.toMatchObject({
    name: 'PlatformError',
    message: 'No battery',
    code: 7,
  });
});

test('events reach their listeners until they are removed', async () => {
  const { platform, plugins } = createTestPlatform({ Network: {} });
  const listener = vi.fn();
  const handle = await platform.network!.addListener('type', listener);
  plugins.Network.emit('type', { type: 'wifi' });
  // An event with another name must not reach the listener, nor one sent after `remove`. That
  // leaves the single "wifi" record.
  plugins.Network.emit('phone-state', {});
  await handle.remove();
  plugins.Network.emit('type', { type: 'none' });
  expect(listener.mock.calls).toEqual([[{ type: 'wifi' }]]);
});

test('a sound only gets its own "ended" events, and none after it was closed', async () => {
  const { platform, plugins } = createTestPlatform({ Audio: { open: { id: 5, duration: 2 } } });
  const sound = await platform.audio!.open('media/popup.mp3');
  const ended = vi.fn();
  // The name is ignored: a sound listens for "ended" whatever is passed here.
  await sound.addListener('whatever', ended);
  // Id 4 is another sound. The opened one has id 5, so only the next event counts, and its
  // listener gets no arguments.
  plugins.Audio.emit('ended', { id: 4 });
  plugins.Audio.emit('ended', { id: 5 });
  expect(ended.mock.calls).toEqual([[]]);
  await sound.close();
  plugins.Audio.emit('ended', { id: 5 });
  expect(ended).toHaveBeenCalledTimes(1);
  expect(plugins.Audio.calls.at(-1)).toEqual({ operation: 'close', args: { id: 5 } });
});

test('a call of the database can have several answers', async () => {
  const { platform } = createTestPlatform({
    SQLite: {
      // Calls back three times during a single call, so the bridge must keep the callback after
      // the first answer.
      execute(_: unknown, callback: (data: unknown, error?: unknown) => void) {
        callback({ results: [1] });
        callback({ results: [2] });
        callback(undefined, 'disk full');
      },
    },
  });
  const onResults = vi.fn();
  const onError = vi.fn();
  platform.sqlite?.execute({ name: 'app', mode: 0, statements: [], executions: [] }, onResults, onError);
  // There is no await before this, so all answers must have arrived when `execute` returns. The
  // wrapper has taken `results` out of each record, and the error went to the second listener.
  expect(onResults.mock.calls).toEqual([[[1]], [[2]]]);
  expect(onError.mock.calls).toEqual([['disk full']]);
});

// On iOS the arguments pass through JSON, which turns the date into a text and drops the function.
// On Android the record arrives as it is.
test.each([
  ['ios', { at: '2025-03-19T09:12:47.049Z' }],
  ['android', { at: new Date('2025-03-19T09:12:47.049Z'), skip: expect.any(Function) }],
])('on %s the native side gets %o', async (name, received) => {
  const bridge = createBridge(name);
  // Must be registered before `createPlatform`, which leaves the entry undefined if the plugin is
  // not available at that moment.
  const plugin = registerTestPlugin(bridge, 'Payment');
  const platform = createPlatform(bridge);
  await platform._payment?.sendRequest({ at: new Date('2025-03-19T09:12:47.049Z'), skip: () => 1 });
  const cycle: Record<string, unknown> = {};
  // A record that contains itself cannot become JSON. On iOS this takes the path where the copy
  // fails and the record itself is sent.
  cycle.self = cycle;
  await platform._payment?.sendRequest(cycle);
  expect(plugin.calls.map(({ args }) => args)).toEqual([received, cycle]);
});

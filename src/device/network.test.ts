import { afterEach, expect, test, vi } from 'vitest';
import { createTestPlatform } from '../../platform/testing/plugins';
import { Network } from './network';

afterEach(() => vi.unstubAllGlobals());

const webView = (onLine?: boolean, type?: string) => ({
  onLine,
  connection: Object.assign(new EventTarget(), { type }),
});

const describeState = (network: Network) => [
  network.isOnline(),
  network.getConnectionType(),
  network.getConnectionTypeString(),
];

test.each([
  ['none', [false, 'unknown', 'none']],
  ['cellular', [true, 'wwan', 'cellular']],
  ['vpn', [true, 'vpn', 'vpn']],
  ['satellite', [true, 'unknown', 'satellite']],
])('the connection type comes from the plugin: %s', async (type, state) => {
  vi.stubGlobal('navigator', webView(true, 'ethernet'));
  const network = new Network();
  await network.initialize(createTestPlatform({ Network: { getType: { type } } }).platform.network);
  expect(describeState(network)).toEqual(state);
});

test.each([
  [webView(true, '3g'), [true, 'wwan', '3g']],
  [webView(true, 'none'), [false, 'unknown', 'none']],
  [webView(true), [true, 'wwan', 'wwan']],
  [{ onLine: false }, [false, 'none', 'none']],
  [undefined, [true, 'unknown', 'unknown']],
])('without the plugin, the connection type comes from the web view: %j', async (navigator, state) => {
  vi.stubGlobal('navigator', navigator);
  const network = new Network();
  await network.initialize();
  expect(describeState(network)).toEqual(state);
});

test('listeners are called once for each change of the online flag or the type', async () => {
  const { platform, plugins } = createTestPlatform({ Network: { getType: { type: 'wifi' } } });
  const network = new Network();
  const listener = vi.fn(() => network.isOnline());
  network.addListener(listener);
  await network.initialize(platform.network);
  for (const type of ['wifi', 'cellular', 'none', 'none']) plugins.Network.emit('type', { type });
  expect(listener.mock.calls).toEqual([[true], [true], [false]]);
  expect(listener).toHaveLastReturnedWith(false);
});

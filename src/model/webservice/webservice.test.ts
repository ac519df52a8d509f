/*
 * Checks the web service against a simulated device and a local back-end. The first test follows
 * the address while Wi-Fi name and connection type change, the second follows the data lock. Both
 * use the same service instance, so state set in one test remains for the next.
 */
import { expect, test } from 'vitest';
import { createTestPlatform } from '../../../platform/testing/plugins';
import { Container } from '../../core/dependencyInjection';
import { Network } from '../../device/network';
import { WiFi } from '../../device/wifi';
import { MdSettings } from '../../masterData/mdSettings';
import { startTestBackend } from './testing/startTestBackend';
import { WebService } from './webservice';

const webService = Container.get(WebService);

test('the address of the back-end depends on the settings and the network in use', async () => {
  const wifi = (ssid: string) => ({ state: 'enabled', connection: { state: 'connected', ssid } });
  // The device starts on cellular, with Wi-Fi enabled but without a network name.
  const { platform, plugins } = createTestPlatform({
    Network: { getType: { type: 'cellular' }, getWifiState: { state: wifi(''), signalStrength: {} } },
  });
  await Container.get(Network).initialize(platform.network);
  await Container.get(WiFi).initialize(platform.network);
  webService.initialize('QORE', 'MorvellApp', 'U1');
  const hall = { ssid: 'Hall', backendUrl: 'https://hall' };
  const backendCommunication = { backendUrl: 'https://everywhere/services', wifi: { hall } };
  Container.get(MdSettings).setTemporarySettings({ core: { backendCommunication } });
  // The configured address has no slash at its end; the service adds one.
  expect(webService.getBackendUrl()).toBe('https://everywhere/services/');
  // The name of the Wi-Fi network alone changes nothing as long as the connection type is still
  // cellular.
  plugins.Network.emit('wifi-state', wifi('Hall'));
  expect(webService.getBackendUrl()).toBe('https://everywhere/services/');
  // Now type and name both match the entry `hall`, so its address replaces the general one.
  plugins.Network.emit('type', { type: 'wifi' });
  expect(webService.getBackendUrl()).toBe('https://hall/');
  // No entry has this name, so the general address applies again.
  plugins.Network.emit('wifi-state', wifi('Street'));
  expect(webService.getBackendUrl()).toBe('https://everywhere/services/');

  const backend = await startTestBackend();
  await webService.heartbeat();
  // The id comes from `initialize` above, and the network is the last type emitted.
  expect(backend.requests[0].parameters.RequestBasisData).toMatchObject({
    Device: { No: '', UniqueNo: 'U1', Type: 'QORE' },
    Network: 'wifi',
  });
});

test('the data lock is reported to the back-end although it is set', async () => {
  const backend = await startTestBackend();
  webService.setDataLock(true);
  await expect(webService.heartbeat()).rejects.toThrow('LOCKED_ERROR');
  await webService.sendDataLock('U1', '4711', true);
  // The list has a single entry: the heartbeat was refused on the device and never reached the
  // back-end, while `sendDataLock` passed in spite of the lock.
  expect(backend.requests.map(({ parameters }) => parameters.Reqdata)).toEqual([
    { Device: { No: '4711', UniqueNo: 'U1', Type: 'QORE' }, Lock: true },
  ]);
  // Without this, the shared service would stay locked and the next heartbeat would be rejected
  // too.
  webService.setDataLock(false);
  await webService.heartbeat();
});

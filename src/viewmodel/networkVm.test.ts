import { expect, test, vi } from 'vitest';
import { createTestPlatform } from '../../platform/testing/plugins';
import { Channel } from '../application/controlChannelLogic';
import { provideServices } from '../application/providedServices';
import { Container } from '../core/dependencyInjection';
import { Network } from '../device/network';
import { Phone } from '../device/phone';
import { NetworkVm } from './networkVm';

provideServices();

test('the connection state depends on the network and the control channel', async () => {
  const { platform, plugins } = createTestPlatform({ Network: {} });
  await Container.get(Network).initialize(platform.network);
  plugins.Network.emit('type', { type: 'wifi' });
  const subscriptions: { dispose(): void }[] = [];
  const vm = new NetworkVm({ subscriptions });
  const isAvailable = vi.spyOn(Container.get(Channel), 'isAvailable').mockReturnValue(false);
  expect([vm.connectionState(), vm.name()]).toEqual(['connected', 'wifi']);
  isAvailable.mockReturnValue(true);
  vm.isConnected(true);
  expect(vm.connectionState()).toBe('connected');
  vm.isConnected(false);
  expect(vm.connectionState()).toBe('online');
  plugins.Network.emit('type', { type: 'none' });
  expect([vm.connectionState(), vm.isOnline()]).toEqual(['offline', false]);

  for (const subscription of subscriptions) subscription.dispose();
  plugins.Network.emit('type', { type: 'wifi' });
  expect(vm.isOnline()).toBe(false);
});

test('the state of the phone is unknown at first, and is then shown in words', async () => {
  const vm = new NetworkVm({ subscriptions: [] });
  const shown = () => [vm.phoneAirplaneModeState(), vm.phoneSimStateText(), vm.phoneServiceStateText()];
  expect(shown()).toEqual([false, 'unknown', 'unknown']);
  const state = {
    airplaneMode: true,
    sim: { state: 'pin-required' },
    service: { state: 'emergency-only' },
    connection: {},
  };
  const { platform } = createTestPlatform({
    Network: { getPhoneState: { state, signalStrength: { level: 3 } } },
  });
  await Container.get(Phone).initialize(platform.network);
  expect(shown()).toEqual([true, 'pin required', 'emergency only']);
  expect(vm.phoneSignalStrength()).toBe(3);
});

import { expect, test, vi } from 'vitest';
import { createTestPlatform } from '../../platform/testing/plugins';
import { Container } from '../core/dependencyInjection';
import { Bluetooth } from './bluetooth';
import { ConnectState, PowerState } from './bluetooth/peers';
import { Reporting } from './reporting';

const report = vi.spyOn(Container.get(Reporting), 'report').mockReturnValue();

function start() {
  const { platform, plugins } = createTestPlatform({
    Bluetooth: { getDeviceAddress: { address: '00:11' }, getDeviceName: { name: 'Lorry 7' } },
  });
  const bluetooth = new Bluetooth();
  bluetooth.initialize(platform._bluetooth);
  return { bluetooth, plugin: plugins.Bluetooth };
}

test('listeners are called after the getters have the new power state', () => {
  const { bluetooth, plugin } = start();
  expect(bluetooth.powerStateToText(bluetooth.getPowerState())).toBe('unknown');
  const onPower = vi.fn(() => bluetooth.getPowerState());
  const onScanMode = vi.fn();
  bluetooth.addPowerStateChangedListener(onPower);
  bluetooth.addScanModeChangedListener(onScanMode);
  plugin.emit('adapterState', { previous: 3, current: 3, address: '22:33' });
  plugin.emit('adapterState', { previous: 3, current: 3, previousScanMode: 20, currentScanMode: 21 });
  plugin.emit('adapterState', { previous: 3, current: 1 });
  expect(onPower.mock.calls).toEqual([
    [3, '22:33'],
    [1, '22:33'],
  ]);
  expect(onPower.mock.results.map(({ value }) => value)).toEqual([3, 1]);
  expect(onScanMode.mock.calls).toEqual([[21]]);
});

test('the adapter is only switched on if it is off, and off if it is on', async () => {
  const { bluetooth, plugin } = start();
  const switched = () =>
    plugin.calls
      .splice(0)
      .flatMap(({ operation, args }) => (operation === 'setAdapterEnabled' ? args.enabled : []));
  bluetooth.turnOn();
  expect(switched()).toEqual([true]);
  plugin.emit('adapterState', { previous: 2, current: PowerState.On });
  bluetooth.turnOn();
  bluetooth.turnOff();
  expect(switched()).toEqual([false]);
});

test('listeners get the data of the box until they are removed', () => {
  const { bluetooth, plugin } = start();
  const tell = () => {
    plugin.emit('dravikTruckInfo', { vin: 'VIN1', vrn: 'V1' });
    plugin.emit('dravikEisData', { tachotime: 1, workingstate: 3 });
    const event = { type: 6, source: 0, period: 0, timestamp: 1, duration: 2, idtimestamp: 1, idcounter: 1 };
    plugin.emit('dravikEisEventData', event);
  };
  const listener = vi.fn();
  bluetooth.addTruckDataAvailableListener(listener);
  bluetooth.addEisChannelDataListener(listener);
  bluetooth.addEisEventDataListener(listener);
  tell();
  expect(listener).toHaveBeenCalledTimes(3);
  bluetooth.removeTruckDataAvailableListener(listener);
  bluetooth.removeEisChannelDataListener(listener);
  bluetooth.removeEisEventDataListener(listener);
  tell();
  expect(listener).toHaveBeenCalledTimes(3);
});

test('the back-end gets the state of each device, but no PIN', async () => {
  const { bluetooth, plugin } = start();
  await expect.poll(() => bluetooth.getOwnDeviceName()).toBe('Lorry 7');
  const nothing = { DeviceName: '', DeviceAddress: '', PairingPin: '' };
  const never = { IsActivated: false, ConnectState: -1 };
  expect(bluetooth.getBluetoothInformations()).toEqual({
    PowerState: 'unknown',
    DeviceName: 'Lorry 7',
    Dravik: {
      Param: { ...nothing, Modes: 0, EisChannelRate: 0 },
      States: {
        ...never,
        DeviceName: '',
        DeviceAddress: '',
        HardwareId: 0,
        SoftwareVersion: '',
        AvailableChannels: 0,
        EisChannelDataCurrent: false,
        LastEisChannelDataTime: '',
      },
    },
    Pellux: { Param: nothing, States: never },
    Headset: {
      Param: nothing,
      States: { ...never, DeviceName: '', DeviceAddress: '', AudioConnectionState: -1 },
    },
  });

  plugin.emit('adapterState', { previous: 2, current: PowerState.On });
  const { dravik } = bluetooth.peers;
  Object.assign(dravik, { isActivated: true, connectState: ConnectState.Connected, deviceName: 'Box 1' });
  Object.assign(dravik.param, { deviceName: 'Box', pairingPin: '4711' });
  const { Param, States } = bluetooth.getBluetoothInformations().Dravik;
  expect([Param.PairingPin, States.DeviceName]).toEqual(['****', 'Box 1']);
  expect([bluetooth.isDravikConnected(), bluetooth.isHeadsetConnected()]).toEqual([1, -1]);
  expect(JSON.stringify([bluetooth.getBluetoothInformations(), report.mock.calls])).not.toContain('4711');
});

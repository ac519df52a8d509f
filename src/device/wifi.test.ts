/*
 * Runs the Wi-Fi class against a test platform whose plugin returns a fixed first state, and
 * records in one list what the listeners receive. Both tests use the same set-up, which subscribes
 * before initialize, so that the events of the first read are in the list too.
 */
import { expect, test, vi } from 'vitest';
import { createTestPlatform } from '../../platform/testing/plugins';
import { Container } from '../core/dependencyInjection';
import { Reporting } from './reporting';
import { WiFi } from './wifi';

const connection = {
  state: 'connected',
  ssid: 'Depot 7',
  bssid: '02:00:00:00:00:07',
  ipAddress: '10.0.0.7',
  netmask: '255.0.0.0',
  gwAddress: '10.0.0.1',
  dns1Address: '10.0.0.2',
  dns2Address: '',
};

async function start() {
  const report = vi.spyOn(Container.get(Reporting), 'report').mockReturnValue();
  const first = {
    state: { state: 'enabled', apState: 'disabled', connection },
    signalStrength: { level: 3, speed: 54 },
  };
  const { platform, plugins } = createTestPlatform({ Network: { getWifiState: first } });
  const wifi = new WiFi();
  const events: unknown[] = [];
  wifi.onWifiStateChanged((state) => events.push(['state', state, wifi.getState()]));
  wifi.onWifiApStateChanged((state) => events.push(['access point', state]));
  wifi.onConnectionChanged(({ dns2Address }) => events.push(['connection', dns2Address]));
  wifi.onSignalStrengthChanged(({ level }) => events.push(['signal', level]));
  await wifi.initialize(platform.network);
  return { wifi, events, report, emit: plugins.Network.emit, first };
}

test('the state is read once, and only changes are reported', async () => {
  const { wifi, events, emit, first } = await start();
  expect([wifi.getConnectionSsid(), wifi.getSignalStrength()]).toEqual(['Depot 7', 3]);
  // splice empties the list, so that the next check sees just the later events.
  expect(events.splice(0)).toEqual([
    ['state', 'enabled', 'enabled'],
    ['access point', 'disabled'],
    ['connection', ''],
    ['signal', 3],
  ]);
  emit('wifi-state', first.state);
  // Differs from the first state in one address alone, which is enough for a connection event.
  emit('wifi-state', { ...first.state, connection: { ...connection, dns2Address: '10.0.0.3' } });
  emit('wifi-signal-strength', first.signalStrength);
  expect(events).toEqual([
    ['connection', '10.0.0.3'],
    ['signal', 3],
  ]);
});

test('the steps between on and off are logged as details', async () => {
  const { report, emit, first } = await start();
  // Drops the calls made during initialize, which would otherwise come first in the list of
  // levels.
  report.mockClear();
  for (const state of ['disabling', 'disabled', 'enabling', 'enabled'])
    emit('wifi-state', { ...first.state, state });
  // Level 4 belongs to the steps that leave or reach "enabled", level 1 to the two between them.
  expect(report.mock.calls.map(([level]) => level)).toEqual([4, 1, 1, 4]);
});

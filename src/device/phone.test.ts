/*
 * Checks which listeners `Phone` calls for a reading or an event, and what its getters return when
 * the reading fails. `start` builds a phone on a test platform, records the names of the events it
 * emits, and returns `emit` to play the part of the plugin. `takeEvents` empties the record, so an
 * expectation covers only what happened since the previous one.
 */
import { expect, test, vi } from 'vitest';
import { createTestPlatform } from '../../platform/testing/plugins';
import { Container } from '../core/dependencyInjection';
import { Phone } from './phone';
import { Reporting } from './reporting';

const state = {
  airplaneMode: false,
  mobileData: true,
  dataRoaming: false,
  sim: { state: 'ready', operatorId: '26201', operatorName: 'One' },
  service: {
    state: 'in-service',
    operatorId: '26201',
    operatorName: 'One',
    roaming: false,
    manualSelection: false,
  },
  connection: {
    state: 'connected',
    networkType: 'LTE',
    networkApn: 'internet',
    ipAddress: '10.0.0.2',
    gwAddress: '10.0.0.1',
    dns1Address: '',
    dns2Address: '',
  },
};

/**
 * In the order in which the first reading emits them, because the first expectation compares the
 * whole list.
 */
const events = [
  'onAirplaneModeEnabledChanged',
  'onMobileDataEnabledChanged',
  'onDataRoamingEnabledChanged',
  'onSimChanged',
  'onServiceChanged',
  'onConnectionChanged',
  'onSignalStrengthChanged',
] as const;

async function start() {
  const report = vi.spyOn(Container.get(Reporting), 'report').mockReturnValue();
  const { platform, plugins } = createTestPlatform({
    Network: { getPhoneState: { state, signalStrength: { level: 17 } } },
  });
  const phone = new Phone();
  const heard: string[] = [];
  // The listeners must be added before `initialize`, which already emits the events of the first
  // reading.
  for (const event of events) phone[event].on(() => heard.push(event));
  await phone.initialize(platform.network);
  return { phone, emit: plugins.Network.emit, takeEvents: () => heard.splice(0), report };
}

test('only the listeners of changed values are called', async () => {
  const { phone, emit, takeEvents, report } = await start();
  expect(takeEvents()).toEqual(events);
  expect([phone.isRoamingEnabled(), phone.getSignalStrength()]).toEqual([false, 17]);

  // The clone is equal but not identical, so this would fail if `Phone` compared objects by
  // identity.
  emit('phone-state', structuredClone(state));
  expect(takeEvents()).toEqual([]);
  // The signal strength is not compared with the last one, so the same 17 is emitted again.
  emit('phone-signal-strength', { level: 17 });
  expect(takeEvents()).toEqual(['onSignalStrengthChanged']);

  const flying = { ...state, airplaneMode: true, sim: { ...state.sim, state: 'absent' } };
  emit('phone-state', flying);
  expect(takeEvents()).toEqual(['onAirplaneModeEnabledChanged', 'onSimChanged']);

  report.mockClear();
  // Against `flying` only the operator name differs, which lowers the log level to 1.
  emit('phone-state', { ...flying, service: { ...state.service, operatorName: 'Two' } });
  expect(takeEvents()).toEqual(['onServiceChanged']);
  expect(report.mock.calls.map(([level, , , , text]) => [level, text])).toEqual([
    [1, 'WWAN service state changed'],
  ]);
});

test('the state is unknown while the phone cannot be read', async () => {
  const { platform } = createTestPlatform({
    Network: {
      getPhoneState() {
        throw { message: 'no permission' };
      },
    },
  });
  const phone = new Phone();
  await phone.initialize(platform.network);
  // The failed reading is swallowed, and the getters still return the initial values of the
  // fields.
  expect([phone.isMobileDataEnabled(), phone.getServiceState(), phone.getSignalStrength()]).toEqual([
    null,
    'unknown',
    -1,
  ]);
});

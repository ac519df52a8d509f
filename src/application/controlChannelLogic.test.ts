/*
 * Checks how the channel turns settings, registration and language into a configuration for the
 * ControlChannel plugin, and how it passes on the messages and states that the plugin emits.
 * Registration, language and model are replaced by small objects, and the tests fire their signals
 * by hand. Each test builds its own channel with start, but the settings, deviceNo and the spy on
 * report are shared, so they are set again before each test. Configurations arrive asynchronously,
 * so the tests wait a turn before they look at them.
 */
import i18next from 'i18next';
import { beforeEach, expect, test, vi } from 'vitest';
import { createTestPlatform } from '../../platform/testing/plugins';
import { LanguageModule } from '../contracts/languageModule';
import { Model } from '../contracts/model';
import { Registration, type RegistrationChanges } from '../contracts/registration';
import { Container } from '../core/dependencyInjection';
import { Signal } from '../core/signal';
import { ControlChannel } from '../device/controlChannel';
import { Reporting } from '../device/reporting';
import { MdSettings } from '../masterData/mdSettings';
import { Channel } from './controlChannelLogic';

const registrationChangedEvent = new Signal<[RegistrationChanges, unknown]>();
const languageChanged = new Signal<[string]>();
/**
 * getDeviceId reads this at each call, so a test changes the device number by assigning it.
 */
let deviceNo = '4711';
Container.provide(Registration, () => ({
  getDeviceId: () => deviceNo,
  getVehicleNo: () => '',
  getBranch: () => '',
  getRegistrationId: () => 0,
  registrationChangedEvent,
}));
Container.provide(LanguageModule, () => ({ addListener: languageChanged.add }) as unknown as LanguageModule);
// In a JWK of type EC, d is the private part. Its text is easy to search for in the log.
Container.provide(Model, () => ({ getWebserviceJWK: () => ({ kty: 'EC', d: 'secret' }) }) as Model);

const settings = Container.get(MdSettings);
const setBackend = (backendUrl: string, wifi: object | null = {}) =>
  settings.setTemporarySettings({ core: { backendCommunication: { backendUrl, wifi } } });
const report = vi.spyOn(Container.get(Reporting), 'report').mockReturnValue();

beforeEach(() => {
  deviceNo = '4711';
  setBackend('https://host/DataServices/');
  report.mockClear();
});

/**
 * A timeout runs after the promise callbacks that are already queued.
 */
const nextTurn = () => new Promise((resolve) => setTimeout(resolve));

async function start() {
  const { platform, plugins } = createTestPlatform({
    ControlChannel: { getState: { state: 'disconnected', webSocketUrl: '', hostAddress: '' } },
  });
  Container.provide(ControlChannel, () => new ControlChannel());
  Container.get(ControlChannel).initialize(platform.controlChannel);
  const channel = new Channel();
  channel.initialize('QORE');
  channel.start();
  await nextTurn();
  const { calls, answers, emit } = plugins.ControlChannel;
  /** Returns the configurations that the plugin got since the last call. */
  const takeConfigurations = async () => {
    await nextTurn();
    // splice takes the calls out of the record, and operations other than configure are dropped.
    return calls.splice(0).flatMap(({ operation, args }) => (operation === 'configure' ? [args] : []));
  };
  return { channel, answers, emit, takeConfigurations };
}

test('the channel gets the address of the back-end, and further addresses for Wi-Fi networks', async () => {
  const { takeConfigurations } = await start();
  // https becomes wss, and the name given to initialize goes into the path. The translations are
  // empty because i18next is not initialized before the next test.
  expect(await takeConfigurations()).toEqual([
    {
      servers: [{ mode: 'webSocket', webSocketUrl: 'wss://host/DataServices/QORE/ws/controlChannel' }],
      jwk: { kty: 'EC', d: 'secret' },
      uniqueDeviceNo: '',
      deviceNo: '4711',
      translations: {},
    },
  ]);
  expect(JSON.stringify(report.mock.calls)).not.toContain('secret');

  // The address of the group itself is for Wi-Fi networks of any name. The entries "two" without
  // an address and "three" without an ssid are left out, but the main server stays first even with
  // an empty address.
  setBackend('', {
    backendUrl: 'http://depot',
    one: { ssid: 'Hall 1', backendUrl: 'wss://hall/' },
    two: { ssid: 'Hall 2', backendUrl: '' },
    three: { backendUrl: 'https://nowhere/' },
  });
  const [{ servers }] = await takeConfigurations();
  const path = 'QORE/ws/controlChannel';
  expect(servers).toEqual([
    { mode: 'webSocket', webSocketUrl: '' },
    { mode: 'webSocket', networkType: 'wifi', webSocketUrl: `ws://depot/${path}` },
    { mode: 'webSocket', networkType: 'wifi', networkName: 'Hall 1', webSocketUrl: `wss://hall/${path}` },
  ]);

  // toMatchObject also compares the length of arrays, so this proves that no Wi-Fi server is left.
  setBackend('https://host', null);
  expect(await takeConfigurations()).toMatchObject([{ servers: [{ webSocketUrl: `wss://host/${path}` }] }]);
});

test('a changed configuration is sent once, and sent again if that has failed', async () => {
  const { answers, takeConfigurations } = await start();
  await takeConfigurations();
  // The event announces a change, but the values are the same, so nothing may be sent.
  registrationChangedEvent.dispatch({}, {});
  expect(await takeConfigurations()).toEqual([]);

  answers.configure = () => {
    throw { message: 'busy' };
  };
  deviceNo = '4712';
  registrationChangedEvent.dispatch({}, {});
  expect(await takeConfigurations()).toHaveLength(1);
  answers.configure = undefined;
  // The settings end up as before, but 4712 has not been delivered yet, so it has to be sent now.
  // Both steps can cause a configuration, so only the last one is checked.
  settings.revertTemporarySettings();
  setBackend('https://host/DataServices/');
  expect((await takeConfigurations()).at(-1)).toMatchObject({ deviceNo: '4712' });

  const notifications = { ORDER: { title: 'New order' } };
  await i18next.init({
    lng: 'en',
    resources: { en: { translation: { controlChannel: { notifications } } } },
  });
  languageChanged.dispatch('en');
  expect(await takeConfigurations()).toMatchObject([{ translations: notifications }]);
});

// JSON text is parsed, and other text is passed on as it is. Objects inherit the name
// "constructor", so a careless lookup would find it; it has to count as unknown, which is logged
// but not dispatched.
test.each([
  ['ORDER', '{"tour":7}', ['orderdata', { tour: 7 }], 2],
  ['DEBUG', 'no JSON', ['debug', 'no JSON'], 2],
  ['DATA_LOCK', undefined, ['dataLock', undefined], 2],
  ['constructor', {}, undefined, 1],
  [undefined, {}, undefined, 0],
])('the push %s is passed on if it is known', async (RecType, RecData, dispatched, logRecords) => {
  const { channel, emit } = await start();
  const listener = vi.fn();
  channel.event.add(listener);
  report.mockClear();
  emit('message', { RecType, RecData });
  // Without a dispatch, calls[0] is undefined, as the last two rows expect.
  expect(listener.mock.calls[0]).toEqual(dispatched);
  expect(report).toHaveBeenCalledTimes(logRecords);
});

test('listeners are called for each change of the connection until the channel is stopped', async () => {
  const { channel, emit } = await start();
  const listener = vi.fn();
  channel.addConnectListener(listener);
  const state = { state: 'connected', webSocketUrl: 'wss://host/', hostAddress: '10.0.0.1' };
  emit('state', state);
  emit('state', state);
  emit('state', { ...state, hostAddress: '10.0.0.2' });
  // Three events make two calls: the repeated state is dropped, but a new host address counts as a
  // change.
  expect(listener.mock.calls).toEqual([[true], [true]]);
  expect([channel.isConnected(), channel.getServerIpAddress()]).toEqual([true, '10.0.0.2']);

  Container.get(ControlChannel).stop();
  await nextTurn();
  emit('state', { ...state, state: 'disconnected' });
  // The state after the stop no longer arrives, so the last known one remains.
  expect(channel.isConnected()).toBe(true);
});

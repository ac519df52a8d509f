/*
 * Checks which back-end address, timeouts and data lock windows result from given settings, and
 * which address is derived from the page's own. The settings tests lay a backendCommunication
 * group over the one MdSettings instance that they share, then compare four values from
 * findConnectionSettings. That group has to be reverted after each test, or it would leak into the
 * next.
 */
import { afterEach, expect, test } from 'vitest';
import { Container } from '../../core/dependencyInjection';
import { MdSettings } from '../../masterData/mdSettings';
import { deployment } from '../../settings/deployment';
import { findConnectionSettings } from './connectionSettings';
import { deriveBackendUrl } from './derivedBackendUrl';

const mdSettings = Container.get(MdSettings);
afterEach(() => mdSettings.revertTemporarySettings());

function find(backendCommunication: unknown, wifi?: { ssid: string }) {
  mdSettings.setTemporarySettings({ core: { backendCommunication } });
  const settings = findConnectionSettings(mdSettings, wifi);
  const { backendUrl, requestTimeout, requestTimeoutOffset, dataLockParams } = settings;
  return [backendUrl, requestTimeout, requestTimeoutOffset, dataLockParams];
}

const WINDOW = [60, 10];
const anyWifi = { backendUrl: 'https://wifi', requestTimeout: 30, dataLockParams: [WINDOW] };
/**
 * A timeout of 0 counts as missing, so this network gets the 30 seconds of anyWifi.
 */
const hall = { ssid: 'Hall', backendUrl: 'https://hall/', requestTimeout: 0 };

test.each([
  ['no Wi-Fi', undefined, ['https://everywhere/', 240, 60, []]],
  ['Wi-Fi without a network', { ssid: '' }, ['https://wifi/', 30, 60, [WINDOW]]],
  ['an unknown Wi-Fi network', { ssid: 'Street' }, ['https://wifi/', 30, 60, [WINDOW]]],
  ['a Wi-Fi network with settings', { ssid: 'Hall' }, ['https://hall/', 30, 60, [WINDOW]]],
  ['a Wi-Fi network without settings', { ssid: 'Yard' }, ['https://wifi/', 30, 60, [WINDOW]]],
])('the settings of the connection in use are applied: %s', (_, wifi, expected) => {
  // Two entries have the name Hall, and the first one wins. Yard has only a name, so its address,
  // timeout and windows come from anyWifi, and its offset of 60 from the general settings.
  const networks = { hall, other: { ...hall, backendUrl: 'https://second/' }, yard: { ssid: 'Yard' } };
  const general = { backendUrl: 'https://everywhere/', wifi: { ...anyWifi, ...networks } };
  expect(find(general, wifi)).toEqual(expected);
});

const usual = [deployment.backendUrl, 240, 60, []];

// Unusable numbers do not bring back the usual 240 and 60: they end as 120 and 0, the last resort
// in findConnectionSettings.
test.each([
  ['no group', null, usual],
  ['no address', { backendUrl: { url: 'https://a/' }, wifi: 'no' }, usual],
  ['an address with blanks', { backendUrl: ' https://a ' }, ['https://a/', 240, 60, []]],
  ['an empty address', { backendUrl: '' }, ['', 240, 60, []]],
  ['a pair instead of a list of pairs', { dataLockParams: [60, 1000] }, usual],
  [
    'a pair among others',
    { dataLockParams: ['60', null, [60, 0], [60, 1000]] },
    [...usual.slice(0, 3), [[60, 1000]]],
  ],
  ['no numbers', { requestTimeout: 'long', requestTimeoutOffset: null }, [deployment.backendUrl, 120, 0, []]],
])('the device reaches its back-end even with invalid settings: %s', (_, backendCommunication, expected) => {
  expect(find(backendCommunication)).toEqual(expected);
  // Without usable Wi-Fi settings, being on a named network must change nothing.
  expect(find(backendCommunication, { ssid: 'Hall' })).toEqual(expected);
});

// In the first row, /app/web/1.20.3/index.html loses the file, the version folder and one more
// folder, which leaves /app.
test.each([
  ['SMART', 'https://host:8443/app/web/1.20.3/index.html', 'https://host:8443/app/DataServices/'],
  ['SMART', 'https://host/index.html', 'https://host/DataServices/'],
  ['LIVECONFIG', 'https://host/a/tools/editor/index.html', 'https://host/a/DataServices/'],
  ['LIVECONFIG', 'http://host/a/DataServices/LiveConfig/b/c/d/2.0/', 'http://host/a/DataServices/'],
  ['SMART', 'file:///app/index.html', undefined],
  ['VEHICLECHECK', 'https://host/app/index.html', undefined],
] as const)('a %s app at %s finds the back-end that serves it, if any', (type, address, expected) => {
  expect(deriveBackendUrl(type, new URL(address) as unknown as Location)).toBe(expected);
});

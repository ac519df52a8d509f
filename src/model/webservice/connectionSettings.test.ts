import { expect, test } from 'vitest';
import { findConnectionSettings } from './connectionSettings';
import { deriveBackendUrl } from './derivedBackendUrl';

const general = {
  backendUrl: 'https://everywhere/',
  dataLockParams: [],
  requestTimeout: 240,
  requestTimeoutOffset: 60,
};
const anyWifi = { backendUrl: 'https://wifi/', requestTimeout: 30, dataLockParams: [[60, 10]] };
const hall = { ssid: 'Hall', backendUrl: 'https://hall/', requestTimeout: 0 };

test.each([
  ['another connection', undefined, ['https://everywhere/', 240, 0]],
  ['no network yet', { ssid: '' }, ['https://wifi/', 30, 1]],
  ['an unknown network', { ssid: 'Street' }, ['https://wifi/', 30, 1]],
  ['its own network', { ssid: 'Hall' }, ['https://hall/', 30, 1]],
  ['a network that sets nothing', { ssid: 'Yard' }, ['https://wifi/', 30, 1]],
])('how the back-end is reached: %s', (_, wifi, expected) => {
  const networks = { hall, other: { ...hall, backendUrl: 'https://second/' }, yard: { ssid: 'Yard' } };
  const settings = findConnectionSettings({ ...general, wifi: { ...anyWifi, ...networks } }, wifi);
  expect([settings.backendUrl, settings.requestTimeout, settings.dataLockParams.length]).toEqual(expected);
  expect(settings.requestTimeoutOffset).toBe(60);
});

test('without settings a request has two minutes', () => {
  expect(findConnectionSettings(undefined, { ssid: '' })).toEqual({
    backendUrl: '',
    dataLockParams: [],
    requestTimeout: 120,
    requestTimeoutOffset: 0,
  });
});

test.each([
  ['SMART', 'https://host:8443/app/web/1.20.3/index.html', 'https://host:8443/app/DataServices/'],
  ['SMART', 'https://host/index.html', 'https://host/DataServices/'],
  ['LIVECONFIG', 'https://host/a/tools/editor/index.html', 'https://host/a/DataServices/'],
  ['LIVECONFIG', 'http://host/a/DataServices/LiveConfig/b/c/d/2.0/', 'http://host/a/DataServices/'],
  ['SMART', 'file:///app/index.html', undefined],
  ['VEHICLECHECK', 'https://host/app/index.html', undefined],
] as const)('%s served from %s', (type, address, expected) => {
  expect(deriveBackendUrl(type, new URL(address) as unknown as Location)).toBe(expected);
});

/*
 * Checks how key and token get from the page's address to the key store, with a simulated page and
 * a key store in memory. Each test starts with both secrets in the address and an empty store.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createMemoryKeyStore } from '../../../../platform/testing/keyStore';
import { mox } from '../../../contracts/mox';
import { ECDSA } from './crypto';
import { DEVICE_KEY, startSecrets } from './startSecrets';

/**
 * Not a complete key, which is enough here because the text is moved without being parsed.
 */
const JWK = '{"kty":"EC"}';
const ADDRESS = `https://app/index.html?deviceNo=4711&jwk=${encodeURIComponent(JWK)}&stagingToken=T1#x`;
const page = { href: '' };

beforeEach(() => {
  page.href = ADDRESS;
  vi.stubGlobal('location', page);
  vi.stubGlobal('history', {
    state: null,
    // Writes to the same object that stands for `location`, so that the next call sees the cleaned
    // address.
    replaceState: (_state: unknown, _title: string, url: string) => {
      page.href = url;
    },
  });
  mox.keyStore = createMemoryKeyStore();
});
afterEach(() => vi.unstubAllGlobals());

test('key and token are moved from the address to the key store, and kept until they are used', async () => {
  await startSecrets.takeFromAddress();
  expect(page.href).toBe('https://app/index.html?deviceNo=4711#x');
  // A second call finds nothing in the address and must not disturb what is stored.
  await startSecrets.takeFromAddress();
  expect(await startSecrets.load('jwk')).toBe(JWK);
  expect(await startSecrets.load('stagingToken')).toBe('T1');
  await startSecrets.forget('stagingToken');
  expect(await startSecrets.load('stagingToken')).toBeUndefined();
});

test('a device keeps its key, unless that is damaged and the address has another one', async () => {
  const own = await ECDSA.toPrivateJWK(await ECDSA.generateKey(ECDSA.Algorithm.ES256));
  await mox.keyStore?.save(DEVICE_KEY, JSON.stringify(own));
  await startSecrets.takeFromAddress();
  expect(page.href).not.toContain('jwk');
  // The device's own key works, so the one in the address is removed without being stored.
  expect(await startSecrets.load('jwk')).toBeUndefined();

  page.href = ADDRESS;
  // The import fails with this `d`, so the device counts as having no key.
  await mox.keyStore?.save(DEVICE_KEY, JSON.stringify({ ...own, d: 'cut' }));
  await startSecrets.takeFromAddress();
  expect(await startSecrets.load('jwk')).toBe(JWK);
});

test.each([
  ['fails', { ...createMemoryKeyStore(), save: () => Promise.reject(new Error('full')) }],
  ['is missing', undefined],
])('key and token stay in the address if the key store %s', async (_, keyStore) => {
  mox.keyStore = keyStore;
  await startSecrets.takeFromAddress().catch(() => undefined);
  // The address is replaced only after everything is saved, so a failed save leaves it whole and
  // `load` can still read from it.
  expect(page.href).toBe(ADDRESS);
  expect(await startSecrets.load('jwk')).toBe(JWK);
  expect(await startSecrets.load('stagingToken')).toBe('T1');
});

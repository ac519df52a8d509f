// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { createMemoryKeyStore } from '../../../platform/testing/keyStore';
import { mox } from '../../contracts/mox';
import { modelWith } from '../testing/modelWith';
import { DEVICE_KEY } from '../webservice/auth/startSecrets';

/**
 * Starts a device with a key from an earlier run: `kept` in the key store, `plain` in the database, or `store` from the
 * store app.
 */
async function start({ kept, plain, store }: { kept?: string; plain?: string; store?: () => unknown }) {
  // The key store is shared through mox, so each start needs a fresh one to be independent of the
  // tests before it.
  mox.keyStore = createMemoryKeyStore();
  if (kept) await mox.keyStore.save(DEVICE_KEY, kept);
  const database: Record<string, string | undefined> = { [DEVICE_KEY]: plain };
  const errors: unknown[] = [];
  // The type of the app must be neither SMART nor LIVECONFIG, since initializeDeviceKey does
  // nothing for those.
  const model = modelWith({
    app: { type: 'VEHICLECHECK' },
    store: { isAvailable: () => !!store, getJWK: async () => store?.() },
    errorHandler: { notifyError: (error: unknown) => errors.push(error) },
    webService: {
      // The kid tells where a key came from: 'new' appears only if the device had to create one.
      generateDeviceAuthentication: async () => ({ kid: 'new' }),
      setDeviceAuthentication: vi.fn(async ({ kid }: { kid: string }) => {
        // Refuses just this key, so that the next source is tried.
        if (kid === 'unusable') throw new Error('unusable');
      }),
    },
    loadPersistantData: async (name: string) => database[name],
    deletePersistantData: async (name: string) => {
      delete database[name];
    },
  });
  await model.deviceKey.initializeDeviceKey();
  const inStore = await mox.keyStore.load(DEVICE_KEY);
  return { used: model.getWebserviceJWK(), inStore, inDatabase: database[DEVICE_KEY], errors };
}

// The columns are the title, the keys given to start, the kid that must be in use and the number
// of reported errors. With both a kept and a plain key, the kept one wins. A damaged text fails
// while it is decoded and an unusable key when it is set, and each reports one error.
test.each([
  ['the device gets a key', {}, 'new', 0],
  ['the kept key is used again', { kept: '{"kid":"kept"}', plain: '{"kid":"plain"}' }, 'kept', 0],
  ['an unprotected key moves into the key store', { plain: '{"kid":"plain"}' }, 'plain', 0],
  ['the store app has the key', { store: () => ({ kid: 'provided' }) }, 'provided', 0],
  ['the store app has no key', { store: () => undefined }, 'new', 0],
  ['a damaged key is replaced', { kept: '{"kid":' }, 'new', 1],
  ['an unusable key is replaced', { kept: '{"kid":"unusable"}' }, 'new', 1],
  [
    'a key from the store app replaces an unusable one',
    { kept: '{"kid":"unusable"}', store: () => ({ kid: 'provided' }) },
    'provided',
    1,
  ],
])('%s', async (_, texts, kid, errorCount) => {
  const { used, inStore, inDatabase, errors } = await start(texts);
  expect(used).toEqual({ kid });
  // Whatever its source, the key in use must also be the one in the key store, or the next start
  // would use another.
  expect(JSON.parse(inStore!)).toEqual({ kid });
  if (kid === 'plain') expect(inDatabase).toBeUndefined();
  expect(errors).toHaveLength(errorCount);
});

test('no key is created while the store app does not answer', async () => {
  // An error differs from the answer undefined, which means that there is no key and leads to a
  // new one.
  const store = () => {
    throw new Error('busy');
  };
  await expect(start({ store })).rejects.toThrow('busy');
  // A key kept here would be found by the next start before the store app is asked again.
  expect(await mox.keyStore!.load(DEVICE_KEY)).toBeUndefined();
});

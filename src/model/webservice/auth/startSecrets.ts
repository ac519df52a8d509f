import { mox } from '../../../contracts/mox';
import { ECDSA } from './crypto';

const NAMES = ['jwk', 'stagingToken'] as const;
type StartSecret = (typeof NAMES)[number];

/** Name under which the key store has the device's key, as JSON text. */
export const DEVICE_KEY = 'webservice_key';

/** Whether the device has a key that can be used. If the key is damaged, a key in the page's address replaces it. */
async function hasDeviceKey(): Promise<boolean> {
  const text = await mox.keyStore?.load(DEVICE_KEY);
  if (!text) return false;
  try {
    await ECDSA.fromPrivateJWK(JSON.parse(text));
    return true;
  } catch {
    return false;
  }
}

const storedName = (name: StartSecret) => `start.${name}`;

/**
 * The device's key and a token for its registration. The page's address can contain them when the app is started. They
 * are kept in the protected key store until they are used.
 */
export const startSecrets = {
  /**
   * Moves the key and the token from the address and the history to the key store. Must be called before anything
   * copies or logs the address. Without a key store they stay in the address, because a reload would lose them.
   */
  async takeFromAddress(): Promise<void> {
    const { keyStore } = mox;
    const url = new URL(location.href);
    const given = NAMES.filter((name) => url.searchParams.has(name));
    if (!keyStore || !given.length) return;
    for (const name of given) {
      const value = url.searchParams.get(name);
      const isOfUse = value && (name !== 'jwk' || !(await hasDeviceKey()));
      if (isOfUse) await keyStore.save(storedName(name), value);
      url.searchParams.delete(name);
    }
    history.replaceState(history.state, '', url.href);
  },

  async load(name: StartSecret): Promise<string | undefined> {
    const stored = await mox.keyStore?.load(storedName(name));
    return stored ?? new URL(location.href).searchParams.get(name) ?? undefined;
  },

  async forget(name: StartSecret): Promise<void> {
    await mox.keyStore?.remove(storedName(name));
  },
};

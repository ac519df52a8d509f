import { mox } from '../../../contracts/mox';
import { ECDSA } from './crypto';

const NAMES = ['jwk', 'stagingToken'] as const;
type StartSecret = (typeof NAMES)[number];

/** Under it the key store holds the device's key as JSON text. */
export const DEVICE_KEY = 'webservice_key';

/** A damaged key is none: a given one takes its place. */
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
 * The address with which the app is started may carry the device's key and a token for its registration. They wait in
 * the protected key store until they have served.
 */
export const startSecrets = {
  /**
   * Takes them out of the address and the history. Comes before anything that copies or logs the address. Without a
   * protected store they stay where they are, or a reload would lose them.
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

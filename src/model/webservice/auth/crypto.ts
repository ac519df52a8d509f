import { stringToUint8, uint8ToBase64 } from '../../../core/base64';

/** The curve that each signing algorithm needs for its key. */
enum Algorithm {
  ES256 = 'P-256',
  ES384 = 'P-384',
  ES512 = 'P-521',
}

export interface PublicJwk {
  kty: string;
  crv: string;
  x: string;
  y: string;
}

/** The form in which the device's key is stored. */
export interface PrivateJwk extends PublicJwk {
  d: string;
}

/** Returns the browser's cryptography, which is only available on https and localhost. */
function getSubtle(): SubtleCrypto {
  const subtle = globalThis.crypto?.subtle;
  if (!subtle) throw new Error('The app cannot make or use keys here. Open it by an address with https.');
  return subtle;
}

async function exportKey(key: CryptoKey): Promise<PrivateJwk> {
  return (await getSubtle().exportKey('jwk', key)) as PrivateJwk;
}

/** Functions for keys that sign data. */
export const ECDSA = {
  Algorithm,

  /** Generates a pair of keys. Returns the private one. */
  async generateKey(namedCurve: Algorithm): Promise<CryptoKey> {
    const pair = await getSubtle().generateKey({ name: 'ECDSA', namedCurve }, true, ['sign']);
    return pair.privateKey;
  },

  async fromPrivateJWK({ kty, crv, x, y, d }: PrivateJwk): Promise<CryptoKey> {
    // Leaves out members that limit the use of the key ("key_ops", "use" …), because the browser may refuse it with
    // them.
    const jwk = { kty, crv, x, y, d };
    return getSubtle().importKey('jwk', jwk, { name: 'ECDSA', namedCurve: crv }, true, ['sign']);
  },

  async toPrivateJWK(key: CryptoKey): Promise<PrivateJwk> {
    const { kty, crv, x, y, d } = await exportKey(key);
    return { kty, crv, x, y, d };
  },

  async toPublicJWK(key: CryptoKey): Promise<PublicJwk> {
    const { kty, crv, x, y } = await exportKey(key);
    return { kty, crv, x, y };
  },

  /** Returns the id of a key (RFC 7638). The private and the public part of a key have the same id. */
  async calculateThumbprint(key: CryptoKey): Promise<string> {
    const { crv, kty, x, y } = await exportKey(key);
    const digest = await getSubtle().digest('SHA-256', stringToUint8(JSON.stringify({ crv, kty, x, y })));
    return uint8ToBase64(new Uint8Array(digest), true);
  },

  async sign(key: CryptoKey, hash: string, bytes: Uint8Array<ArrayBuffer>): Promise<Uint8Array<ArrayBuffer>> {
    return new Uint8Array(await getSubtle().sign({ name: 'ECDSA', hash }, key, bytes));
  },
};

/** Functions for keys that encrypt data for the back-end. */
export const RSA = {
  async fromPublicJWK({ kty, n, e }: JsonWebKey): Promise<CryptoKey> {
    const algorithm = { name: 'RSA-OAEP', hash: 'SHA-256' };
    return getSubtle().importKey('jwk', { kty, n, e }, algorithm, true, ['encrypt']);
  },

  async encryptString(text: string, key: CryptoKey): Promise<string> {
    const encrypted = await getSubtle().encrypt({ name: 'RSA-OAEP' }, key, stringToUint8(text));
    return uint8ToBase64(new Uint8Array(encrypted));
  },
};

import { stringToUint8, uint8ToBase64 } from '../../../core/base64';

/** What a signing algorithm asks of its key. */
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

/** Browsers offer it on https and localhost only. */
function getSubtle(): SubtleCrypto {
  const subtle = globalThis.crypto?.subtle;
  if (!subtle) throw new Error('The app cannot make or use keys here. Open it by an address with https.');
  return subtle;
}

async function exportKey(key: CryptoKey): Promise<PrivateJwk> {
  return (await getSubtle().exportKey('jwk', key)) as PrivateJwk;
}

/** Keys that sign. */
export const ECDSA = {
  Algorithm,

  /** Gives the private key. */
  async generateKey(namedCurve: Algorithm): Promise<CryptoKey> {
    const pair = await getSubtle().generateKey({ name: 'ECDSA', namedCurve }, true, ['sign']);
    return pair.privateKey;
  },

  async fromPrivateJWK({ kty, crv, x, y, d }: PrivateJwk): Promise<CryptoKey> {
    // Members that say what a key is for ("key_ops", "use" …) would have it refused.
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

  /** Names the key (RFC 7638); the same for its private and its public part. */
  async calculateThumbprint(key: CryptoKey): Promise<string> {
    const { crv, kty, x, y } = await exportKey(key);
    const digest = await getSubtle().digest('SHA-256', stringToUint8(JSON.stringify({ crv, kty, x, y })));
    return uint8ToBase64(new Uint8Array(digest), true);
  },

  async sign(key: CryptoKey, hash: string, bytes: Uint8Array<ArrayBuffer>): Promise<Uint8Array<ArrayBuffer>> {
    return new Uint8Array(await getSubtle().sign({ name: 'ECDSA', hash }, key, bytes));
  },
};

/** Keys that encrypt what only the back-end may read. */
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

/*
 * Signs tokens with keys of each supported curve and checks them with Node's own crypto module, so
 * that an error common to signing and checking cannot hide. The other tests cover refused keys,
 * the export and import of a key, and a page without Web Crypto.
 */
import { createPublicKey, verify } from 'node:crypto';
import { afterEach, expect, test, vi } from 'vitest';
import { ECDSA } from './crypto';
import { JWTBuilder } from './jwtBuilder';

const { Algorithm } = ECDSA;
afterEach(() => vi.unstubAllGlobals());

test.each([
  ['ES256', Algorithm.ES256, 'sha256'],
  ['ES384', Algorithm.ES384, 'sha384'],
  ['ES512', Algorithm.ES512, 'sha512'],
])('%s: a token can be checked with the public key', async (name, curve, hash) => {
  const key = await ECDSA.generateKey(curve);
  const [header, payload, signature] = (await new JWTBuilder().withIssuer('Gerät 1').sign(key)).split('.');
  // The exact text fixes the order of the members: `alg` follows `typ`, although it is only known
  // when the key signs.
  expect(Buffer.from(header, 'base64url').toString()).toBe(`{"typ":"JWT","alg":"${name}"}`);
  expect(Buffer.from(payload, 'base64url').toString()).toBe('{"iss":"Gerät 1"}');
  const publicKey = createPublicKey({ key: { ...(await ECDSA.toPublicJWK(key)) }, format: 'jwk' });
  const content = Buffer.from(`${header}.${payload}`);
  const signed = Buffer.from(signature, 'base64url');
  // Web Crypto returns an ECDSA signature as r and s, one after the other. Node expects DER unless
  // `dsaEncoding` says otherwise.
  expect(verify(hash, content, { key: publicKey, dsaEncoding: 'ieee-p1363' }, signed)).toBe(true);
});

test('a key with an unsupported algorithm or curve is refused', async () => {
  const generate = (algorithm: RsaHashedKeyGenParams) =>
    crypto.subtle.generateKey(algorithm, false, ['encrypt', 'decrypt']);
  const publicExponent = new Uint8Array([1, 0, 1]);
  const { privateKey } = await generate({
    name: 'RSA-OAEP',
    hash: 'SHA-256',
    modulusLength: 1024,
    publicExponent,
  });
  await expect(new JWTBuilder().sign(privateKey)).rejects.toThrow('Unsupported algorithm: RSA-OAEP');
  // A plain object is enough, because `sign` reads only `key.algorithm` before it refuses the
  // curve.
  const unknown = { algorithm: { name: 'ECDSA', namedCurve: 'K-256' } } as unknown as CryptoKey;
  await expect(new JWTBuilder().sign(unknown)).rejects.toThrow('Unsupported curve: K-256');
});

test('a stored key can be used again, even if its record has other members', async () => {
  const key = await ECDSA.generateKey(Algorithm.ES256);
  const jwk = await ECDSA.toPrivateJWK(key);
  expect(Object.keys(jwk)).toEqual(['kty', 'crv', 'x', 'y', 'd']);
  const { d, y, x, crv, kty } = jwk;
  // These members contradict a signing key. Web Crypto would refuse them, so the import must take
  // only the five that describe the key.
  const foreign = { d, key_ops: ['verify'], use: 'enc', ext: false, alg: 'ES384', y, x, crv, kty };
  const imported = await ECDSA.fromPrivateJWK(foreign);
  expect(await ECDSA.toPrivateJWK(imported)).toEqual(jwk);
  expect(await ECDSA.calculateThumbprint(imported)).toBe(await ECDSA.calculateThumbprint(key));
});

test('a page without https explains why it cannot create a key', async () => {
  vi.stubGlobal('crypto', {});
  await expect(ECDSA.generateKey(Algorithm.ES256)).rejects.toThrow('Open it by an address with https');
});

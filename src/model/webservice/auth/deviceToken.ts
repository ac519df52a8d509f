import { ECDSA } from './crypto';
import { JWTBuilder } from './jwtBuilder';

const LIFETIME = 60 * 60 * 1000;

export interface DeviceToken {
  text: string;
  /** Epoch milliseconds. */
  expiration: number;
}

/**
 * Proves to the back-end which device is speaking.
 *
 * @param now epoch milliseconds, as the back-end counts them
 */
export async function createDeviceToken(key: CryptoKey, deviceNo: string, now: number): Promise<DeviceToken> {
  const expiration = now + LIFETIME;
  const text = await new JWTBuilder()
    .withKeyId(await ECDSA.calculateThumbprint(key))
    .withIssuer(deviceNo)
    .withIssuedAt(now)
    .withExpiration(expiration)
    .sign(key);
  return { text, expiration };
}

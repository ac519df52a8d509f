import { ECDSA } from './crypto';
import { JWTBuilder } from './jwtBuilder';

const LIFETIME = 60 * 60 * 1000;

export interface DeviceToken {
  text: string;
  /** Epoch milliseconds. */
  expiration: number;
}

/**
 * Creates a token that proves to the back-end which device sends a request.
 *
 * @param now the back-end's time in epoch milliseconds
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

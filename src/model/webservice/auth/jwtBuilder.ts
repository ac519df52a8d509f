import { stringToUint8, uint8ToBase64 } from '../../../core/base64';
import { ECDSA } from './crypto';

/** A time, as a date or in epoch milliseconds. */
interface Instant {
  valueOf(): number;
}

/** Algorithm and hash, by the curve of the key. */
const algorithms: Partial<Record<string, [name: string, hash: string]>> = {
  [ECDSA.Algorithm.ES256]: ['ES256', 'SHA-256'],
  [ECDSA.Algorithm.ES384]: ['ES384', 'SHA-384'],
  [ECDSA.Algorithm.ES512]: ['ES512', 'SHA-512'],
};

const toSeconds = (time: Instant): number => Math.floor(time.valueOf() / 1000);
const encode = (content: object): string => uint8ToBase64(stringToUint8(JSON.stringify(content)), true);

/** Builds signed tokens (RFC 7519). */
export class JWTBuilder {
  /** `alg` is set when a key signs the token. It is listed here so that it precedes the added fields. */
  private readonly header: Record<string, unknown> = { typ: 'JWT', alg: undefined };
  private readonly payload: Record<string, unknown> = {};

  withHeaderField(name: string, value: unknown): this {
    this.header[name] = value;
    return this;
  }

  withPayloadField(name: string, value: unknown): this {
    this.payload[name] = value;
    return this;
  }

  withKeyId(id: string): this {
    return this.withHeaderField('kid', id);
  }

  withIssuer(issuer: string): this {
    return this.withPayloadField('iss', issuer);
  }

  withIssuedAt(time: Instant): this {
    return this.withPayloadField('iat', toSeconds(time));
  }

  withExpiration(time: Instant): this {
    return this.withPayloadField('exp', toSeconds(time));
  }

  async sign(key: CryptoKey): Promise<string> {
    const { name, namedCurve } = key.algorithm as EcKeyAlgorithm;
    if (name !== 'ECDSA') throw new Error(`Unsupported algorithm: ${name}`);
    const algorithm = algorithms[namedCurve];
    if (!algorithm) throw new Error(`Unsupported curve: ${namedCurve}`);
    const [alg, hash] = algorithm;
    const content = `${encode({ ...this.header, alg })}.${encode(this.payload)}`;
    const signature = await ECDSA.sign(key, hash, stringToUint8(content));
    return `${content}.${uint8ToBase64(signature, true)}`;
  }
}

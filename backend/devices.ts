import { createHash, createPublicKey, type KeyObject, verify } from 'node:crypto';
import { invalid, Refusal } from './refusal';

interface PublicJwk {
  kty: string;
  crv: string;
  x: string;
  y: string;
  kid: string;
}

interface DeviceRequest {
  Device: { No: string; UniqueNo: string };
  DateTime?: string;
  /** The vehicle, the driver and so on that are registered or unregistered. */
  [name: string]: unknown;
}

interface TokenParts {
  header: { alg?: string; kid?: string };
  payload: { iss?: string; iat?: number; exp?: number };
  content: string;
  signature: Buffer;
}

/** How many seconds the clock of a device may be ahead. */
const TOLERANCE = 5 * 60;

const refuse = (kind: string) =>
  new Refusal('AuthentificationError', `Not authenticated: ${kind}`, { AuthenticationError: kind });

const decode = (text: string) => JSON.parse(Buffer.from(text, 'base64url').toString());

function readToken(token: string): TokenParts {
  const [header, payload, signature] = token.split('.');
  try {
    return {
      header: decode(header),
      payload: decode(payload),
      content: `${header}.${payload}`,
      signature: Buffer.from(signature, 'base64url'),
    };
  } catch {
    throw refuse('Unknown');
  }
}

/** The registration of a device: its vehicle, driver, branch, tour and so on. */
export type Registration = Record<string, unknown>;

/** The known devices with their keys and registrations. */
export class Devices {
  private readonly keys = new Map<string, KeyObject>();
  private readonly registrations = new Map<string, Registration>();
  onRegistration?: (uniqueNo: string, registration: Registration) => void;

  /** Stores the key by which the device authenticates from now on. */
  importPublicKey({ kty, crv, x, y, kid }: PublicJwk): void {
    const thumbprint = createHash('sha256').update(JSON.stringify({ crv, kty, x, y })).digest('base64url');
    if (kid !== thumbprint) throw invalid('The id is not that of the key');
    this.keys.set(kid, createPublicKey({ key: { kty, crv, x, y }, format: 'jwk' }));
  }

  /** Returns the payload of a token. Refuses tokens that are not valid now, or not signed by a known device. */
  check(token = ''): TokenParts['payload'] {
    const { header, payload, content, signature } = readToken(token);
    const key = this.keys.get(header.kid ?? '');
    if (!key) throw refuse('PublicKeyNotFound');
    const isGenuine =
      header.alg === 'ES256' &&
      verify('sha256', Buffer.from(content), { key, dsaEncoding: 'ieee-p1363' }, signature);
    if (!isGenuine) throw refuse('Unknown');
    const now = Date.now() / 1000;
    const { iat = Number.POSITIVE_INFINITY, exp = 0 } = payload;
    if (exp < now || iat > now + TOLERANCE) throw refuse('TokenExpired');
    return payload;
  }

  registrationOf(uniqueNo: string): Registration | undefined {
    return this.registrations.get(uniqueNo);
  }

  setRegistration(uniqueNo: string, registration: Registration): void {
    this.registrations.set(uniqueNo, registration);
    this.onRegistration?.(uniqueNo, registration);
  }

  /** Adds data to the registration of a device, and returns the whole registration. */
  register({ Device, DateTime: _time, ...added }: DeviceRequest): Registration {
    const registration = { ...this.registrations.get(Device.UniqueNo), ...added };
    this.setRegistration(Device.UniqueNo, registration);
    return registration;
  }

  unregister({ Device, DateTime: _time, ...removed }: DeviceRequest): void {
    const registration = { ...this.registrations.get(Device.UniqueNo) };
    for (const name of Object.keys(removed)) delete registration[name];
    this.setRegistration(Device.UniqueNo, registration);
  }
}

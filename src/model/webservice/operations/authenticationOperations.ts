import { api } from '../api';
import type { AuthenticationState } from '../auth/authProvider';
import { ECDSA, type PrivateJwk } from '../auth/crypto';
import { DeviceAuthProvider } from '../auth/deviceAuthProvider';
import { SmartAuthProvider, type SmartLogin } from '../auth/smartAuthProvider';
import type { SmartLoginResult } from '../auth/smartLoginResult';
import { UserAuthProvider } from '../auth/userAuthProvider';
import type { WebServiceClient } from '../client';
import type { WebService } from '../webservice';

const installDeviceKey = (client: WebServiceClient, key: CryptoKey) =>
  client.authenticate(DeviceAuthProvider, { key }, false);

const smartLogin = (client: WebServiceClient, login: SmartLogin): Promise<SmartLoginResult> =>
  client.authenticate(SmartAuthProvider, login, true);

/** Operations that authenticate the device by its key, or a person by a login. */
export const authentication = {
  getAuthenticationState(): AuthenticationState {
    return this.client.getAuthenticationState();
  },

  /** Authenticates the device with this key from now on. Sends nothing before the next request. */
  async setDeviceAuthentication(jwk: PrivateJwk): Promise<void> {
    await installDeviceKey(this.client, await ECDSA.fromPrivateJWK(jwk));
  },

  /** Creates a key for a device that has none, and uses it. The caller has to store the returned key. */
  async generateDeviceAuthentication(): Promise<PrivateJwk> {
    const key = await ECDSA.generateKey(ECDSA.Algorithm.ES256);
    await installDeviceKey(this.client, key);
    return ECDSA.toPrivateJWK(key);
  },

  /** Returns the back-end's time minus `performance.now()`, or undefined while the device's clock is used. */
  getServerTimeOffset(): number | undefined {
    return this.client.getAuthProvider(DeviceAuthProvider)?.serverTimeOffset || undefined;
  },

  setStagingToken(token: string): void {
    this.client.getAuthProvider(DeviceAuthProvider)?.setStagingToken(token);
  },

  authenticate(): Promise<void> {
    return this.client.authenticate();
  },

  async heartbeat(): Promise<void> {
    await this.client.request(api.Auth.Heartbeat);
  },

  /** Logs a user in. If another user is logged in, they are logged out first, even if the new login fails. */
  async userLogin(username: string, password: string): Promise<void> {
    await this.client.authenticate(UserAuthProvider, { username, password }, true);
  },

  async logout(): Promise<void> {
    await this.client.unauthenticate(UserAuthProvider);
  },

  smartLoginWithUser(username: string, password: string): Promise<SmartLoginResult> {
    return smartLogin(this.client, { mode: 'user', username, password });
  },

  smartLoginWithVehicleRegNo(vehicleRegNo: string, pin: string): Promise<SmartLoginResult> {
    return smartLogin(this.client, { mode: 'pin', vehicleRegNo, pin });
  },

  smartLoginWithMobilePhoneNo(mobilePhoneNo: string, pin: string): Promise<SmartLoginResult> {
    return smartLogin(this.client, { mode: 'pin', mobilePhoneNo, pin });
  },

  smartLoginWithToken(token: string): Promise<SmartLoginResult> {
    return smartLogin(this.client, { mode: 'sms-token', token });
  },
} satisfies ThisType<WebService>;

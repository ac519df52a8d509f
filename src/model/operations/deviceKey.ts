import { mox } from '../../contracts/mox';
import type { Model } from '../model';
import type { PrivateJwk } from '../webservice/auth/crypto';
import { DEVICE_KEY, startSecrets } from '../webservice/auth/startSecrets';

/** The key by which the back-end recognises the device. It is kept in the platform's protected store only. */
export const deviceKey = {
  getWebserviceJWK(): PrivateJwk | undefined {
    return this._webserviceJWK;
  },

  async _initializeDeviceKey(): Promise<void> {
    if (this.app.type === 'SMART' || this.app.type === 'LIVECONFIG') return;
    const isKnown =
      (await this._useDeviceKey(await this._loadDeviceKey())) ||
      (await this._useDeviceKey(await this._findGivenKey()));
    if (!isKnown) {
      this._webserviceJWK = await this.webService.generateDeviceAuthentication();
      await this._storeDeviceKey(this._webserviceJWK);
    }
    const token = await startSecrets.load('stagingToken');
    if (token) this.webService.setStagingToken(token);
  },

  /** A key that cannot be used counts as none. */
  async _useDeviceKey(jwk?: PrivateJwk): Promise<boolean> {
    if (!jwk) return false;
    try {
      await this.webService.setDeviceAuthentication(jwk);
      this._webserviceJWK = jwk;
      return true;
    } catch (error) {
      this.errorHandler.notifyError(error as Error);
      return false;
    }
  },

  async _loadDeviceKey(): Promise<PrivateJwk | undefined> {
    const protectedKey = this._decodeKey(await mox.keyStore?.load(DEVICE_KEY));
    if (protectedKey) return protectedKey;
    // Earlier versions kept it with the other data.
    const plainKey = this._decodeKey(await this.loadPersistantData(DEVICE_KEY));
    if (plainKey && (await this._storeDeviceKey(plainKey))) await this.deletePersistantData(DEVICE_KEY);
    return plainKey;
  },

  /**
   * The key that the start address carries, or that the store app has for this device. A store app that fails ends the
   * start: a key made in its place would be kept, and the back-end would never accept the device.
   */
  async _findGivenKey(): Promise<PrivateJwk | undefined> {
    const given = await startSecrets.load('jwk');
    const key = given ? this._decodeKey(given) : this.store.isAvailable() && (await this.store.getJWK());
    if (!key) return undefined;
    const jwk = key as PrivateJwk;
    if (await this._storeDeviceKey(jwk)) await startSecrets.forget('jwk');
    return jwk;
  },

  _decodeKey(text?: string): PrivateJwk | undefined {
    if (!text) return undefined;
    try {
      return JSON.parse(text);
    } catch (error) {
      this.errorHandler.notifyError(error as Error);
      return undefined;
    }
  },

  /** Gives false where the platform has no protected store; the key then lasts until the app ends. */
  async _storeDeviceKey(jwk: PrivateJwk): Promise<boolean> {
    if (!mox.keyStore) return false;
    await mox.keyStore.save(DEVICE_KEY, JSON.stringify(jwk));
    return true;
  },
} satisfies ThisType<Model>;

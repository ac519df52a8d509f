import { mox } from '../../contracts/mox';
import { AppInfo } from '../../core/appInfo';
import { Container, Inject, Service } from '../../core/dependencyInjection';
import { ErrorHandler } from '../../core/errorHandler';
import { Store } from '../../device/store';
import { StoredTexts } from '../storedTexts';
import type { PrivateJwk } from '../webservice/auth/crypto';
import { DEVICE_KEY, startSecrets } from '../webservice/auth/startSecrets';
import { WebService } from '../webservice/webservice';

/** The key by which the back-end recognises the device. It is kept in the platform's protected store only. */
@Service()
export class DeviceKey {
  @Inject(() => AppInfo) private readonly app!: AppInfo;
  @Inject(() => WebService) private readonly webService!: WebService;
  @Inject(() => ErrorHandler) private readonly errorHandler!: ErrorHandler;
  @Inject(() => StoredTexts) private readonly texts!: StoredTexts;
  @Inject(() => Store) private readonly store!: Store;

  private webserviceJWK?: PrivateJwk;

  constructor() {
    Container.fillInjectionsOf(this);
  }

  getWebserviceJWK(): PrivateJwk | undefined {
    return this.webserviceJWK;
  }

  async initializeDeviceKey(): Promise<void> {
    if (this.app.type === 'SMART' || this.app.type === 'LIVECONFIG') return;
    const isKnown =
      (await this.useDeviceKey(await this.loadDeviceKey())) ||
      (await this.useDeviceKey(await this.findGivenKey()));
    if (!isKnown) {
      this.webserviceJWK = await this.webService.generateDeviceAuthentication();
      await this.storeDeviceKey(this.webserviceJWK);
    }
    const token = await startSecrets.load('stagingToken');
    if (token) this.webService.setStagingToken(token);
  }

  /** Uses a key for all requests. Returns false if there is none, or if it is unusable. */
  private async useDeviceKey(jwk?: PrivateJwk): Promise<boolean> {
    if (!jwk) return false;
    try {
      await this.webService.setDeviceAuthentication(jwk);
      this.webserviceJWK = jwk;
      return true;
    } catch (error) {
      this.errorHandler.notifyError(error as Error);
      return false;
    }
  }

  private async loadDeviceKey(): Promise<PrivateJwk | undefined> {
    const protectedKey = this.decodeKey(await mox.keyStore?.load(DEVICE_KEY));
    if (protectedKey) return protectedKey;
    // Earlier versions stored the key in the database.
    const plainKey = this.decodeKey(await this.texts.load(DEVICE_KEY));
    if (plainKey && (await this.storeDeviceKey(plainKey))) await this.texts.save(DEVICE_KEY, null);
    return plainKey;
  }

  /**
   * Returns the key from the address with which the app was started, or from the store app. If the store app fails, so
   * does the start: otherwise a new key would be created and kept, and the back-end would never accept the device.
   */
  private async findGivenKey(): Promise<PrivateJwk | undefined> {
    const given = await startSecrets.load('jwk');
    const key = given ? this.decodeKey(given) : this.store.isAvailable() && (await this.store.getJWK());
    if (!key) return undefined;
    const jwk = key as PrivateJwk;
    if (await this.storeDeviceKey(jwk)) await startSecrets.forget('jwk');
    return jwk;
  }

  private decodeKey(text?: string): PrivateJwk | undefined {
    if (!text) return undefined;
    try {
      return JSON.parse(text);
    } catch (error) {
      this.errorHandler.notifyError(error as Error);
      return undefined;
    }
  }

  /** Returns false if the platform has no protected store. The key is then lost when the app ends. */
  private async storeDeviceKey(jwk: PrivateJwk): Promise<boolean> {
    if (!mox.keyStore) return false;
    await mox.keyStore.save(DEVICE_KEY, JSON.stringify(jwk));
    return true;
  }
}

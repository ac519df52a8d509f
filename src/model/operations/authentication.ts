import { ignoreError } from '../../core/ignoreError';
import { whileBusy } from '../../core/whileBusy';
import type { Model } from '../model';
import { createOwnDeviceId } from '../utils/ownDeviceId';
import type { AuthenticationState } from '../webservice/auth/authProvider';
import type { SmartLoginResult } from '../webservice/auth/smartLoginResult';

/** Whether the back-end knows the device, and who has logged in on it. */
export const authentication = {
  getAuthenticationState(): AuthenticationState {
    return this._authenticationState;
  },

  getLastKnownAuthenticationState(): AuthenticationState {
    return this._lastKnownAuthenticationState;
  },

  heartbeat(sync?: boolean): Promise<void> {
    return whileBusy(sync, () => this.webService.heartbeat());
  },

  authenticate(sync?: boolean): Promise<void> {
    return whileBusy(sync, () => this.webService.authenticate());
  },

  isUserLoggedIn(): boolean {
    return this._isUserLoggedIn;
  },

  async userLogin(sync: boolean, user: string, password: string): Promise<void> {
    try {
      await whileBusy(sync, () => this.webService.userLogin(user, password));
    } catch (error) {
      this._endUserLogin();
      throw error;
    }
    this._isUserLoggedIn = true;
    this.userLoginChangedEvent.dispatch(true, { user, password });
  },

  async logout(sync?: boolean): Promise<void> {
    try {
      await whileBusy(sync, () => this.webService.logout());
    } finally {
      this._endUserLogin();
    }
  },

  smartLoginWithUser(user: string, password: string, sync?: boolean): Promise<unknown> {
    return this._smartLogin(sync, () => this.webService.smartLoginWithUser(user, password));
  },

  smartLoginWithVehicleRegNo(vehicleRegNo: string, pin: string, sync?: boolean): Promise<unknown> {
    return this._smartLogin(sync, () => this.webService.smartLoginWithVehicleRegNo(vehicleRegNo, pin));
  },

  smartLoginWithMobilePhoneNo(mobilePhoneNo: string, pin: string, sync?: boolean): Promise<unknown> {
    return this._smartLogin(sync, () => this.webService.smartLoginWithMobilePhoneNo(mobilePhoneNo, pin));
  },

  smartLoginWithToken(token: string, sync?: boolean): Promise<unknown> {
    return this._smartLogin(sync, () => this.webService.smartLoginWithToken(token));
  },

  setUniqueDeviceId(id: string): void {
    this.device.setUniqueDeviceId(id);
    this.webService.setUniqueDeviceId(id);
  },

  /** The back-end answers a smart login with all that the device is registered with. */
  async _smartLogin(sync: boolean | undefined, login: () => Promise<SmartLoginResult>): Promise<unknown> {
    const result = await whileBusy(sync, login);
    this.setUniqueDeviceId(result.device?.uniqueDeviceNo || createOwnDeviceId('SMARTX'));
    return this.registration.setSmartRegistration(result);
  },

  _endUserLogin(): void {
    if (!this._isUserLoggedIn) return;
    this._isUserLoggedIn = false;
    this.userLoginChangedEvent.dispatch(false);
  },

  _onAuthenticationStateChanged(state: AuthenticationState): void {
    this._authenticationState = state;
    if (state !== 'unauthenticated' && state !== this._lastKnownAuthenticationState) {
      this._lastKnownAuthenticationState = state;
      this.savePersistantData('authenticationState', state).catch(ignoreError);
    }
    this.authenticationStateChangedEvent.dispatch(state, this._lastKnownAuthenticationState);
    if (state === 'authenticated') this.triggerTransmission().catch(ignoreError);
    else if (state === 'invalid' && this._isUserLoggedIn) this.logout(false).catch(ignoreError);
  },
} satisfies ThisType<Model>;

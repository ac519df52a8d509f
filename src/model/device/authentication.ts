/*
 * Keeps two things apart: the state of the device at the back-end, and the login of a user. State
 * changes arrive through `onAuthenticationStateChanged`, which stores the last definite answer,
 * informs listeners and then either triggers the transmission or logs out a user whose login is
 * invalid. Logins and logouts go to the web service first, and the local user changes only after
 * its answer or failure. A smart login instead sets the device id and hands the result to the
 * registration, without setting a user here.
 */
import { Container, Inject, Service } from '../../core/dependencyInjection';
import { ignoreError } from '../../core/ignoreError';
import { Signal } from '../../core/signal';
import { whileBusy } from '../../core/whileBusy';
import { Device } from '../../device/device';
import { Transmission } from '../driverWork/transmission';
import { Registration } from '../registration/registration';
import { StoredTexts } from '../storedTexts';
import { makeDeviceId } from '../utils/makeDeviceId';
import type { AuthenticationState } from '../webservice/auth/authProvider';
import type { SmartLoginResult } from '../webservice/auth/smartLoginResult';
import { WebService } from '../webservice/webservice';

/**
 * Knows whether the back-end accepts the device, and which user has logged in. With `sync`, the driver has to wait until
 * the call has ended.
 */
@Service()
export class Authentication {
  @Inject(() => WebService) private readonly webService!: WebService;
  @Inject(() => Device) private readonly device!: Device;
  @Inject(() => Registration) private readonly registration!: Registration;
  @Inject(() => StoredTexts) private readonly texts!: StoredTexts;
  @Inject(() => Transmission) private readonly transmission!: Transmission;

  readonly authenticationStateChangedEvent = new Signal<
    [state: AuthenticationState, lastKnownState: AuthenticationState]
  >();
  /**
   * Dispatched after a login or logout. A login includes the name and password, for the screen that registers the user.
   */
  readonly userLoginChangedEvent = new Signal<
    [isLoggedIn: boolean, login?: { user: string; password: string }]
  >();
  /** Name of the logged-in user. Undefined while nobody is logged in. */
  private user?: string;
  /**
   * Starts as 'unauthenticated' and is not read from storage. Only the last known state is
   * restored from the stored text.
   */
  private state: AuthenticationState = 'unauthenticated';
  private lastKnownState: AuthenticationState = 'unauthenticated';

  constructor() {
    Container.fillInjectionsOf(this);
    // The default applies when the callback gets undefined as the text.
    this.texts.subscribe('authenticationState', (text = 'unauthenticated') => {
      this.lastKnownState = text as AuthenticationState;
    });
  }

  getAuthenticationState(): AuthenticationState {
    return this.state;
  }

  getLastKnownAuthenticationState(): AuthenticationState {
    return this.lastKnownState;
  }

  heartbeat(sync?: boolean): Promise<void> {
    return whileBusy(sync, () => this.webService.heartbeat());
  }

  authenticate(sync?: boolean): Promise<void> {
    return whileBusy(sync, () => this.webService.authenticate());
  }

  isUserLoggedIn(): boolean {
    return this.user !== undefined;
  }

  /** Returns the name of the user, or an empty text while nobody is logged in. */
  getLoggedInUser(): string {
    return this.user ?? '';
  }

  async userLogin(sync: boolean, user: string, password: string): Promise<void> {
    try {
      await whileBusy(sync, () => this.webService.userLogin(user, password));
    } catch (error) {
      // A failed login also ends the login of an earlier user. The caller still gets the error.
      this.endUserLogin();
      throw error;
    }
    // Set before the event, so that listeners already find the user logged in.
    this.user = user;
    this.userLoginChangedEvent.dispatch(true, { user, password });
  }

  async logout(sync?: boolean): Promise<void> {
    try {
      await whileBusy(sync, () => this.webService.logout());
    } finally {
      // Runs after a failure too, so the user is logged out on the device even while it is
      // offline. The error still reaches the caller.
      this.endUserLogin();
    }
  }

  smartLoginWithUser(user: string, password: string, sync?: boolean): Promise<unknown> {
    return this.smartLogin(sync, () => this.webService.smartLoginWithUser(user, password));
  }

  smartLoginWithVehicleRegNo(vehicleRegNo: string, pin: string, sync?: boolean): Promise<unknown> {
    return this.smartLogin(sync, () => this.webService.smartLoginWithVehicleRegNo(vehicleRegNo, pin));
  }

  smartLoginWithMobilePhoneNo(mobilePhoneNo: string, pin: string, sync?: boolean): Promise<unknown> {
    return this.smartLogin(sync, () => this.webService.smartLoginWithMobilePhoneNo(mobilePhoneNo, pin));
  }

  smartLoginWithToken(token: string, sync?: boolean): Promise<unknown> {
    return this.smartLogin(sync, () => this.webService.smartLoginWithToken(token));
  }

  setUniqueDeviceId(id: string): void {
    // The device and the web service each get the id, so a change has to go through this method to
    // keep them equal.
    this.device.setUniqueDeviceId(id);
    this.webService.setUniqueDeviceId(id);
  }

  /** Logs in, and registers the device with the data of the answer. */
  private async smartLogin(
    sync: boolean | undefined,
    login: () => Promise<SmartLoginResult>,
  ): Promise<unknown> {
    const result = await whileBusy(sync, login);
    // `||` also replaces an empty number by a generated id. The id is set before the registration
    // begins.
    this.setUniqueDeviceId(result.device?.uniqueDeviceNo || makeDeviceId('SMARTX'));
    return this.registration.setSmartRegistration(result);
  }

  private endUserLogin(): void {
    // Listeners hear of a logout only if somebody was logged in. A failed first login, for
    // instance, dispatches nothing.
    if (!this.isUserLoggedIn()) return;
    this.user = undefined;
    this.userLoginChangedEvent.dispatch(false);
  }

  onAuthenticationStateChanged(state: AuthenticationState): void {
    this.state = state;
    // 'unauthenticated' is not kept as an answer: after 'blocked' and then 'unauthenticated', the
    // last known state is still 'blocked'. An unchanged state is not saved again.
    if (state !== 'unauthenticated' && state !== this.lastKnownState) {
      this.lastKnownState = state;
      this.texts.save('authenticationState', state).catch(ignoreError);
    }
    // Dispatched after the update above, so listeners get the new last known state. For
    // 'authenticated', both arguments are the same.
    this.authenticationStateChangedEvent.dispatch(state, this.lastKnownState);
    // Neither call is awaited, so the handler returns before the transmission or the logout has
    // ended. `logout(false)` does not make the driver wait.
    if (state === 'authenticated') this.transmission.triggerTransmission().catch(ignoreError);
    else if (state === 'invalid' && this.isUserLoggedIn()) this.logout(false).catch(ignoreError);
  }
}

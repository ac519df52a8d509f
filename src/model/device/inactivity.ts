import { moment } from '../../core/date';
import { Container, Inject, Service } from '../../core/dependencyInjection';
import { ignoreError } from '../../core/ignoreError';
import { elapsedTime } from '../../core/time';
import { MdSettings } from '../../masterData/mdSettings';
import { readUnfinished, UNFINISHED_CHECK } from '../data/unfinishedCheck';
import { DRIVER_INACTIVITY_TIMEOUT, OpenCheck } from '../openCheck';
import { Registration } from '../registration/registration';
import { StoredTexts } from '../storedTexts';
import { Authentication } from './authentication';

const USER_EVENTS = ['keydown', 'touchstart', 'mousedown'];
const MINUTE = 60_000;
const OPTIONS = { capture: true, passive: true };

/**
 * Name of a stored text: the user who is to be logged off after their check, because the screen went off or on during
 * it. It is stored, so that the next start does this if the app is killed.
 */
const LEAVING_USER = 'leavingUser';

/**
 * Logs off the user of a device that nobody uses. During a check, the driver may have it in a pocket while walking
 * round the vehicle, so they stay logged in until they have left the check.
 */
@Service()
export class Inactivity {
  @Inject(() => MdSettings) private readonly mdSettings!: MdSettings;
  @Inject(() => Registration) private readonly registration!: Registration;
  @Inject(() => Authentication) private readonly authentication!: Authentication;
  @Inject(() => OpenCheck) private readonly openCheck!: OpenCheck;
  @Inject(() => StoredTexts) private readonly texts!: StoredTexts;

  private userActivityListener?: () => void;
  /** The time of the last tap or key, by `elapsedTime`. */
  private lastUserActivity?: number;
  private leavingUser = '';

  constructor() {
    Container.fillInjectionsOf(this);
    this.texts.subscribe(LEAVING_USER, (text = '') => {
      this.leavingUser = text;
    });
  }

  /** Logs a user off if the last run of the app ended before it could do that. */
  async start(): Promise<void> {
    if (!this.leavingUser) return;
    // If the check was interrupted a short time ago, the same user may still continue it, and stays logged in until its
    // end. After a longer break, somebody else may be using the device.
    const found = readUnfinished(await this.texts.load(UNFINISHED_CHECK));
    if (found.some(({ time }) => moment().diff(time) < DRIVER_INACTIVITY_TIMEOUT))
      await this.openCheck.waitForNextEnd();
    if (this.leavingUser) await this.logOffWhenLeft();
  }

  configureUserInactivityTimeout(): void {
    const isOn = this.mdSettings.getSettings('registerUser.inactivityLogOffTimeout') > 0;
    const listener = this.userActivityListener;
    if (isOn) {
      this.lastUserActivity ??= elapsedTime();
      if (listener) return;
      this.userActivityListener = () => {
        this.lastUserActivity = elapsedTime();
      };
      for (const type of USER_EVENTS) document.addEventListener(type, this.userActivityListener, OPTIONS);
    } else {
      if (listener) for (const type of USER_EVENTS) document.removeEventListener(type, listener, OPTIONS);
      this.userActivityListener = undefined;
      this.lastUserActivity = undefined;
    }
  }

  logOffInactiveUser(): void {
    const timeout = this.mdSettings.getSettings('registerUser.inactivityLogOffTimeout');
    const now = elapsedTime();
    const isInactive = timeout > 0 && now - (this.lastUserActivity ?? now) >= timeout * MINUTE;
    if (!isInactive || !this.registration.getUserName() || this.openCheck.isDriverAtWork()) return;
    this.openCheck.notePresence(false);
    this.registration.unregisterUser().catch(ignoreError);
  }

  /** Called when the screen goes off, and when somebody uses the device again. */
  onUserPresentChanged(isPresent: boolean): void {
    this.openCheck.notePresence(isPresent);
    if (this.openCheck.isDriverAtWork()) {
      this.noteLeaving(this.registration.getUserName());
      this.logOffWhenLeft().catch(ignoreError);
      return;
    }
    this.logOff();
  }

  private async logOffWhenLeft(): Promise<void> {
    await this.openCheck.waitUntilLeft();
    // If another user has been registered meanwhile, the new user stays logged in.
    if (this.registration.getUserName() === this.leavingUser) this.logOff();
    else this.noteLeaving('');
  }

  private logOff(): void {
    this.noteLeaving('');
    if (this.mdSettings.getSettings('core.userLogin.autoLogOffUser') && this.authentication.isUserLoggedIn())
      this.authentication.logout(false).catch(ignoreError);
    if (this.mdSettings.getSettings('registerUser.autoLogOffUser') && this.registration.getUserName())
      this.registration.unregisterUser().catch(ignoreError);
  }

  private noteLeaving(user: string): void {
    if (user === this.leavingUser) return;
    this.leavingUser = user;
    this.texts.save(LEAVING_USER, user || null).catch(ignoreError);
  }
}

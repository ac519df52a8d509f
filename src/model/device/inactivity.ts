import { Container, Inject, Service } from '../../core/dependencyInjection';
import { ignoreError } from '../../core/ignoreError';
import { elapsedTime } from '../../core/time';
import { MdSettings } from '../../masterData/mdSettings';
import { Registration } from '../registration/registration';
import { Authentication } from './authentication';

const USER_EVENTS = ['keydown', 'touchstart', 'mousedown'];
const MINUTE = 60_000;
const OPTIONS = { capture: true, passive: true };

/** A device that nobody uses logs its user off. */
@Service()
export class Inactivity {
  @Inject(() => MdSettings) private readonly mdSettings!: MdSettings;
  @Inject(() => Registration) private readonly registration!: Registration;
  @Inject(() => Authentication) private readonly authentication!: Authentication;

  private userActivityListener?: () => void;
  /** By `elapsedTime`. */
  private lastUserActivity?: number;

  constructor() {
    Container.fillInjectionsOf(this);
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
    if (isInactive && this.registration.getUserName()) this.registration.unregisterUser().catch(ignoreError);
  }

  /** The screen went off, or somebody took up the device. */
  onUserPresentChanged(): void {
    if (this.mdSettings.getSettings('core.userLogin.autoLogOffUser') && this.authentication.isUserLoggedIn())
      this.authentication.logout(false).catch(ignoreError);
    if (this.mdSettings.getSettings('registerUser.autoLogOffUser') && this.registration.getUserName())
      this.registration.unregisterUser().catch(ignoreError);
  }
}

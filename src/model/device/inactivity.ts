import { moment } from '../../core/date';
import { Container, Inject, Service } from '../../core/dependencyInjection';
import { ignoreError } from '../../core/ignoreError';
import { elapsedTime } from '../../core/time';
import { MdSettings } from '../../masterData/mdSettings';
import { readUnfinished, UNFINISHED_CHECK } from '../data/unfinishedCheck';
import { LONGEST_BREAK, OpenCheck } from '../openCheck';
import { Registration } from '../registration/registration';
import { StoredTexts } from '../storedTexts';
import { Authentication } from './authentication';

const USER_EVENTS = ['keydown', 'touchstart', 'mousedown'];
const MINUTE = 60_000;
const OPTIONS = { capture: true, passive: true };

/** The user whose screen has changed during his check. It is stored: a kill costs no log-off. */
const LEAVING_USER = 'leavingUser';

/**
 * A device that nobody uses logs its user off. Whoever walks round his vehicle has it in his pocket: he stays until he
 * has left the check.
 */
@Service()
export class Inactivity {
  @Inject(() => MdSettings) private readonly mdSettings!: MdSettings;
  @Inject(() => Registration) private readonly registration!: Registration;
  @Inject(() => Authentication) private readonly authentication!: Authentication;
  @Inject(() => OpenCheck) private readonly openCheck!: OpenCheck;
  @Inject(() => StoredTexts) private readonly texts!: StoredTexts;

  private userActivityListener?: () => void;
  /** By `elapsedTime`. */
  private lastUserActivity?: number;
  private leavingUser = '';

  constructor() {
    Container.fillInjectionsOf(this);
    this.texts.follow(LEAVING_USER, (text = '') => {
      this.leavingUser = text;
    });
  }

  /** The last run of the app may have ended in the check of a user who was to be logged off after it. */
  async start(): Promise<void> {
    if (!this.leavingUser) return;
    // He may go on with what he has just found. Whoever comes later may be somebody else.
    const found = readUnfinished(await this.texts.load(UNFINISHED_CHECK));
    if (found.some(({ time }) => moment().diff(time) < LONGEST_BREAK)) await this.openCheck.nextEnd();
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

  /** The screen went off, or somebody took up the device. */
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
    await this.openCheck.untilLeft();
    // By now it may be somebody else.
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

import { ignoreError } from '../../core/ignoreError';
import { elapsedTime } from '../../core/time';
import type { Model } from '../model';

const USER_EVENTS = ['keydown', 'touchstart', 'mousedown'];
const MINUTE = 60_000;
const OPTIONS = { capture: true, passive: true };

/** A device that nobody uses logs its user off. */
export const inactivity = {
  configureUserInactivityTimeout(): void {
    const isOn = this.mdSettings.getSettings('registerUser.inactivityLogOffTimeout') > 0;
    const listener = this._userActivityListener;
    if (isOn) {
      this._lastUserActivity ??= elapsedTime();
      if (listener) return;
      this._userActivityListener = () => {
        this._lastUserActivity = elapsedTime();
      };
      for (const type of USER_EVENTS) document.addEventListener(type, this._userActivityListener, OPTIONS);
    } else {
      if (listener) for (const type of USER_EVENTS) document.removeEventListener(type, listener, OPTIONS);
      this._userActivityListener = undefined;
      this._lastUserActivity = undefined;
    }
  },

  _logOffInactiveUser(): void {
    const timeout = this.mdSettings.getSettings('registerUser.inactivityLogOffTimeout');
    const now = elapsedTime();
    const isInactive = timeout > 0 && now - (this._lastUserActivity ?? now) >= timeout * MINUTE;
    if (isInactive && this.registration.getUserName()) this.registration.unregisterUser().catch(ignoreError);
  },

  /** The screen went off, or somebody took up the device. */
  _onUserPresentChanged(): void {
    if (this.mdSettings.getSettings('core.userLogin.autoLogOffUser') && this._isUserLoggedIn)
      this.logout(false).catch(ignoreError);
    if (this.mdSettings.getSettings('registerUser.autoLogOffUser') && this.registration.getUserName())
      this.registration.unregisterUser().catch(ignoreError);
  },
} satisfies ThisType<Model>;

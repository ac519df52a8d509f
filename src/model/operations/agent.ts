import type { MdmState, UpdateConstraints, UpdateRequest } from '../../../platform/plugins';
import { ignoreError } from '../../core/ignoreError';
import type { Model } from '../model';
import { UpdateLockType } from '../tourData/updateLocks';

/** When an update of the app may disturb the driver. */
const constraintsOfUpdates: Record<keyof UpdateConstraints, (model: Model) => boolean> = {
  WhenCurrentProcessingFinished: (model) => model.getActiveUpdateLock() === UpdateLockType.None,
  WhenEmployeeUnregistered: (model) => !model.registration.getDriverId(),
  WhenTourEnded: (model) => model.getTourState() === 0,
};

const constraintNames = Object.keys(constraintsOfUpdates) as (keyof UpdateConstraints)[];

const AUTHENTICATED = 1;
const UPDATE_PENDING = 1;

/** Reactions to the device management agent. */
export const agent = {
  /** One of the named conditions is enough; without any the update may start. */
  checkUpdateConstraints(constraints?: UpdateConstraints | null): boolean {
    const named = constraintNames.filter((name) => constraints?.[name]);
    return named.length === 0 || named.some((name) => constraintsOfUpdates[name](this));
  },

  _onMobileAgentStatusChanged({ versionName, webServicesAuthState }: MdmState): void {
    if (!versionName) return;
    if (versionName !== this._lastMobileAgentAppVersion) this.router.routeTo('lockedVersions');
    this._lastMobileAgentAppVersion = versionName;
    if (webServicesAuthState === this._lastMobileAgentWebServicesAuthStatus) return;
    this._lastMobileAgentWebServicesAuthStatus = webServicesAuthState;
    if (webServicesAuthState === AUTHENTICATED && this._authenticationState !== 'authenticated')
      this.heartbeat().catch(ignoreError);
  },

  _onApplicationUpdateRequest({ pendingState, constraints }: UpdateRequest): void {
    let text = 'ignored because of status';
    if (pendingState === UPDATE_PENDING) {
      const isAllowed = this.checkUpdateConstraints(constraints);
      this.mdm.setUpdateAllowed(isAllowed).catch(ignoreError);
      text = isAllowed ? 'update allowed (1)' : 'update not allowed (0)';
    }
    this._log('_onApplicationUpdateRequest', text, 'application', [
      ['pendingState', pendingState],
      ['constraints', JSON.stringify(constraints)],
    ]);
  },

  /** Some apps use the Bluetooth devices of this one: while such an app is in front, it lets go of them. */
  _onAppSwitch({ packageName }: { packageName: string }): boolean {
    const isBlacklisted =
      this.mdSettings
        .getSettings<string[] | undefined>('core.bt.blacklistedApplications')
        ?.includes(packageName) ?? false;
    if (isBlacklisted !== this.bluetooth.isAnySearchEnabled()) return true;
    this.bluetooth.setAnySearchEnabled(!isBlacklisted);
    if (isBlacklisted) this.bluetooth.turnOff();
    else this.bluetooth.turnOn();
    return true;
  },
} satisfies ThisType<Model>;

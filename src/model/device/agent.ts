/*
 * Turns events from outside the model into calls of its services. An update request is checked
 * against the conditions that it names, and the answer goes out through `Mdm`. For status events,
 * the last version and the last state are kept, so that a repeated event neither routes nor
 * authenticates again. When another app comes to the front, Bluetooth is switched to suit it. The
 * promises of the update answer and the heartbeat are not awaited, and their failures are ignored.
 */
import type { MdmState, UpdateConstraints, UpdateRequest } from '../../../platform/plugins';
import { Container, Inject, Service } from '../../core/dependencyInjection';
import { ignoreError } from '../../core/ignoreError';
import { Router } from '../../core/router';
import { Bluetooth } from '../../device/bluetooth';
import { Mdm } from '../../device/mdm';
import { MdSettings } from '../../masterData/mdSettings';
import { logModel } from '../modelLog';
import { OpenCheck } from '../openCheck';
import { Registration } from '../registration/registration';
import { TourState } from '../tourData/tourState';
import { UpdateLocks, UpdateLockType } from '../tourData/updateLocks';
import { Authentication } from './authentication';

const AUTHENTICATED = 1;
const UPDATE_PENDING = 1;

/** Handles events of the agent. */
@Service()
export class Agent {
  @Inject(() => UpdateLocks) private readonly updateLocks!: UpdateLocks;
  @Inject(() => OpenCheck) private readonly openCheck!: OpenCheck;
  @Inject(() => Registration) private readonly registration!: Registration;
  @Inject(() => TourState) private readonly tourState!: TourState;
  @Inject(() => Router) private readonly router!: Router;
  @Inject(() => Authentication) private readonly authentication!: Authentication;
  @Inject(() => Mdm) private readonly mdm!: Mdm;
  @Inject(() => MdSettings) private readonly mdSettings!: MdSettings;
  @Inject(() => Bluetooth) private readonly bluetooth!: Bluetooth;

  /** The conditions under which an update of the app does not disturb the driver. */
  private readonly constraints: Record<keyof UpdateConstraints, () => boolean> = {
    // Both parts must hold: an open check at which the driver is working blocks the update even if
    // no lock is active.
    WhenCurrentProcessingFinished: () =>
      this.updateLocks.getActiveUpdateLock() === UpdateLockType.None && !this.openCheck.isDriverAtWork(),
    WhenEmployeeUnregistered: () => !this.registration.getDriverId(),
    WhenTourEnded: () => this.tourState.getTourState() === 0,
  };
  /**
   * Undefined until the first event with a version name, so that version counts as new and leads
   * to the route.
   */
  private lastMobileAgentAppVersion?: string;
  private lastMobileAgentWebServicesAuthStatus?: number;

  constructor() {
    Container.fillInjectionsOf(this);
  }

  /** Whether an update of the app may start: if one of the given conditions is met, or if none is given. */
  checkUpdateConstraints(constraints?: UpdateConstraints | null): boolean {
    const names = Object.keys(this.constraints) as (keyof UpdateConstraints)[];
    // Keeps the conditions that the request sets to true. Names that the table of conditions does
    // not have are ignored. If the tour has ended but a driver is registered, a request with
    // WhenTourEnded and WhenEmployeeUnregistered is allowed, as one of the two is met.
    const named = names.filter((name) => constraints?.[name]);
    return named.length === 0 || named.some((name) => this.constraints[name]());
  }

  onMobileAgentStatusChanged({ versionName, webServicesAuthState }: MdmState): void {
    // Leaves before anything is remembered, so a state that comes without a version is still a
    // change when it comes with one.
    if (!versionName) return;
    if (versionName !== this.lastMobileAgentAppVersion) this.router.routeTo('lockedVersions');
    this.lastMobileAgentAppVersion = versionName;
    if (webServicesAuthState === this.lastMobileAgentWebServicesAuthStatus) return;
    // Stored before the heartbeat starts, so the same state does not start a second one, whether
    // or not the first has succeeded.
    this.lastMobileAgentWebServicesAuthStatus = webServicesAuthState;
    if (
      webServicesAuthState === AUTHENTICATED &&
      this.authentication.getAuthenticationState() !== 'authenticated'
    )
      this.authentication.heartbeat().catch(ignoreError);
  }

  onApplicationUpdateRequest({ pendingState, constraints }: UpdateRequest): void {
    let text = 'ignored because of status';
    // In other states the request is only logged, and `Mdm` gets no answer.
    if (pendingState === UPDATE_PENDING) {
      const isAllowed = this.checkUpdateConstraints(constraints);
      this.mdm.setUpdateAllowed(isAllowed).catch(ignoreError);
      text = isAllowed ? 'update allowed (1)' : 'update not allowed (0)';
    }
    logModel('_onApplicationUpdateRequest', text, 'application', [
      ['pendingState', pendingState],
      ['constraints', JSON.stringify(constraints)],
    ]);
  }

  /** Releases the Bluetooth devices while another app that needs them is in front. */
  onAppSwitch({ packageName }: { packageName: string }): boolean {
    // Without the setting, no app is on the list.
    const isBlacklisted =
      this.mdSettings
        .getSettings<string[] | undefined>('core.bt.blacklistedApplications')
        ?.includes(packageName) ?? false;
    // The search should be on exactly while the app in front is not on the list. If the two values
    // differ, this is already so: for a listed app (true) with the search off (false), nothing is
    // left to do. If they are equal, the search and Bluetooth are switched.
    if (isBlacklisted !== this.bluetooth.isAnySearchEnabled()) return true;
    this.bluetooth.setAnySearchEnabled(!isBlacklisted);
    if (isBlacklisted) this.bluetooth.turnOff();
    else this.bluetooth.turnOn();
    return true;
  }
}

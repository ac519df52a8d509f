import { setObjectValueCheckKo } from '../../core/objectPath';
import type { RegistrationVm } from '../registrationVm';

/** The device itself: its number, tour and branch. */
export const device = {
  registerDeviceId(): Promise<void> {
    return this.registration.setDeviceId(this.deviceId());
  },

  /** Registers the given tour, or the one in the field. */
  registerTourNo(tourNo?: string): Promise<void> {
    return this.registration.setTourNo(tourNo ?? this.tourNo());
  },

  registerBranch(): Promise<void> {
    return this.registration.setBranch(this.branch());
  },

  /**
   * Returns the tour that was registered last.
   *
   * @param member a member of this view model that also gets the value
   */
  getLastTourNo(member?: string): Promise<string | undefined> {
    return this._preset(member, this.registration.getLastTourNo());
  },

  getLastVehicleNo(member?: string): Promise<string | undefined> {
    return this._preset(member, this.registration.getLastVehicleNo());
  },

  getLastDriverNo(member?: string): Promise<string | undefined> {
    return this._preset(member, this.registration.getLastDriverNo());
  },

  async _preset(
    member: string | undefined,
    loading: Promise<string | undefined>,
  ): Promise<string | undefined> {
    const value = await loading;
    if (member) setObjectValueCheckKo(this, member, value);
    return value;
  },
} satisfies ThisType<RegistrationVm>;

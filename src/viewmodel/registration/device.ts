import { setObjectValueCheckKo } from '../../core/objectPath';
import type { Registration } from '../../model/registration/registration';
import type { RegistrationVm } from '../registrationVm';

/** The device itself: its number, tour and branch. */
export const device = {
  registerDeviceId(): Promise<void> {
    return this.registration.setDeviceId(this.deviceId());
  },

  /** That of the field, unless another one is given. */
  registerTourNo(tourNo?: string): Promise<void> {
    return this.registration.setTourNo(tourNo ?? this.tourNo());
  },

  registerBranch(): Promise<void> {
    return this.registration.setBranch(this.branch());
  },

  activateComObj(isActive: boolean): Promise<void> {
    return this.registration.activateComObj(isActive);
  },

  verifyRegistration(): Promise<void> {
    return this.registration.verifyRegistration();
  },

  registerDefinedValue(...values: Parameters<Registration['setDefinedValue']>): Promise<void> {
    return this.registration.setDefinedValue(...values);
  },

  unregisterAll(...flags: Parameters<Registration['unregisterAll']>): Promise<void> {
    return this.registration.unregisterAll(...flags);
  },

  /** Asks the back-end where the depots are. */
  updateDepotGeoFencing(): Promise<void> {
    return this.model.updateDepotGeoFencing();
  },

  /** Asks it for the places of the vehicle. */
  updateVehicleGeoFencing(): Promise<void> {
    return this.model.updateVehicleGeoFencing();
  },

  /** The last one that was registered. It also goes into the member of this view model that is named. */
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

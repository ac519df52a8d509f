import type { RegistrationVm } from '../registrationVm';

/** Logs the device and its user in at the back-end. With `sync`, the driver has to wait until the call has ended. */
export const logins = {
  getAppType(): string {
    return this.model.getAppType();
  },

  authenticateServer(sync?: boolean): Promise<void> {
    return this.model.authenticate(sync);
  },

  userLogin(sync: boolean, user: string, password: string): Promise<void> {
    return this.model.userLogin(sync, user, password);
  },

  logout(sync?: boolean): Promise<void> {
    return this.model.logout(sync);
  },

  smartLoginWithUser(user: string, password: string, sync?: boolean): Promise<unknown> {
    return this.model.smartLoginWithUser(user, password, sync);
  },

  smartLoginWithVehicleRegNo(plate: string, pin: string, sync?: boolean): Promise<unknown> {
    return this.model.smartLoginWithVehicleRegNo(plate, pin, sync);
  },

  smartLoginWithMobilePhoneNo(phoneNo: string, pin: string, sync?: boolean): Promise<unknown> {
    return this.model.smartLoginWithMobilePhoneNo(phoneNo, pin, sync);
  },

  smartLoginWithToken(token: string, sync?: boolean): Promise<unknown> {
    return this.model.smartLoginWithToken(token, sync);
  },

  /** Puts finished work into the queue, and sends the queue. Rejects if anything could not be sent. */
  triggerDataTransmission(sync?: boolean): Promise<void> {
    return this.model.triggerDataTransmission(sync);
  },
} satisfies ThisType<RegistrationVm>;

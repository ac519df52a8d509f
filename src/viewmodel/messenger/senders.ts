/*
 * Derives from the current registration who writes a message, and tells whether a given message is
 * the device's own. The setting picks one identity as sender, while the origin records all of them
 * together. Marking and reading use the check for own messages to leave these out.
 */
import { isWrittenBy, type Message, MessageSender } from '../../model/data/message';
import { Registration } from '../../model/data/registrationRecord';
import type { MessengerVm } from '../messengerVm';

/** The sender of messages: the device, its vehicle, its driver or its communication object. */
export const senders = {
  /** Whether the sender that the settings select is registered. */
  allowCreateNewMessage(): boolean {
    return this._findSender() !== null;
  },

  // Returns null if the selected identity is missing or the setting names no key of the table.
  // With "driver" and the driver id "17", the sender gets driverNo "17"; with an empty id, the
  // entry is false and the result null. "device" is not checked for an empty id.
  _findSender(): MessageSender | null {
    const { comObj, deviceId, driverId, vehicleNo } = this.baseVm.registration;
    const values = {
      comObj: comObj().valid && { comObj: comObj() },
      vehicle: !!vehicleNo() && { vehicleNo: vehicleNo() },
      driver: !!driverId() && { driverNo: driverId() },
      device: { deviceId: deviceId() },
    };
    const type = this.mdSettings.getSettings('core.messenger.senderType') as keyof typeof values;
    return values[type] ? Object.assign(new MessageSender(), values[type]) : null;
  },

  /** Returns everything that is registered on the device. */
  _getOrigin(): Registration {
    const { registration } = this.baseVm;
    const origin = new Registration();
    // An invalid object is not copied, so the origin keeps what a new Registration holds.
    if (registration.comObj().valid) origin.comObj = registration.comObj();
    origin.vehicle.vehicleNo = registration.vehicleNo();
    origin.driver.driverNo = registration.driverId();
    origin.coDriver.driverNo = registration.coDriverId();
    origin.subcontractor.subcontractorNo = registration.subcontractorNo();
    return Object.assign(origin, {
      deviceId: registration.deviceId(),
      branch: registration.branch(),
      tourNo: registration.tourNo(),
    });
  },

  isSelfCreated(message?: Message | null): boolean {
    if (!message) return false;
    const { comObj, deviceId, driverId, vehicleNo } = this.baseVm.registration;
    return isWrittenBy(message, {
      comObj: comObj(),
      vehicleNo: vehicleNo(),
      driverNo: driverId(),
      deviceId: deviceId(),
    });
  },

  concatSenderIds(message: Message): string {
    return this._getSenderIds(message).join(', ');
  },

  getFirstSenderId(message: Message): string | undefined {
    return this._getSenderIds(message)[0];
  },

  // Drops empty values and nested objects. A sender with deviceId "D1", an empty driverNo and an
  // object as comObj gives ["D1"]. The order is that of the sender's properties, which decides
  // what getFirstSenderId returns.
  _getSenderIds({ sender }: Message): string[] {
    return Object.values(sender)
      .filter((value) => value && typeof value !== 'object')
      .map(String);
  },
} satisfies ThisType<MessengerVm>;

import { isSet, keep } from '../../core/fields';
import { AddInfo } from '../data/addInfo';
import { isWrittenBy, type Message } from '../data/message';
import type { Model } from '../model';

/** Dispatchers see that their messages have come. */
export const messageReceipts = {
  /**
   * The back-end brings what it takes for undelivered, also what is stored already: the app has ended before it told.
   *
   * @param messages its answer
   */
  async _confirmMessages(messages: readonly Message[]): Promise<void> {
    const { comObj, vehicle, driver, deviceId } = this.registration.getRegistration();
    const writer = { comObj, vehicleNo: vehicle.vehicleNo, driverNo: driver.driverNo, deviceId };
    const isOpen = (message: Message) => !message.currentStatus.received && !isWrittenBy(message, writer);
    const open = messages.filter(isOpen);
    const known = new Set(open.filter(({ dbId }) => !dbId).map(({ messageId }) => messageId));
    const stored = known.size > 0 ? await this._repository.loadUnconfirmedMessages() : [];
    const received = [
      ...open.filter(({ dbId }) => dbId),
      ...stored.filter(({ messageId }) => known.has(messageId)),
    ];
    if (received.length === 0) return;
    for (const { currentStatus } of received) currentStatus.addInfo = this.describeVehicle();
    await this.markMessagesAsReceived(this._makeMessageSet(received));
  },

  /** What is known of the vehicle, for a status that the device reports. Null: nothing. */
  describeVehicle(
    withPosition = true,
    withMileage = true,
    withFuelConsumption = true,
    withFuelLevel = true,
    withGasConsumption = true,
  ): AddInfo | null {
    const { geoModule, truckInfoModule } = this;
    const values = keep(isSet, {
      geoPos: withPosition && geoModule.currentPosition(),
      mileage: withMileage && truckInfoModule.currentMileage(),
      fuelConsumption: withFuelConsumption && truckInfoModule.currentFuelConsumption(),
      fuelLevel: withFuelLevel && truckInfoModule.currentFuelLevel(),
      gasConsumption: withGasConsumption && truckInfoModule.currentGasConsumption(),
    });
    if (Object.keys(values).length === 0) return null;
    return Object.assign(new AddInfo(), { refId: this.generateUniqueId() }, values);
  },
} satisfies ThisType<Model>;

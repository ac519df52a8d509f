import { ignoreError } from '../../core/ignoreError';
import { RegistrationType, VehicleLogon } from '../utils/appConstants';
import type { Registration } from './registration';
import { isSameVehicle, type NamedVehicle } from './vehicleNames';

const BOX = 'DRAVIK';

/** The connection with the box of the vehicle, which reports mileage, fuel and the drivers' cards. */
export const vehicleBox = {
  /** Disconnects from the box if the driver has chosen the vehicle, because the box then belongs to another vehicle. */
  async disconnectBox(): Promise<void> {
    const isChosen = this.record.vehicle.registrationType === RegistrationType.DRIVER;
    if (!isChosen || this.logonMode !== VehicleLogon.HYBRID_DRAVIK) return;
    this.bluetooth.stopDravikAccess();
    await this.model.setBluetoothDeviceData('', '', BOX);
  },

  /**
   * Disconnects from the box of the former vehicle. Otherwise, the data of this box would be used for the next vehicle.
   *
   * A box that belongs to a vehicle is stored without an address, only by its name. A box with an address was assigned
   * to this device, and stays stored.
   */
  async disconnectBoxOf(former: NamedVehicle): Promise<void> {
    const { bluetooth } = this;
    const { vehicle } = this.record;
    if (vehicle.vehicleNo === former.vehicleNo || isSameVehicle(former, vehicle)) return;
    const loading = this.repository.loadBluetoothDeviceData(BOX);
    // This write begins before the next vehicle is stored, so that a killed app does not assign the old box to that
    // vehicle.
    this.repository.forgetNamedBluetoothDevice(BOX).catch(ignoreError);
    const { deviceName, deviceAddress } = await loading;
    if (!deviceName) return;
    if (!deviceAddress) {
      // The address is read first, because it is cleared when the access ends.
      const address = bluetooth.getDravikDeviceAddress();
      bluetooth.stopDravikAccess();
      if (address) bluetooth.removeDeviceBondWithDevice(address);
      await this.model.setBluetoothDeviceData('', '', BOX);
    } else if (bluetooth.isDravikStarted() > 0 && bluetooth.getDravikDeviceName() !== deviceName) {
      bluetooth.stopDravikAccess();
      const pin = this.mdSettings.getSettings('core.bt.pairingPin');
      bluetooth.startDravikAccess(deviceName, deviceAddress, pin);
    }
  },
} satisfies ThisType<Registration>;

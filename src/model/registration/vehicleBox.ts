import { ignoreError } from '../../core/ignoreError';
import { RegistrationType, VehicleLogon } from '../utils/appConstants';
import type { Registration } from './registration';
import { isSameVehicle, type NamedVehicle } from './vehicleNames';

const BOX = 'DRAVIK';

/** The box of the vehicle tells mileage, fuel and cards. */
export const vehicleBox = {
  /** A driver who chose his vehicle himself is done with the box of another one. */
  async leaveBox(): Promise<void> {
    const isChosen = this.record.vehicle.registrationType === RegistrationType.DRIVER;
    if (!isChosen || this.logonMode !== VehicleLogon.HYBRID_DRAVIK) return;
    this.bluetooth.stopDravikAccess();
    await this.model.setBluetoothDeviceData('', '', BOX);
  },

  /**
   * What it tells would count for the next vehicle. Boxes of vehicles are stored by their names alone; one with an
   * address was assigned to this device, and stays.
   */
  async leaveBoxOf(former: NamedVehicle): Promise<void> {
    const { bluetooth } = this;
    const { vehicle } = this.record;
    if (vehicle.vehicleNo === former.vehicleNo || isSameVehicle(former, vehicle)) return;
    const loading = this.repository.loadBluetoothDeviceData(BOX);
    // Begun before the next vehicle is stored: an app that is killed now does not take the box for that one's.
    this.repository.forgetNamedBluetoothDevice(BOX).catch(ignoreError);
    const { deviceName, deviceAddress } = await loading;
    if (!deviceName) return;
    if (!deviceAddress) {
      // The end of the access clears it.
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

import { ignoreError } from '../../core/ignoreError';
import type { Vehicle } from '../data/vehicle';
import { RegistrationType, VehicleLogon } from '../utils/appConstants';
import type { Registration } from './registration';

const BOX = 'DRAVIK';

export type FormerVehicle = Pick<Vehicle, 'vehicleNo' | 'vehicleRegNo' | 'vehicleIdentNo'>;

/** Some pages take the plate for the number, and boxes take the identification for it. */
const namesOf = ({ vehicleNo, vehicleRegNo, vehicleIdentNo }: FormerVehicle) =>
  [vehicleNo, vehicleRegNo, vehicleIdentNo].filter(Boolean);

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
  async leaveBoxOf(former: FormerVehicle): Promise<void> {
    const { bluetooth } = this;
    const { vehicle } = this.record;
    if (vehicle.vehicleNo === former.vehicleNo) return;
    const formerNames = namesOf(former);
    if (namesOf(vehicle).some((name) => formerNames.includes(name))) return;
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

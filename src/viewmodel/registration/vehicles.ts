import { ignoreError } from '../../core/ignoreError';
import { waitAtMost } from '../../core/waitAtMost';
import { toText } from '../../model/registration/items';
import { isNamed, isSamePlate } from '../../model/registration/vehicleNames';
import { RegistrationType } from '../../model/utils/appConstants';
import { mapVehicleMasterDataFleetData } from '../../model/webservice/task/registrationAnswer';
import type { RegistrationVm } from '../registrationVm';
import { read, type Selected } from './entries';

/** Where the device keeps the last vehicle. */
const LAST_VEHICLE = 'lastVehicleNo';
/** What the boxes of vehicles are called. */
const BOX_NAME = 'MOX Dravik premium <$DRAVIKLICENCE$>';

/**
 * The vehicle that the device is registered with. `onlyOnline`: a registration that does not reach the back-end fails
 * and is not sent later.
 */
export const vehicles = {
  /** Registers the vehicle that was selected, or else typed. */
  async registerVehicle(onlyOnline?: boolean): Promise<void> {
    const typed = this.searchTextVehicle();
    if (!this.selectedVehicle() && !this.vehicleNo() && typed) {
      const text = typed.trim().toLowerCase();
      this.selectedVehicle(this.searchItemBySearchText('', this.viewVehicleList, text) || undefined);
    }
    this._forgetFormerVehicle(toText(read(this.selectedVehicle(), 'No')) || this.vehicleNo());
    await this._registerSelected(onlyOnline);
  },

  /**
   * The same online, for a driver who goes on without the answer when it does not come in time. The back-end learns of
   * the vehicle in the end.
   *
   * @param longest in milliseconds
   */
  async registerVehicleInTime(longest: number): Promise<void> {
    const registering = this.registration.tellInTheEnd(this.registerVehicle(true));
    registering.catch(ignoreError);
    await waitAtMost(longest, registering, undefined);
  },

  async _registerSelected(onlyOnline?: boolean): Promise<void> {
    const selected = this.selectedVehicle();
    const No = read(selected, 'No');
    const RegistrationNo = read(selected, 'RegistrationNo');
    const Type = read(selected, 'Type');
    const Fleets = read(selected, 'Fleets');
    if (No) this.vehicleNo(toText(No));
    if (RegistrationNo) this.vehicleRegNo(toText(RegistrationNo));
    if (Type) this.vehicleSubType(toText(Type));
    if (Fleets) this.vehicleFleets(mapVehicleMasterDataFleetData(Fleets as object[]));
    const type = this._findRegistrationType();
    if (type === RegistrationType.DRAVIK) await this._leaveOtherBox(toText(read(selected, 'name')));
    await this.registerVehicleNo(type, false, onlyOnline);
    this.typeOfRadiusSearch('');
    this._rememberVehicle(type);
    this.vehicleRegistrationType = this.getDravikType();
    this._bindBoxes().catch(ignoreError);
    await this.model.savePersistantData(LAST_VEHICLE, this.registeredVehicleNo());
  },

  /** What `registerVehicle` registers the vehicle by: the box that was found, the list, or the driver. */
  _findRegistrationType(): string {
    const selected = this.selectedVehicle();
    if (read(selected, 'address')) return RegistrationType.DRAVIK;
    return selected ? RegistrationType.MASTER_DATA : RegistrationType.MANUALLY;
  },

  /** Whether `registerVehicle` has an effect. */
  canRegisterVehicle(): boolean {
    return !this.registration.keepsVehicle(this._findRegistrationType());
  },

  /** Registers number and plate as they stand in the fields. */
  async registerVehicleNo(
    registrationType?: string,
    isByDriver?: boolean,
    onlyOnline?: boolean,
  ): Promise<void> {
    await this._registerFields(registrationType, isByDriver, onlyOnline);
    // By the mode of the settings another one may have stayed.
    this.registeredVehicleNo(this.registration.getVehicleNo());
  },

  /** What registered the vehicle before is kept. */
  async registerVehicleRegNo(): Promise<void> {
    this._forgetFormerVehicle(this.vehicleNo());
    await this._registerFields();
  },

  async _registerFields(
    registrationType?: string,
    isByDriver?: boolean,
    onlyOnline?: boolean,
  ): Promise<void> {
    this._noteRegistered('vehicleNo', 'vehicleRegNo', 'vehicleSubType');
    await this.registration.setVehicleNo(
      this.vehicleNo(),
      this.vehicleRegNo(),
      this.vehicleSubType(),
      this.vehicleSymbolicName(),
      registrationType,
      isByDriver,
      false,
      onlyOnline,
      this.vehicleFleets(),
    );
  },

  /** Gives whether the driver has entered the registered vehicle, whose plate stays as it is registered. */
  takeOwnVehicle(): boolean {
    const plate = toText(read(this.selectedVehicle(), 'RegistrationNo')) || this.vehicleRegNo();
    const ownPlate = this.registration.getVehicleRegNo();
    // Earlier versions have kept the plates of vehicles that were only checked.
    const isOwn = !!this.registration.getVehicleNo() && isSamePlate(plate, ownPlate);
    if (isOwn) this.vehicleRegNo(ownPlate);
    return isOwn;
  },

  /** Keeps the plate on the device alone. */
  saveVehicleRegNo(): Promise<void> {
    this._noteRegistered('vehicleRegNo');
    return this.registration.setVehicleRegNo(this.vehicleRegNo());
  },

  async unregisterVehicle(onlyOnline?: boolean): Promise<void> {
    this.vehicleNo('');
    this.vehicleRegNo('');
    this.vehicleIdentNo('');
    this.vehicleSymbolicName('');
    this.vehicleSubType('');
    this.vehicleFleets([]);
    this.vehicleRegistrationType = '';
    this.selectedVehicle(null);
    this.typeOfRadiusSearch('');
    this.searchTextTrailer('');
    this.searchTextVehicle('');
    await this.registerVehicleNo('', false, onlyOnline);
    this._rememberVehicle('');
    const { periphery } = this.baseVm;
    periphery.removeBluetoothBondWithDevice('DRAVIK');
    periphery.setBluetoothDevicesByRegistration().catch(ignoreError);
    await this.model.savePersistantData(LAST_VEHICLE, this.registeredVehicleNo());
  },

  /** After a registration that failed: registers the last good vehicle again. */
  async recoverVehicleRegistration(): Promise<void> {
    this.vehicleNo(this.rollbackVehicleNo);
    this.registeredVehicleNo(this.rollbackVehicleNo);
    this.vehicleRegNo(this.rollbackVehicleRegNo);
    this.vehicleSubType(this.rollbackVehicleSubType);
    this.vehicleRegistrationType = this.rollbackVehicleRegistrationType;
    this.selectedVehicle(this.rollbackSelectedVehicle);
    this.vehicleFleets(this.rollbackVehicleFleets);
    // Not the typed text: that is the vehicle that could not be registered.
    await this._registerSelected(true);
  },

  /** Connects with what the registered vehicle has on board. */
  async _bindBoxes(): Promise<void> {
    // The driver may have chosen the next one while this one was being registered.
    const selected = this.selectedVehicle();
    if (this.btLogonMode.includes(this.vehicleLogonMode)) await this._bindBox(selected);
    await this.baseVm.periphery.setBluetoothDevicesByRegistration();
  },

  /** That of the former vehicle would tell its mileage for this one, until the back-end has answered. */
  async _leaveOtherBox(name: string): Promise<void> {
    const { periphery } = this.baseVm;
    const { deviceName, deviceAddress } = await periphery.getBluetoothDevice('DRAVIK');
    const isOther = !!name && !!deviceName && name !== deviceName;
    if (isOther && !deviceAddress) periphery.removeBluetoothBondWithDevice('DRAVIK');
  },

  async _bindBox(selected: Selected): Promise<void> {
    const { periphery } = this.baseVm;
    const { deviceName, deviceAddress } = await periphery.getBluetoothDevice('DRAVIK');
    const isByBox = this.vehicleRegistrationType === RegistrationType.DRAVIK && !!read(selected, 'No');
    if (isByBox && !deviceAddress) {
      const name = read(selected, 'address') ? toText(read(selected, 'name')) : '';
      if (name && name !== deviceName) {
        periphery.setBluetoothDevice({ address: '', name, btDeviceType: 'DRAVIK' });
        return;
      }
      if (!name) await periphery.setBluetoothDevicesByRegistration(BOX_NAME);
    }
    // After a restart nobody has asked for the box yet.
    if (deviceName && periphery.dravikIsStarted() < 1) await periphery.startDravik();
  },

  /** What registered the vehicle: a `RegistrationType`. */
  getDravikType(): string {
    return this.registration.getDravikType();
  },

  /** What is known of the registered vehicle does not pass to the next one. */
  _forgetFormerVehicle(vehicleNo: string): void {
    const former = this.registration.getVehicle();
    if (vehicleNo === former.vehicleNo || isNamed(former, vehicleNo)) return;
    this.vehicleSubType('');
    this.vehicleFleets([]);
    if (this.vehicleRegNo() === former.vehicleRegNo) this.vehicleRegNo('');
  },

  _rememberVehicle(registrationType: string): void {
    this.rollbackVehicleNo = this.vehicleNo();
    this.rollbackVehicleRegNo = this.vehicleRegNo();
    this.rollbackVehicleSubType = this.vehicleSubType();
    this.rollbackVehicleRegistrationType = registrationType;
    this.rollbackSelectedVehicle = this.selectedVehicle();
    this.rollbackVehicleFleets = this.vehicleFleets();
  },
} satisfies ThisType<RegistrationVm>;

import { ignoreError } from '../../core/ignoreError';
import { waitAtMost } from '../../core/waitAtMost';
import { toText } from '../../model/registration/registrationItems';
import { isNamed, isSamePlate } from '../../model/registration/vehicleNames';
import { RegistrationType } from '../../model/utils/appConstants';
import { mapVehicleMasterDataFleetData } from '../../model/webservice/task/registrationAnswer';
import type { RegistrationVm } from '../registrationVm';
import { read, type Selected } from './selectedEntry';

/** Name of the stored text with the last vehicle. */
const LAST_VEHICLE = 'lastVehicleNo';
/** Template for the names of the vehicles' boxes. */
const BOX_NAME = 'MOX Dravik premium <$DRAVIKLICENCE$>';

/**
 * Registers the vehicle of the device. With `onlyOnline`, a registration that does not reach the back-end fails and is
 * not sent later.
 */
export const vehicles = {
  /** Registers the selected vehicle, or else the typed one. */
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
   * Registers the vehicle online, but resolves without an answer if that takes too long, so that the driver can
   * continue. The back-end then gets the vehicle later.
   *
   * @param longest in milliseconds
   */
  async registerVehicleInTime(longest: number): Promise<void> {
    const registering = this.registration.resendIfFailed(this.registerVehicle(true));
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

  /** Returns the registration type that `registerVehicle` uses: by a found box, by the list, or by the driver. */
  _findRegistrationType(): string {
    const selected = this.selectedVehicle();
    if (read(selected, 'address')) return RegistrationType.DRAVIK;
    return selected ? RegistrationType.MASTER_DATA : RegistrationType.MANUALLY;
  },

  /** Whether `registerVehicle` has an effect. In some modes, the device keeps its vehicle. */
  canRegisterVehicle(): boolean {
    return !this.registration.keepsVehicle(this._findRegistrationType());
  },

  /** Registers the vehicle whose number and plate are in the fields. */
  async registerVehicleNo(
    registrationType?: string,
    isByDriver?: boolean,
    onlyOnline?: boolean,
  ): Promise<void> {
    await this._registerFields(registrationType, isByDriver, onlyOnline);
    // In some modes, the former vehicle may have stayed registered.
    this.registeredVehicleNo(this.registration.getVehicleNo());
  },

  /** Registers the vehicle whose number and plate are in the fields, with the present registration type. */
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
    const vehicle = {
      vehicleNo: this.vehicleNo(),
      vehicleRegNo: this.vehicleRegNo(),
      vehicleSubType: this.vehicleSubType(),
      vehicleSymbolicName: this.vehicleSymbolicName(),
      fleets: this.vehicleFleets(),
      registrationType,
      isByDriver,
    };
    await this.registration.registerVehicle(vehicle, { discardOnFailure: onlyOnline });
  },

  /**
   * Returns whether the driver has entered the registered vehicle. If so, the field gets the plate in its registered
   * form.
   */
  takeOwnVehicle(): boolean {
    const plate = toText(read(this.selectedVehicle(), 'RegistrationNo')) || this.vehicleRegNo();
    const ownPlate = this.registration.getVehicleRegNo();
    // Without a number, the plate may belong to a vehicle that was only checked: earlier versions have stored such
    // plates.
    const isOwn = !!this.registration.getVehicleNo() && isSamePlate(plate, ownPlate);
    if (isOwn) this.vehicleRegNo(ownPlate);
    return isOwn;
  },

  /** Stores the plate on the device, without sending it to the back-end. */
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

  /** Restores the last successful registration of a vehicle after a failed one. */
  async recoverVehicleRegistration(): Promise<void> {
    this.vehicleNo(this.rollbackVehicleNo);
    this.registeredVehicleNo(this.rollbackVehicleNo);
    this.vehicleRegNo(this.rollbackVehicleRegNo);
    this.vehicleSubType(this.rollbackVehicleSubType);
    this.vehicleRegistrationType = this.rollbackVehicleRegistrationType;
    this.selectedVehicle(this.rollbackSelectedVehicle);
    this.vehicleFleets(this.rollbackVehicleFleets);
    // The typed text is not used, because it names the vehicle that could not be registered.
    await this._registerSelected(true);
  },

  /** Connects with the boxes of the registered vehicle. */
  async _bindBoxes(): Promise<void> {
    // The selection is read first, because the driver may select another vehicle meanwhile.
    const selected = this.selectedVehicle();
    if (this.btLogonMode.includes(this.vehicleLogonMode)) await this._bindBox(selected);
    await this.baseVm.periphery.setBluetoothDevicesByRegistration();
  },

  /**
   * Disconnects the box of the former vehicle. Otherwise, its mileage would count for the new vehicle until the
   * back-end has answered.
   */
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
    // After a restart of the app, the connection with the box has not been started yet.
    if (deviceName && periphery.dravikIsStarted() < 1) await periphery.startDravik();
  },

  /** Returns the `RegistrationType` of the vehicle. */
  getDravikType(): string {
    return this.registration.getDravikType();
  },

  /** Clears the details of the registered vehicle, so that another one does not get them. */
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

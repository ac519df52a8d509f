import { WebServiceError } from '../../core/errors';
import { ignoreError } from '../../core/ignoreError';
import type { MasterDataEntry } from '../../masterData/mdArrayManager';
import type { Model } from '../../model/model';
import { toText } from '../../model/registration/registrationItems';
import { RegistrationType, VehicleLogon } from '../../model/utils/appConstants';
import type { RegistrationVm } from '../registrationVm';
import { toSearchText } from './listTexts';
import { read } from './selectedEntry';

/** Names of the members of `RegistrationVm` for the driver and for the co-driver. */
const roles = {
  driver: {
    id: 'driverId',
    registeredId: 'registeredDriverId',
    rollbackId: 'rollbackDriverId',
    selected: 'selectedDriver',
    searchText: 'searchTextDriver',
    list: 'viewDriverList',
    kind: 'DRIVER',
    signature: 'driverSignature',
    signatureLength: 'driverSignatureLength',
    password: 'driverIdPassword',
    usesPassword: 'useDriverPassword',
    invalid: 'invalidDriver',
  },
  coDriver: {
    id: 'coDriverId',
    registeredId: 'registeredCoDriverId',
    rollbackId: 'rollbackCoDriverId',
    selected: 'selectedCoDriver',
    searchText: 'searchTextCoDriver',
    list: 'viewCoDriverList',
    kind: 'CODRIVER',
    signature: 'coDriverSignature',
    signatureLength: 'coDriverSignatureLength',
    password: 'coDriverIdPassword',
    usesPassword: 'useCoDriverPassword',
    invalid: 'invalidCoDriver',
  },
} as const;
type Role = (typeof roles)[keyof typeof roles];

interface Signature {
  data: string;
  name: string;
}

const signatureOf = (data: string, name: string): Signature | undefined =>
  data ? { data, name } : undefined;

/** Registers the driver and the co-driver. */
export const drivers = {
  /** Registers the driver and the co-driver whose numbers are in the fields. */
  registerDriverId(onlyOnline?: boolean, registrationType?: string): Promise<void> {
    return this._registerPeople(
      onlyOnline,
      registrationType,
      signatureOf(this.driverSignature(), this.driverSignerName()),
      signatureOf(this.coDriverSignature(), this.coDriverSignerName()),
    );
  },

  _registerPeople(
    onlyOnline?: boolean,
    registrationType?: string,
    signature?: Signature,
    coSignature?: Signature,
  ): Promise<void> {
    return this.registration.registerDrivers(
      { driverNo: this.driverId(), driverCardNo: this.driverCardNo(), signature },
      { driverNo: this.coDriverId(), driverCardNo: this.coDriverCardNo(), signature: coSignature },
      registrationType,
      { discardOnFailure: onlyOnline },
    );
  },

  async registerDriver(): Promise<void> {
    await this._registerPerson(roles.driver);
    // In this mode, the driver decides which vehicle is registered, even if the box reports another one.
    if (this.vehicleLogonMode === VehicleLogon.HYBRID_DRAVIK)
      this.registerVehicleNo(RegistrationType.DRIVER, true).catch(ignoreError);
  },

  registerCoDriver(): Promise<void> {
    return this._registerPerson(roles.coDriver);
  },

  async _registerPerson(role: Role): Promise<void> {
    const id = this[role.id];
    if (this.showMasterDataDriverList) {
      const selected = this[role.selected]();
      const chosen = selected ? toText(read(selected, 'No')) : this[role.searchText]();
      if (chosen) id(chosen);
    }
    this[role.registeredId](id());
    await this.registerDriverId(this.onlyOnlineLogin);
    this[role.rollbackId] = id();
  },

  unregisterDriver(): Promise<void> {
    return this._unregisterPerson(roles.driver);
  },

  unregisterCoDriver(): Promise<void> {
    return this._unregisterPerson(roles.coDriver);
  },

  async _unregisterPerson(role: Role): Promise<void> {
    for (const field of [role.id, role.searchText, role.registeredId] as const) this[field]('');
    this[role.selected](null);
    this._clearSignature(role);
    await this.registerDriverId(this.onlyOnlineLogin);
    this[role.rollbackId] = '';
  },

  /** Restores the last successful registration after a failed one. The typed numbers stay in the fields. */
  async recoverDriverRegistration(): Promise<void> {
    this.driverEditfieldInput = this.driverId();
    this.codriverEditfieldInput = this.coDriverId();
    for (const role of [roles.driver, roles.coDriver]) {
      this[role.id](this[role.rollbackId]);
      this[role.registeredId](this[role.rollbackId]);
    }
    try {
      // The signatures are left out, because they belong to the people who could not be registered.
      await this._registerPeople(this.onlyOnlineLogin);
    } finally {
      if (this.driverEditfieldInput) this.driverId(this.driverEditfieldInput);
      if (this.codriverEditfieldInput) this.coDriverId(this.codriverEditfieldInput);
    }
  },

  /** Whether all required drivers are registered. The result is stored on the device. */
  checkRegisterDriverComplete(): boolean {
    const needsCoDriver = !['no', 'optional'].includes(this.coDriverNeeded());
    const isComplete = this.driverRegistered() && (!needsCoDriver || this.coDriverRegistered());
    this.registeredComplete(isComplete);
    this.setRegistrationState(Number(isComplete)).catch(ignoreError);
    return isComplete;
  },

  async setRegistrationState(state: number): Promise<void> {
    if (state !== this._registrationState()) await this.registration.setRegistrationState(state);
  },

  getRegistrationState(): number {
    return this._registrationState();
  },

  /**
   * Checks whether the driver is known and the password is right. Returns "valid", "invalidDriver" or
   * "invalidCoDriver". Returns "noData" if the device does not know the driver and the back-end could not be asked.
   */
  async checkMasterDataDriver(isCoDriver?: boolean): Promise<string> {
    const role = isCoDriver ? roles.coDriver : roles.driver;
    if (this._isDriverValid(role)) return 'valid';
    try {
      await this.baseVm.software.requestDriverMasterData(undefined, true);
    } catch (error) {
      if (error instanceof WebServiceError) return 'noData';
      throw error;
    }
    return this._isDriverValid(role) ? 'valid' : role.invalid;
  },

  _isDriverValid(role: Role): boolean {
    const number = read(this[role.selected](), 'No') || this[role.id]();
    const [entry] = this.getMasterDataDriverByKeyValue('No', number);
    if (!entry) return false;
    const password = toText(entry.DeviceLogin);
    return !this[role.usesPassword] || !password || password === this[role.password]();
  },

  /** Asks the back-end for the driver whose licence has the tag with this serial number. */
  driverLicenseCheck(serialNumber: string): ReturnType<Model['driverLicenseCheck']> {
    return this.model.driverLicenseCheck(serialNumber);
  },

  /** Requests the time at which the driver has to show the licence next. */
  updateDriverLicenseCheckData(): Promise<void> {
    return this.model.checkDriverLicenseTask();
  },

  getDriver(): MasterDataEntry[] {
    return this.mdDriver.getData();
  },

  /** Finds drivers by a value. The text "7" also finds the number 7. */
  getMasterDataDriverByKeyValue(key: string, value: unknown): MasterDataEntry[] {
    return this.mdDriver.filterByKeyValue(key, value, true);
  },

  /**
   * Fills the list. Returns whether the registered driver was selected in it.
   *
   * @param filter an expression that returns the entries of `list` to show
   */
  setDriverForListView(filter?: string): boolean {
    return this._fillDriverList(roles.driver, filter);
  },

  setCoDriverForListView(filter?: string): boolean {
    return this._fillDriverList(roles.coDriver, filter);
  },

  _fillDriverList(role: Role, filter?: string): boolean {
    if (!this.useDriverMasterData) return false;
    const sortedBy = this.mdSettings.getSettings('core.registration.driver.sortMasterDataDriverListBy');
    const list = this.mdDriver.sorted(sortedBy || undefined);
    const filtered: unknown =
      filter && list.length
        ? this._evaluate(filter, { list }, 'setDriverForListView', 'showDriverFuncktion')
        : list;
    this[role.list](Array.isArray(filtered) ? filtered : list);
    const id = this[role.id]();
    if (id) this[role.selected](this[role.list]().find(({ No }) => toText(No) === id) ?? { No: id });
    return !!id;
  },

  /** Whether the page of the driver, or of the co-driver ("CODRIVER"), may be confirmed. */
  checkViewAllowDriverRegistration(kind?: string): boolean {
    const role = kind === 'CODRIVER' ? roles.coDriver : roles.driver;
    const matchText = toSearchText(this[role.searchText](), this[role.selected]());
    if (!matchText) return false;
    // The page of the co-driver may show the list of the drivers.
    const list = this[role.list]().length ? this[role.list] : this.viewDriverList;
    return !this.checkDriverMasterData || !!this.searchItemBySearchText(role.kind, list, matchText);
  },

  /** Saves the language in which the back-end writes to the driver. */
  setDriverLanguage(language: string): Promise<void> {
    return this.registration.saveDriverPreferredLanguage(language);
  },

  resetSignature(isCoDriver?: boolean): true {
    return this._clearSignature(isCoDriver ? roles.coDriver : roles.driver);
  },

  _clearSignature(role: Role): true {
    this[role.signature]('');
    this[role.signatureLength](0);
    return true;
  },
} satisfies ThisType<RegistrationVm>;

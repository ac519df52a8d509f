import { ignoreDependencies, toJSON } from 'knockout';
import { ignoreError } from '../../core/ignoreError';
import { evaluateSetting } from '../../core/settingsExpression';
import { Address } from '../../model/data/address';
import type { CoupledLoadingUnit } from '../../model/data/checkResult';
import type { VehicleCheckResult } from '../../model/data/vehicleCheckResult';
import type { VehicleCheckStatus } from '../../model/data/vehicleCheckStatus';
import type { VehicleCheckVm } from '../vehicleCheckVm';
import { fieldsOf, RESULT_AREA } from './checkTree';
import { inOrder } from './recording';
import { defaultValue, effectsOf, offeredValues, type ResultValue } from './resultValues';
import { SWAP_BODY } from './selection';
import { Signer } from './signer';

/** Where the last check of the device is stored. */
export const LAST_CHECK = 'lastVehicleCheck';

const choices = ['Ok', 'Nok', 'Hok'] as const;

/** Selects one of the results that a list without results of its own offers. */
const chooseFixed = (of: '_status' | '_statusTrailer', choice: (typeof choices)[number]) =>
  function (this: VehicleCheckVm, value: string): void {
    for (const each of choices) this[`${of}${each}Flag`](each === choice);
    this.data()[of === '_status' ? 'value' : 'trailerValue'] = value;
  };

function readContacts(text?: string | null): Address[] {
  try {
    const contacts: { name: string; email: string }[] = JSON.parse(text ?? '');
    return contacts.map(({ name, email }) => Object.assign(new Address(), { name1: name, email }));
  } catch {
    return [];
  }
}

/** The overall result, the signatures, and the way of a check into the queue. */
export const result = {
  /**
   * The result that counts when the signer chooses none, or all results to choose from. Of these the first one is
   * chosen, unless the driver has made a choice that still holds.
   */
  getResultStatus(offers?: boolean): ResultValue[] | string | undefined {
    const type = this.checkVehicleVisible('truck') ? 'truck' : this.vehicleType();
    const area = this._areas(type).find(({ name }) => name === RESULT_AREA);
    const stored = area && fieldsOf(area)['.status'];
    if (!offers) return defaultValue(stored);
    const offered = offeredValues(stored);
    if (offered.length) ignoreDependencies(() => this._offer(offered));
    return offered;
  },

  _offer(values: ResultValue[]): void {
    const chosen = values.find(({ value }) => value === this.data().value);
    const holds = chosen && (!chosen.hint || this.checkResultListVisible());
    this.switchStatusFlag((holds ? chosen : values[0]).value);
    this.resultStatusList(values);
  },

  switchStatusFlag(value: string): void {
    this._statusFlag(value);
    this.data().value = value;
  },

  switchStatusTrailerFlag(value: string): void {
    this._statusTrailerFlag(value);
    this.data().trailerValue = value;
  },

  switchStatusOkFlag: chooseFixed('_status', 'Ok'),
  switchStatusNokFlag: chooseFixed('_status', 'Nok'),
  switchStatusHokFlag: chooseFixed('_status', 'Hok'),
  switchStatusTrailerOkFlag: chooseFixed('_statusTrailer', 'Ok'),
  switchStatusTrailerNokFlag: chooseFixed('_statusTrailer', 'Nok'),
  switchStatusTrailerHokFlag: chooseFixed('_statusTrailer', 'Hok'),

  setMenuStatus(value: string): void {
    this.data().value = value;
  },

  /** Something was recorded, so there is a list to look at. */
  checkResultListVisible(): boolean {
    const hasDefects = this.data()
      .vehicleTypeList()
      .some(({ status }) => status().length > 0);
    this.hasDefects(hasDefects);
    return hasDefects;
  },

  /** The configuration may decide about the result, or about that of the trailer. */
  changeStatusValue(trailer: boolean): boolean {
    const text = this._settings().changeStatusValue;
    if (!text) return false;
    const reader = { tags: 'workflow', module: 'vehicleCheck', functionName: 'changeStatusValue' };
    const value = evaluateSetting(text, { self: this, trailer }, reader);
    const check = this.data();
    const name = trailer ? 'trailerValue' : 'value';
    if (!value || value === check[name]) return false;
    check[name] = value;
    return true;
  },

  resetSignature(): void {
    this.signature('');
    this.signatureLength(0);
  },

  resetCoSignature(): void {
    this.coSignature('');
    this.coSignatureLength(0);
  },

  getNewCoSigner(): Signer {
    return new Signer();
  },

  /**
   * Completes the check and hands it to the queue. When it cannot be stored, the check is again as the driver left
   * it, and can be saved once more.
   *
   * @param tourStart the mileage is that of the start of the tour
   */
  async saveData(tourStart = false): Promise<void> {
    const sendsMails = this.mdSettings.getSettings('vehicleCheck.sendMails');
    const contacts = sendsMails
      ? readContacts(await this.model.loadPersistantData('vehicleCheckContacts'))
      : undefined;
    this._putBack();
    const entered = this.data();
    const check = entered.clone();
    // Expressions of the settings see the check as it is going to be sent.
    this.data(check);
    try {
      this._complete(check, tourStart);
      await this.model.sendVehicleCheckResult(
        check,
        contacts,
        this.toggleDamageStatus(),
        this._settings().useSetCoupleState,
      );
    } catch (error) {
      this.data(entered);
      throw error;
    }
    this.statusFlags(effectsOf(this.resultStatusList(), check.value));
    this._followUp();
  },

  /** The check is on its way: what fails from now on must not make it look unsaved. */
  _followUp(): void {
    const start = async (work: () => unknown) => work();
    start(() => this.model.setVehicleCheckDone(true)).catch(ignoreError);
    start(() => this.model.startVehicleCheckTimer()).catch(ignoreError);
    start(() => this.saveVehicleCheck()).catch(ignoreError);
    start(() => this.forgetUnfinished()).catch(ignoreError);
    if (this.statusFlags().unregisterUser)
      start(() => this.baseVm.registration.unregisterUser()).catch(ignoreError);
  },

  _complete(check: VehicleCheckResult, tourStart: boolean): void {
    const isLoadingCheck = this.vehicleCheckType() === 'LOADING_CHECK';
    check.checkType = isLoadingCheck || this.isLoadingCheck() ? 'LOADING_CHECK' : 'DEPARTURE_CHECK';
    if (!isLoadingCheck || this.isLoadingCheck()) this._completeVehicles(check);
    if (isLoadingCheck) {
      const element = check.createNewVehicleType('loadingUnit');
      this._setSubject(element);
      element.status.push(inOrder(this.isLoadingCheck()));
    }
    check.version = this.model.generateUniqueId();
    for (const name of ['value', 'trailerValue'] as const) {
      check[name] ||= (this.getResultStatus() as string | undefined) || 'OK';
      this.changeStatusValue(name === 'trailerValue');
    }
    this._sign(check);
    Object.assign(check, {
      registration: this.registration.getRegistration(),
      useForUnregisteredVehicle: this.useForUnregisteredVehicle(),
      unregisteredVehicle: this.unregisteredVehicle() ?? null,
      unregisteredTrailer: this.unregisteredTrailer() ?? null,
      geoPos: this.geoModule.currentPosition(),
    });
    if (!isLoadingCheck) this.addTruckInfos(check.vehicleTypeList(), tourStart);
  },

  /** Every vehicle of the check has its subject and at least one status. */
  _completeVehicles(check: VehicleCheckResult): void {
    // A trailer may have been uncoupled after its defects were taken back.
    if (!check.getVehicleType('trailer')?.status().length) check.removeVehicleType('trailer');
    for (const name of this._checkedVehicles(check)) check.createNewVehicleType(name);
    for (const element of check.vehicleTypeList()) {
      if (element.name !== 'truck' && element.name !== 'trailer') continue;
      this._setSubject(element);
      if (!element.status().length) element.status.push(inOrder(this.isLoadingCheck()));
    }
    if (this.coupleLoadingUnits) check.loadingUnitList.push(...this._coupledLoadingUnits());
  },

  /** The vehicles that were checked, whether or not they have a defect. */
  _checkedVehicles(check: VehicleCheckResult): string[] {
    const trailer = this.checkVehicleVisible('trailer') ? ['trailer'] : [];
    if (this.onlyForTrailer()) return trailer;
    if (!this.useVehicleGroupForCheck()) return ['truck', ...trailer];
    if (check.vehicleTypeList().length) return trailer;
    return ['truck', 'trailer'].filter((name) => this.vehicleTypeList().includes(name));
  },

  _coupledLoadingUnits(): CoupledLoadingUnit<VehicleCheckStatus>[] {
    const { registration } = this.baseVm;
    const coupled = [
      { unit: registration.viewSelectedLoadingUnit1?.(), no: registration.coupledLoadingUnit1?.() },
      { unit: registration.viewSelectedLoadingUnit2?.(), no: registration.coupledLoadingUnit2?.() },
    ];
    return coupled
      .filter(({ unit, no }) => unit || no)
      .map(({ unit, no = '' }) => ({
        no: unit?.equipmentId ?? no,
        type: unit?.truckType || SWAP_BODY,
        subType: unit?.subType ?? '',
        status: [inOrder(false)],
      }));
  },

  _sign(check: VehicleCheckResult): void {
    if (this.signature()) check.signatureData = this.signature();
    check.signerName = this.signerName();
    check.signerType = 'EMPLOYEE';
    const [signerName, signatureData] = [this.coSignerName(), this.coSignature()];
    if (signerName || signatureData)
      check.coSignerList.push(Object.assign(this.getNewCoSigner(), { signerName, signatureData }));
  },

  /** Keeps the check on the device, with what tells whether the catalogue still fits it. */
  saveVehicleCheck(): Promise<void> {
    const { settingsHashVehicle, settingsHashTrailer } = this;
    const stored = {
      ...this.data(),
      vehicleInfo: this.vehicleInfos(),
      settingsHashVehicle,
      settingsHashTrailer,
    };
    return this.model.savePersistantData(LAST_CHECK, toJSON(stored));
  },
} satisfies ThisType<VehicleCheckVm>;

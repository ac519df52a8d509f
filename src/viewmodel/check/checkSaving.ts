import { ignoreDependencies, type Observable } from 'knockout';
import { moment } from '../../core/date';
import { evaluateSetting } from '../../core/settingsExpression';
import { Address } from '../../model/data/address';
import type { AnyCheck, CheckVm } from '../checkVm';
import { fieldsOf, RESULT_AREA } from './checkTree';
import { Signer } from './coSigner';
import { defaultValue, offeredValues, type ResultValue } from './resultValues';

const choices = ['Ok', 'Nok', 'Hok'] as const;

/** Creates the function that selects one of the fixed results. They are used if the check list offers none. */
export const chooseFixed = (of: '_status' | '_statusTrailer', choice: (typeof choices)[number]) =>
  function (this: { data(): AnyCheck }, value: string): void {
    const flags = this as unknown as Record<string, Observable<boolean>>;
    for (const each of choices) flags[`${of}${each}Flag`](each === choice);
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

/** The overall result and the signatures of a check, and its way into the queue. */
export const checkSaving = {
  /**
   * Returns the default result, or with `offers` all results to choose from. The first of them is chosen, unless the
   * choice of the driver is still valid.
   */
  getResultStatus(offers?: boolean): ResultValue[] | string | undefined {
    const area = this._areas(this._resultType()).find(({ name }) => name === RESULT_AREA);
    const stored = area && fieldsOf(area)['.status'];
    if (!offers) return defaultValue(stored);
    const offered = offeredValues(stored);
    ignoreDependencies(() => (offered.length ? this._offerResults(offered) : this._offerFixedResults()));
    return offered;
  },

  _offerResults(values: ResultValue[]): void {
    const chosen = values.find(({ value }) => value === this.data().value);
    const holds = chosen && (!chosen.hint || this.checkResultListVisible());
    this.switchStatusFlag((holds ? chosen : values[0]).value);
    this.resultStatusList(values);
  },

  /** Like `_offerResults`, but for the fixed results. The settings define which of them need a defect. */
  _offerFixedResults(): void {
    const { value } = this.data();
    // Whether the former check list offered results, for example the list of another lorry. Its result is replaced by a
    // fixed one.
    const isFromList = this.resultStatusList.removeAll().length > 0;
    const chosen = choices.find((choice) => choice.toUpperCase() === value);
    // Keeps other values, because a page from the settings can use codes of its own.
    if (value && !chosen && !isFromList) return;
    const { showStatusHOKHint, showStatusNOKHint } = this._settings().vehicleCheckSignature ?? {};
    const needsDefect = { Ok: false, Hok: showStatusHOKHint, Nok: showStatusNOKHint };
    const holds = chosen && (!needsDefect[chosen] || this.checkResultListVisible());
    chooseFixed('_status', holds ? chosen : 'Ok').call(this, holds ? value : '');
  },

  switchStatusFlag(value: string): void {
    this._statusFlag(value);
    this.data().value = value;
  },

  switchStatusOkFlag: chooseFixed('_status', 'Ok'),
  switchStatusNokFlag: chooseFixed('_status', 'Nok'),
  switchStatusHokFlag: chooseFixed('_status', 'Hok'),

  setMenuStatus(value: string): void {
    this.data().value = value;
  },

  /** Whether anything was recorded. Otherwise there is no result list to show. */
  checkResultListVisible(): boolean {
    const hasDefects = this._elements().some(({ status }) => status().length > 0);
    this.hasDefects(hasDefects);
    return hasDefects;
  },

  /**
   * Applies the setting that can change the result of the check or of the trailer. Returns whether it has changed the
   * result.
   */
  changeStatusValue(trailer = false): boolean {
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
   * Completes the check and adds it to the queue. If the check cannot be stored, the driver's entries stay unchanged
   * and can be saved again.
   *
   * @param tourStart if true, the mileage is also stored as the mileage at the start of the tour
   */
  async saveData(tourStart = false): Promise<void> {
    const sendsMails = this.mdSettings.getSettings('vehicleCheck.sendMails');
    const contacts = sendsMails
      ? readContacts(await this.model.loadPersistantData('vehicleCheckContacts'))
      : [];
    this._current.putBack();
    const entered = this.data();
    const check = entered.clone();
    // Expressions of the settings read `data`, and must see the check as it will be sent.
    this.data(check);
    try {
      this._complete(check, tourStart);
      await this._send(check, contacts);
    } catch (error) {
      this.data(entered);
      throw error;
    }
    await this._onStored(check);
  },

  _complete(check: AnyCheck, tourStart: boolean): void {
    const type = this._checkType();
    // Updates the date, because the page may have been open overnight.
    const now = moment();
    if (!now.isSame(check.datetime, 'day')) check.datetime = now;
    check.checkType = this.isLoadingCheck() ? 'LOADING_CHECK' : type;
    if (this._isDepartureCheck() || this.isLoadingCheck()) this._completeVehicles();
    if (!this._isDepartureCheck()) {
      const element = this._addElement(type === 'LOADING_CHECK' ? 'loadingUnit' : this._objectType());
      this._setSubject(element);
      if (type === 'LOADING_CHECK' || !element.status().length)
        element.status.push(this._createStatusInOrder());
    }
    check.version = this.model.generateUniqueId();
    this._completeValue('value');
    this._sign(check);
    Object.assign(check, {
      registration: this.registration.getRegistration(),
      geoPos: this.geoModule.currentPosition(),
    });
    this._completeFurther(check);
    if (this._isDepartureCheck()) this.addTruckInfos(this._elements(), tourStart);
  },

  _completeValue(name: 'value' | 'trailerValue'): void {
    this.data()[name] ||= (this.getResultStatus() as string | undefined) || 'OK';
    this.changeStatusValue(name === 'trailerValue');
  },

  /** Adds all checked vehicles to the result, each with at least one status. */
  _completeVehicles(): void {
    // Removes a trailer without defects, because it may have been uncoupled. If it is still checked, it is added again
    // below.
    const trailer = this._elements().find(({ name }) => name === 'trailer');
    if (!trailer?.status().length) this._removeElement('trailer');
    for (const name of this._checkedVehicles()) this._addElement(name);
    for (const element of this._elements()) {
      if (element.name !== 'truck' && element.name !== 'trailer') continue;
      this._setSubject(element);
      if (!element.status().length) element.status.push(this._createStatusInOrder());
    }
  },

  _sign(check: AnyCheck): void {
    if (this.signature()) check.signatureData = this.signature();
    check.signerName = this.signerName();
    check.signerType = 'EMPLOYEE';
    const [signerName, signatureData] = [this.coSignerName(), this.coSignature()];
    if (signerName || signatureData)
      check.coSignerList.push(Object.assign(this.getNewCoSigner(), { signerName, signatureData }));
  },
} satisfies ThisType<CheckVm>;

import { moment } from '../../core/date';
import { Address } from '../../model/data/address';
import type { AnyCheck, CheckVm } from '../checkVm';
import { Signer } from './coSigner';

function readContacts(text?: string | null): Address[] {
  try {
    const contacts: { name: string; email: string }[] = JSON.parse(text ?? '');
    return contacts.map(({ name, email }) => Object.assign(new Address(), { name1: name, email }));
  } catch {
    return [];
  }
}

/** Functions that sign a check, complete it and add it to the queue. */
export const checkSaving = {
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

  /** Adds all checked vehicles to the result. A vehicle without defects gets a status that says so. */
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

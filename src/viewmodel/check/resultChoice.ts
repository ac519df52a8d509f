import { ignoreDependencies } from 'knockout';
import { evaluateSetting } from '../../core/settingsExpression';
import type { CheckVm } from '../checkVm';
import { fieldsOf, RESULT_AREA } from './checkTree';
import { toFixedResult } from './fixedResult';
import { defaultValue, offeredValues, type ResultValue } from './resultValues';

/** The choice of the overall result, such as "OK". */
export const resultChoice = {
  /**
   * Returns the default result. With `offers`, returns all results to choose from, and chooses the first one unless the
   * driver has made a choice that is still valid.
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

  /**
   * Lets the driver choose between the fixed results, because the check list offers none. The settings define which of
   * them can only be chosen if there is a defect.
   */
  _offerFixedResults(): void {
    const { value } = this.data();
    // True if the former check list offered results, for example before the driver entered another lorry. The result
    // that was chosen from them is replaced by a fixed one.
    const isFromList = this.resultStatusList.removeAll().length > 0;
    const chosen = toFixedResult(value);
    // Keeps other values, because a page from the settings can use codes of its own.
    if (value && !chosen && !isFromList) return;
    const { showStatusHOKHint, showStatusNOKHint } = this._settings().vehicleCheckSignature ?? {};
    const needsDefect = { OK: false, HOK: showStatusHOKHint, NOK: showStatusNOKHint };
    const holds = chosen && (!needsDefect[chosen] || this.checkResultListVisible());
    this._fixedResult.choose(holds ? chosen : 'OK');
    this.data().value = holds ? chosen : '';
  },

  switchStatusFlag(value: string): void {
    this._statusFlag(value);
    this.data().value = value;
  },

  switchStatusOkFlag(value: string): void {
    this._fixedResult.choose('OK');
    this.data().value = value;
  },

  switchStatusNokFlag(value: string): void {
    this._fixedResult.choose('NOK');
    this.data().value = value;
  },

  switchStatusHokFlag(value: string): void {
    this._fixedResult.choose('HOK');
    this.data().value = value;
  },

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
   * Evaluates the setting `changeStatusValue`, which can change the result of the check or of the trailer. Returns
   * whether it has changed the result.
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
} satisfies ThisType<CheckVm>;

import { observable, observableArray } from 'knockout';
import { applyMixin } from '../core/applyMixin';
import { Inject } from '../core/dependencyInjection';
import { ignoreError } from '../core/ignoreError';
import { MdStatusForChecklist } from '../masterData/mdStatusForChecklist';
import type { Address } from '../model/data/address';
import { CheckListResult } from '../model/data/checkListResult';
import { CheckListStatus } from '../model/data/checkListStatus';
import { effectsOf } from './check/resultValues';
import { type CheckedElement, CheckVm } from './checkVm';
import { lastDeviceCheck } from './simpleCheck/lastDeviceCheck';
import { markTaps } from './simpleCheck/markTaps';

const operations = { ...markTaps, ...lastDeviceCheck };
type Operations = typeof operations;

export { Signer } from './check/coSigner';

export interface CheckListVm extends Operations {}

/**
 * A check in which items and positions are only marked or not, without states of damages. It is about truck and
 * trailer, a loading unit, or the device itself.
 */
export class CheckListVm extends CheckVm<CheckListResult> {
  @Inject(() => MdStatusForChecklist) readonly mdStatusCheckList!: MdStatusForChecklist;

  override readonly data = observable(new CheckListResult());
  /** The type of the checked object: "truck", "trailer", "loadingUnit" or "device". */
  readonly itemType = observable('truck');
  readonly _objectType = this.itemType;
  /** The type of the check: "DEPARTURE_CHECK", "LOADING_CHECK" or "DEVICE". */
  readonly checkType = observable('DEPARTURE_CHECK');
  readonly _checkType = this.checkType;
  readonly _Status = CheckListStatus;

  /** The types of objects to check, in the order of the screens. */
  readonly checkListTypes = observableArray<string>();
  readonly checkTypeList = observableArray<string>();
  readonly operationHours = this.operatingHours;
  translationPrefix = '';
  /** Whether the chosen result forbids further use of the device. */
  readonly lockDevice = observable(false);
  /** Names of the check lists that were added when a trailer was coupled, by the type of the object. */
  lists: Record<string, string> = {};

  get _catalogue(): MdStatusForChecklist {
    return this.mdStatusCheckList;
  }

  /** The digest of the check list. It shows whether a stored check was made with the same list. */
  get settingsHash(): string {
    // The tree is read first, because that loads the check lists.
    return this.status.length ? this._digests.compute(this.listTypes[this.itemType()] ?? '') : '';
  }

  get currentCheckListObject(): Partial<CheckedElement> {
    return this._currentElement.peek();
  }

  set currentCheckListObject(element: Partial<CheckedElement>) {
    this._currentElement(element);
  }

  checkItemVisible(name: string): boolean {
    return this._isChecked(name);
  }

  _elements(): readonly CheckedElement[] {
    return this.data().elementList();
  }

  _addElement(name: string): CheckedElement {
    return this.data().createNewCheckListElement(name);
  }

  _removeElement(name: string): void {
    this.data().removeCheckListElement(name);
  }

  _send(check: CheckListResult, contacts?: Address[]): Promise<void> {
    return check.checkType === 'DEVICE'
      ? this.model.sendItemCheckResult(check)
      : this.model.sendVehicleCheckResult(check, contacts);
  }

  async _onStored({ checkType, value }: CheckListResult): Promise<void> {
    if (effectsOf(this.resultStatusList(), value).lockDevice) this.lockDevice(true);
    const isStored = checkType === 'DEVICE' ? this.saveItemCheck() : this.model.setVehicleCheckDone(true);
    await isStored.catch(ignoreError);
  }

  override _hasCoupleButtons(): boolean {
    const { dataView, vehicleData } = this._settings();
    return !!(dataView ?? vehicleData)?.showButtonsCoupleDecoupleTrailer;
  }

  override _findTrailerNo(plate: string): string {
    return plate;
  }

  override _followCoupling(isCoupled: boolean): void {
    const types = this.checkListTypes;
    if (!isCoupled) types.remove('trailer');
    else if (!types().includes('trailer')) types.push('trailer');
    if (isCoupled && !this.baseVm.callParams?.list) this.lists.trailer = 'trailer';
  }
}

applyMixin(CheckListVm.prototype, operations);

import type { Status } from '../../masterData/checkCatalogue';
import type { CheckStatus } from '../../model/data/checkStatus';
import { EditState } from '../../model/utils/appConstants';
import type { CheckVm } from '../checkVm';
import { metaOf } from './checkTree';

type EditStateName = 'editStateRemark' | 'editStateImage' | 'editStateDocImage';

/** The remark and the photos of the current status. */
export const editing = {
  /**
   * Makes a status current. `entry` is the status itself if it was tapped in a result list. Otherwise, it is the item
   * or position at which the status is marked.
   */
  _startEditing(entry: Status | CheckStatus | undefined, fromResultList?: boolean): void {
    if (fromResultList) this._select(entry as CheckStatus);
    else this.setStatusToActiveStatus(entry as Status);
  },

  /** Returns the item or position at which the current status is marked. */
  _currentEntry(): Status | undefined {
    const status = this.currentStatus();
    return status && this._entryOf(status);
  },

  setStatusToActiveStatus(entry?: Status): boolean {
    this._current.putBack();
    const place = entry ?? this.parentData();
    const status = place && this._statusesAt(place)[0];
    if (!status) return false;
    this._current.change(status);
    this._current.removeFrom(this._selectElement());
    return true;
  },

  saveStatus(): void {
    this.currentStatus()?.calcEditState();
    this._current.putBack();
  },

  saveReasonCode(): void {
    this.saveStatus();
  },

  getRemark(entry?: Status | CheckStatus, fromResultList?: boolean): void {
    this._startEditing(entry, fromResultList);
    this.statusRemark(this.currentStatus()?.remark ?? '');
  },

  /** @param keeps if true, the remark stays as it was */
  saveRemark(fromResultList?: boolean, keeps?: boolean): 'resultList' | 'checkList' {
    const status = this.currentStatus();
    if (status && !keeps) status.remark = this.statusRemark();
    if (fromResultList) this.switchRemark(this._currentEntry());
    this._current.putBack();
    this._saveUnfinished();
    this.statusRemark('');
    return fromResultList ? 'resultList' : 'checkList';
  },

  switchRemark(entry?: Status): true {
    const status = this.currentStatus();
    if (status && entry) metaOf(entry).remark(!!status.remark);
    return true;
  },

  removeImages(): boolean {
    const status = this.currentStatus();
    if (!status?.image.length) return false;
    status.image = [];
    status.calcEditState();
    this._saveUnfinished();
    return true;
  },

  switchImage(entry?: Status): true {
    const status = this.currentStatus();
    if (status && entry) metaOf(entry).image(!!status.image.length);
    return true;
  },

  checkFlags(name: EditStateName): EditState | false {
    const status = this.currentStatus();
    status?.calcEditState();
    return status?.[name] || false;
  },

  /**
   * Whether the driver is asked for this remark or photo of the current status. They can skip it, unless it is
   * mandatory.
   */
  getEditState(name: EditStateName): boolean {
    const state = this.currentStatus()?.[name];
    return state === EditState.MANDATORY || state === EditState.CALL;
  },
} satisfies ThisType<CheckVm>;

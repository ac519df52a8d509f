import { type Observable, observable } from 'knockout';
import { type DateTime, moment } from '../../core/date';
import { JSONProperty } from '../../core/json';
import { EditState } from '../utils/appConstants';
import { copied, copyOf } from './copy';
import { Dated } from './dated';
import {
  countEditStates,
  type Demand,
  type EditStateCounter,
  editStateOf,
  evaluateEditStateCounter,
} from './editStates';
import { findImage, Image } from './image';

/** A damaged position of an item, with the state of its damage. */
export class ReasonCodeElement {
  code = '';
  damageStatus: Observable<string | undefined> = observable();
  damageClassificationFlags: unknown[] = [];
  representation = '';
  text = '';
}

/** A damaged position as screens add it: a plain object, which may lack some members. */
export type ReasonCodeEntry = Pick<ReasonCodeElement, 'code' | 'damageStatus'> & Partial<ReasonCodeElement>;

/** The damage state from the back-end's report. The driver can change the damage, and later return to this state. */
export class TargetDamageStatus {
  damageStatus?: string;
  @JSONProperty('DateTime') dateTime?: DateTime;
  /**
   * The reported remark and the ids of the reported photos, joined into one text. If the present text differs, the
   * driver has changed the damage.
   */
  description?: string;
}

/** The parts of an item's catalogue entry that a status reads. */
export interface CheckCatalogueEntry {
  '.status'?: unknown;
  '.flags'?: { remark?: Demand; image?: Demand; docImage?: Demand };
  [name: string]: unknown;
}

/** One recorded status of a check: something in order, or a defect with its remark and photos. */
export abstract class CheckStatus extends Dated {
  /** "ADDED", "ADDED_AND_REPAIRED", "REPAIRED" or "CLOSED"; undefined if the item is in order. */
  damageStatus: Observable<string | undefined>;
  /** Flags from the back-end's damage report, which are sent back unchanged. */
  damageClassificationFlags: unknown[] = [];
  @JSONProperty(TargetDamageStatus) targetDamageStatus = new TargetDamageStatus();
  editStateImage: EditState = EditState.NO;
  editStateDocImage: EditState = EditState.NO;
  editStateRemark: EditState = EditState.NO;
  _remark = observable('');
  @JSONProperty([ReasonCodeElement]) reasonCode: ReasonCodeEntry[] = [];
  flagList: string[] = [];
  /** The item's entry in the catalogue. Copies of the status share it. */
  master: CheckCatalogueEntry;
  /**
   * Whether a remark and photos are mandatory or optional for the item. Undefined for a status from an earlier check.
   */
  flags: CheckCatalogueEntry['.flags'] = undefined;
  /** The status code of the item. If nothing is wrong, it is "OK", or "KB" in the check of a loading unit. */
  value: string;
  text: string;

  constructor(
    datetime: DateTime = moment(),
    value = '',
    text = '',
    master: CheckCatalogueEntry = {},
    damageStatus?: string,
  ) {
    super();
    this.damageStatus = observable(damageStatus);
    this.master = master;
    this.value = value;
    this.text = text;
    this._datetime = datetime;
  }

  protected abstract photos(): Image[];
  protected abstract storePhotos(photos: Image[]): void;

  @JSONProperty([Image])
  get image(): Image[] {
    return this.photos();
  }

  /**
   * Sets the photos. After that, the edit states only show whether there are photos. `calcEditState` adds whether the
   * catalogue demands any.
   */
  set image(photos: Image[]) {
    if (!Array.isArray(photos)) return;
    this.storePhotos(photos);
    this.editStateDocImage = editStateOf(this.hasPhoto('DOCUMENTCAPTURE'), undefined);
    this.editStateImage = editStateOf(this.hasPhoto('DAMAGE'), undefined);
  }

  get remark(): string {
    return this._remark();
  }

  set remark(text: string) {
    if (typeof text !== 'string') return;
    this._remark(text);
    this.calcRemarkState();
  }

  calcEditState(): void {
    this.calcRemarkState();
    this.calcImageState();
    this.calcDocImageState();
  }

  calcRemarkState(): void {
    this.editStateRemark = editStateOf(this.remark !== '', this.master['.flags']?.remark);
  }

  calcImageState(): void {
    this.editStateImage = editStateOf(this.hasPhoto('DAMAGE'), this.master['.flags']?.image);
  }

  calcDocImageState(): void {
    this.editStateDocImage = editStateOf(this.hasPhoto('DOCUMENTCAPTURE'), this.master['.flags']?.docImage);
  }

  getImageByContentType(type: string): Image | null {
    return findImage(this.image, 'contentType', type);
  }

  getImageBySubject(subject: string): Image | null {
    return findImage(this.image, 'subject', subject);
  }

  hasFlag(flag: string): boolean {
    return this.flagList.includes(flag);
  }

  getEditStateCount(): EditStateCounter {
    return countEditStates([this.editStateRemark, this.editStateImage, this.editStateDocImage]);
  }

  evaluateEditStateCounter(counter: EditStateCounter): EditState {
    return evaluateEditStateCounter(counter);
  }

  getCumulativeEditState(): EditState {
    return evaluateEditStateCounter(this.getEditStateCount());
  }

  /**
   * Clones the status. The clone has its own list of reason codes, but their damage states are the same observables as
   * in the source.
   */
  clone(): this {
    return copyOf(this, { reasonCode: copied, flagList: copied });
  }

  private hasPhoto(contentType: string): boolean {
    return this.getImageByContentType(contentType) !== null;
  }
}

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

/** A defect chosen for an item. */
export class ReasonCodeElement {
  code = '';
  damageStatus: Observable<string | undefined> = observable();
  damageClassificationFlags: unknown[] = [];
  representation = '';
  text = '';
}

/** Screens add defects as plain objects, with what they know. */
export type ReasonCodeEntry = Pick<ReasonCodeElement, 'code' | 'damageStatus'> & Partial<ReasonCodeElement>;

/** The damage state that the back-end's report recorded, to which a status can return. */
export class TargetDamageStatus {
  damageStatus?: string;
  @JSONProperty('DateTime') dateTime?: DateTime;
  /** The remark and the photos that were reported with it. */
  description?: string;
}

/** The catalogue entry of an item, as far as a status reads it. */
export interface CheckCatalogueEntry {
  '.status'?: unknown;
  '.flags'?: { remark?: Demand; image?: Demand; docImage?: Demand };
  [name: string]: unknown;
}

/** One recorded status of a check: something in order, or a defect with its remark and photos. */
export abstract class CheckStatus extends Dated {
  /** "ADDED", "ADDED_AND_REPAIRED", "REPAIRED" or "CLOSED"; none for an item in order. */
  damageStatus: Observable<string | undefined>;
  /** Passed back to the back-end as its damage report gave them. */
  damageClassificationFlags: unknown[] = [];
  @JSONProperty(TargetDamageStatus) targetDamageStatus = new TargetDamageStatus();
  editStateImage: EditState = EditState.NO;
  editStateDocImage: EditState = EditState.NO;
  editStateRemark: EditState = EditState.NO;
  _remark = observable('');
  @JSONProperty([ReasonCodeElement]) reasonCode: ReasonCodeEntry[] = [];
  flagList: string[] = [];
  /** Belongs to the catalogue and is never copied. */
  master: CheckCatalogueEntry;
  /** What the item demands. A status that comes from an earlier check has none. */
  flags: CheckCatalogueEntry['.flags'] = undefined;
  /** The status code: the item's, or "OK". */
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

  /** Written photos count without asking the catalogue; `calcEditState` asks it. */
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

  /** The defects are new entries that share their damage states with the source. */
  clone(): this {
    return copyOf(this, { reasonCode: copied, flagList: copied });
  }

  private hasPhoto(contentType: string): boolean {
    return this.getImageByContentType(contentType) !== null;
  }
}

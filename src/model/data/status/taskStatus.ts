import { type ChangeMap, findArrayChanges, findChanges } from '../../../core/changes';
import { type DateTime, parseDateTime } from '../../../core/date';
import { EditState } from '../../utils/appConstants';
import { AddInfo, cloneAnonymous } from '../addInfo';
import type { AdditionalText } from '../additionalText';
import type { ComObject } from '../comObject';
import { cloned, copiedList, deepCopied, notCopied } from '../copy';
import { Dated } from '../dated';
import {
  countEditStates,
  type Demand,
  type EditStateCounter,
  editStateOf,
  evaluateEditStateCounter,
} from '../editStates';
import { findImage, type Image } from '../image';
import { cloneKeyValuePairs, type KeyValuePairs } from '../keyValuePairs';
import { isInitialized, lazy } from '../lazy';
import type { ReasonCode } from '../reasonCode';
import type { Registration } from '../registrationRecord';
import type { BaseTask } from '../task/baseTask';
import { fromGroupFlagBits, toGroupFlagBits } from './groupFlag';

/**
 * The parts of a status value's definition that a status reads. The definition is shared, so it must not be changed.
 */
export interface StatusMaster {
  text?: string;
  buttonCaption?: string;
  buttonSubCaption?: string;
  base?: { orderState?: number | null; followUpGroup?: string };
  server?: { flags?: Record<string, unknown> };
  // biome-ignore lint/suspicious/noExplicitAny: each flag has a form of its own, which its reader knows
  flags?: Record<string, any>;
  inheritance?: Record<string, unknown>;
}

/** The place into which an object was put, or from which it was taken. */
export interface Tracking {
  storageComObj?: ComObject | null;
  removalComObj?: ComObject | null;
}

/** A time and its kind, such as "NEW_APPOINTMENT". */
export interface TypedTime {
  recType: string;
  datetime: DateTime;
}

export interface CustomerReference {
  recType: string;
  customerRefId: string;
  /** Whether the reference has to be scanned. */
  scan: boolean;
}

export const parseIfText = (value: DateTime | string | null | undefined): DateTime | null =>
  typeof value === 'string' ? parseDateTime(value) : (value ?? null);

export const findByRecType = <Entry extends { recType: string }>(
  list: readonly Entry[] | null | undefined,
  recType: string,
): Entry | null => list?.find((entry) => entry.recType === recType) ?? null;

export const findCustomerRefIds = (
  list: readonly CustomerReference[],
  recType: string,
  scannedOnly = false,
): string[] =>
  list
    .filter((entry) => entry.recType === recType && (!scannedOnly || entry.scan))
    .map((entry) => entry.customerRefId);

/** Rules for the members that a copy of a status does not share with its source. */
export const statusRules = {
  origin: cloned,
  addInfo: cloned,
  keyValuePairs: cloneKeyValuePairs,
  taskKeyValuePairs: cloneKeyValuePairs,
  flagList: copiedList,
  groupFlags: copiedList,
  transferProps: deepCopied,
  additionalTextList: cloned,
  anonymous: cloneAnonymous,
  initialValue: notCopied,
  image: (photos: Image[] | null) => photos ?? [],
};

/**
 * A status of a task: a code with its time, and the data that were recorded or planned with it. Every task has a
 * current status, a target (the back-end's plan) and a history.
 */
export abstract class BaseTaskStatus extends Dated {
  dbId = 0;
  dbTaskId = 0;
  dbProcessingId: number | null = 0;
  master: StatusMaster = {};
  text: string | null = null;
  /** The code that is printed on the object and scanned from it. */
  refIdLabel = '';
  zel3RefIdLabel = '';
  tourContextNo: string | null = null;
  ticketId = '';
  createdBy = '';
  createdByDateTime: DateTime | null = null;
  origin: Registration | null = null;
  syncId = 0;
  statusId = 0;
  initialValue = false;
  reasonCode: ReasonCode[] = [];
  _remark: string | null = null;
  editStateRemark: EditState = EditState.NO;
  _image: Image[] | null = null;
  editStateImage: EditState = EditState.NO;
  editStateDocImage: EditState = EditState.NO;
  editStateGoodsImage: EditState = EditState.NO;
  @lazy(() => new AddInfo()) addInfo!: AddInfo;
  @lazy(() => ({})) keyValuePairs!: KeyValuePairs;
  /** Pairs that the back-end has sent with the task. They are sent back with its statuses. */
  @lazy(() => ({})) taskKeyValuePairs!: KeyValuePairs;
  _additionalTextList: AdditionalText[] | null = null;
  @lazy(() => []) flagList!: string[];
  _done: DateTime | null = null;
  @lazy(() => []) groupFlags!: string[];
  @lazy(() => ({})) transferProps!: Record<string, unknown>;
  /** Anonymous data, by the key of its schema element. */
  @lazy(() => ({})) anonymous!: Record<string, unknown> | null;
  tracking: Tracking | null = null;
  /** The status code. */
  value: string;
  /** How far the task is. From `OrderState.FINISHED` on, it is finished. */
  orderState: number;
  lastStatusValue = '';
  /** Not enumerable, because the task refers back to this status: comparisons and stored JSON must not follow it. */
  declare readonly task: BaseTask | null;

  constructor(datetime?: DateTime | null, value = '', orderState = 0, task: BaseTask | null = null) {
    super(datetime);
    this.value = value;
    this.orderState = orderState;
    Object.defineProperty(this, 'task', { value: task, writable: true });
  }

  setTaskRef(task: BaseTask | null): void {
    (this as { task: BaseTask | null }).task = task;
  }

  get done(): DateTime | null {
    return this._done;
  }

  set done(value: DateTime | string | null | undefined) {
    this._done = parseIfText(value);
  }

  get remark(): string {
    return this._remark ?? '';
  }

  set remark(text: string) {
    if (typeof text !== 'string') return;
    this._remark = text || null;
    this.calcRemarkState();
  }

  get image(): Image[] {
    return this._image ?? [];
  }

  set image(photos: Image[] | null | undefined) {
    if (photos && !Array.isArray(photos)) return;
    this._image = photos ?? null;
    this.calcImageState();
    this.calcDocImageState();
    this.calcGoodsImageState();
  }

  get additionalTextList(): AdditionalText[] {
    this._additionalTextList ??= [];
    return this._additionalTextList;
  }

  set additionalTextList(texts: AdditionalText[] | null | undefined) {
    this._additionalTextList = texts ?? null;
  }

  getLabel(): string {
    return this.zel3RefIdLabel || this.refIdLabel;
  }

  hasFlag(flag: string): boolean {
    return this.flagList.includes(flag);
  }

  hasGroupFlag(name: string): boolean {
    return this.groupFlags.includes(name);
  }

  getGroupFlagsIntegerValue(): number {
    return toGroupFlagBits(this.groupFlags);
  }

  convertIntegerValueToGroupFlags(bits: number | null | undefined): void {
    this.groupFlags = fromGroupFlagBits(bits);
  }

  // biome-ignore lint/suspicious/noExplicitAny: settings read values of every type by this name
  getKeyValuePairByKey(key: string): any {
    return this.keyValuePairs[key]?.value;
  }

  // biome-ignore lint/suspicious/noExplicitAny: settings read values of every type by this name
  getTaskKeyValuePairByKey(key: string): any {
    return this.taskKeyValuePairs[key]?.value;
  }

  getImageByContentType(type: string): Image | null {
    return findImage(this.image, 'contentType', type);
  }

  getImageBySubject(subject: string): Image | null {
    return findImage(this.image, 'subject', subject);
  }

  getAdditionalTextElements(recType: string): AdditionalText[] {
    return this.additionalTextList.filter((text) => text.recType === recType);
  }

  getAdditionalTextElementsByViewType(viewType: string): AdditionalText[] {
    return this.additionalTextList.filter((text) => text.viewType === viewType);
  }

  getAdditionalTextElementsByNo(no: string): AdditionalText[] {
    return this.additionalTextList.filter((text) => text.no === no);
  }

  calcEditState(): void {
    this.calcRemarkState();
    this.calcImageState();
    this.calcDocImageState();
    this.calcGoodsImageState();
  }

  calcRemarkState(): void {
    this.editStateRemark = editStateOf(!!this._remark, this.demand('remark'));
  }

  calcImageState(): void {
    this.editStateImage = this.photoState('DAMAGE', 'image');
  }

  calcDocImageState(): void {
    this.editStateDocImage = this.photoState('DOCUMENTCAPTURE', 'docImage');
  }

  calcGoodsImageState(): void {
    this.editStateGoodsImage = this.photoState('GOODS', 'goodsImage');
  }

  getEditStateCount(): EditStateCounter {
    return countEditStates(this.editStates());
  }

  evaluateEditStateCounter(counter: EditStateCounter): EditState {
    return evaluateEditStateCounter(counter);
  }

  getCumulativeEditState(): EditState {
    return evaluateEditStateCounter(this.getEditStateCount());
  }

  changesTo(other: this, prefix = ''): ChangeMap {
    const values = ['refIdLabel', 'zel3RefIdLabel', 'tourContextNo', 'ticketId', 'createdBy'] as const;
    return {
      ...findChanges<BaseTaskStatus>(this, other, values, prefix),
      ...findArrayChanges<BaseTaskStatus>(
        this,
        other,
        ['flagList', 'reasonCode', 'additionalTextList'],
        prefix,
      ),
    };
  }

  abstract clone(): this;

  protected editStates(): EditState[] {
    return [this.editStateRemark, this.editStateImage, this.editStateDocImage, this.editStateGoodsImage];
  }

  protected demand(flag: string): Demand | undefined {
    return this.master.flags?.[flag];
  }

  private photoState(contentType: string, flag: string): EditState {
    return editStateOf(this.getImageByContentType(contentType) !== null, this.demand(flag));
  }
}

type Rule = (value: never) => unknown;
type StatusClass<Status> = new (
  datetime?: DateTime | null,
  value?: string,
  orderState?: number,
  task?: BaseTask | null,
) => Status;

interface CopiedMember {
  name: string;
  rule?: Rule;
  /**
   * Whether the member is `lazy`: it is only created when it is first read. If the source does not have it yet, nothing
   * is copied.
   */
  isLazy: boolean;
}

/** The copied members of each class. They are only listed once, because a depot copies thousands of statuses. */
const copiedMembers = new Map<unknown, CopiedMember[]>();

function listMembers(empty: BaseTaskStatus, levelRules: Record<string, Rule>): CopiedMember[] {
  const rules: Record<string, Rule> = { ...statusRules, ...levelRules };
  const members: CopiedMember[] = [];
  for (const name in empty) {
    const rule = rules[name.replace(/^_/, '')];
    if (rule !== notCopied) members.push({ name, rule, isLazy: !isInitialized(empty, name) });
  }
  copiedMembers.set(empty.constructor, members);
  return members;
}

/** Copies a status by the rules of its level. The copy belongs to the same task. */
export function cloneStatus<Status extends BaseTaskStatus>(
  source: Status,
  rules: Record<string, Rule>,
): Status {
  const { datetime, value, orderState, task } = source;
  const copy = new (source.constructor as StatusClass<Status>)(datetime, value, orderState, task);
  const [to, from] = [copy, source] as Record<string, unknown>[];
  for (const { name, rule, isLazy } of copiedMembers.get(source.constructor) ?? listMembers(copy, rules)) {
    if (isLazy && !isInitialized(source, name)) continue;
    to[name] = rule ? rule(from[name] as never) : from[name];
  }
  return copy;
}

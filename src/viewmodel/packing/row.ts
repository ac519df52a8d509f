import {
  type MaybeObservable,
  type Observable,
  type ObservableArray,
  observable,
  observableArray,
  unwrap,
} from 'knockout';
import {
  type DifferenceEntry,
  EditPacking,
  EditPackingMeta,
  type PackingRow,
  type StatusEntry,
} from '../../model/data/editPacking';
import type { ParentTask } from '../../model/data/groupage/tasks';

/** What a count says as a whole number; NaN where it says none. */
export const readCount = (count: MaybeObservable<unknown>): number =>
  Number.parseInt(String(unwrap(count)), 10);

/** The same, where nothing counts as 0. */
export const countOrZero = (count: MaybeObservable<unknown>): number => readCount(count) || 0;

/** The two counts that a driver enters. */
export type Side = 'deliver' | 'return';

export const isMandatory = ([target]: PackingRow): boolean => !target.optional;

export const sumOf = (list: readonly object[], name: string): number =>
  list.reduce((sum, entry) => sum + readCount((entry as Record<string, unknown>)[name]), 0);

/** What the driver enters for one consignment, stop or tour, or for several of them at once. */
export class PackingEntry extends EditPacking {
  declare data: Observable<ParentTask>;

  readonly meta = new EditPackingMeta();
  readonly collection: ObservableArray<ParentTask>;

  constructor(item: ParentTask) {
    super();
    this[item.getLevel()](item);
    this.data(item);
    this.collection = observableArray([item]);
  }

  /** Goes on with other copies of its tasks. */
  renew(find: (item: ParentTask) => ParentTask): void {
    const items = this.collection();
    const renewed = items.map(find);
    if (renewed.every((item, index) => item === items[index])) return;
    const [item] = renewed as [ParentTask];
    this.collection(renewed);
    this[item.getLevel()](item);
    this.data(item);
  }
}

const editable = <T extends object, Entry>(list: readonly T[], names: readonly (keyof T)[]) =>
  observableArray<Entry>(
    list.map((entry) => Object.assign({}, ...names.map((name) => ({ [name]: observable(entry[name]) })))),
  );

interface Reasons {
  differenceList?: readonly { numberOfDifferences: number; reasonCode: string; reasonText: string }[];
  statusList?: readonly { countOfStatus: number; statusCode: string; statusText: string }[];
}

/** Copies that the driver can edit. */
export const editableReasons = ({ differenceList = [], statusList = [] }: Reasons) => ({
  differenceList: editable<(typeof differenceList)[number], DifferenceEntry>(differenceList, [
    'numberOfDifferences',
    'reasonCode',
    'reasonText',
  ]),
  statusList: editable<(typeof statusList)[number], StatusEntry>(statusList, [
    'countOfStatus',
    'statusCode',
    'statusText',
  ]),
});

export const newColumnState = (isFromList = false): EditPackingMeta => {
  const meta = new EditPackingMeta();
  meta.isFromList(isFromList);
  return meta;
};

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
import type { ParentTask } from '../../model/data/groupage/taskTypes';

/** Returns a count as a whole number, or NaN if it is empty or invalid. */
export const readCount = (count: MaybeObservable<unknown>): number =>
  Number.parseInt(String(unwrap(count)), 10);

/** Returns a count as a whole number, or 0 if it is empty or invalid. */
export const countOrZero = (count: MaybeObservable<unknown>): number => readCount(count) || 0;

/** The two counts that a driver enters. */
export type Side = 'deliver' | 'return';

export const isMandatory = ([target]: PackingRow): boolean => !target.optional;

export const sumOf = (list: readonly object[], name: string): number =>
  list.reduce((sum, entry) => sum + readCount((entry as Record<string, unknown>)[name]), 0);

/** The packing that the driver enters for one consignment, stop or tour, or for several of them at once. */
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

  /** Replaces the tasks of the entry by other copies of them. */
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

/** Returns copies of reasons and states that the driver can edit. */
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

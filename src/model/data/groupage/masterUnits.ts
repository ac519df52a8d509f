/*
 * Builds one `MasterUnit` for each distinct master label of the packages in a set, in sorted
 * order. It also finds the packages that stand for a whole group, gives them the group as
 * `subUnit` and remembers them in `_carriers`. Removal relies on both `masterRefCon` and
 * `_carriers` to take packages out of every collection that was filled here.
 */
import { MasterUnit } from '../task/masterUnit';
import type { Unit } from '../task/unit';
import type { GroupageSet } from './groupageSet';
import { removeObservedElements } from './removeElements';
import { sortInPlace } from './sortInPlace';
import { UnitCollection } from './taskCollections';

/**
 * Leading zeros are excluded, so "007" counts as text. This lets `compareLabels` judge the size of
 * a number by its length.
 */
const WHOLE_NUMBER = /^(0|[1-9]\d*)$/;

/** Compares two labels. Whole numbers come first, by their size; the other labels keep their order. */
function compareLabels(a: string, b: string): number {
  const [isNumber, isOtherNumber] = [WHOLE_NUMBER.test(a), WHOLE_NUMBER.test(b)];
  // If only `b` is a number, the result is 1 and `a` goes after it; for two texts it is 0.
  if (!isNumber || !isOtherNumber) return Number(isOtherNumber) - Number(isNumber);
  // "3" comes before "20" because it is shorter; with equal length, the order of the digits
  // decides. Nothing is converted, so very long numbers stay exact.
  return a.length - b.length || (a < b ? -1 : 1);
}

/**
 * Each call makes a new collection, so a master and a carrier of the same group never share one.
 */
function collect(units: Iterable<Unit>): UnitCollection {
  const collection = new UnitCollection();
  for (const unit of units) collection.push(unit);
  return collection;
}

/** Groups the packages by their master labels. */
export const masterUnits = {
  recreateMasterRefCon(): void {
    const groups = new Map<string, Unit[]>();
    for (const unit of this.unit.peek()) {
      // Packages without a label form a group of their own, under the empty label.
      const label = unit.target.masterRefIdLabel || '';
      const group = groups.get(label);
      if (group) group.push(unit);
      else groups.set(label, [unit]);
    }
    const labels = Array.from(groups.keys());
    sortInPlace(labels, compareLabels);
    const masters = labels.map((label) => {
      const master = new MasterUnit();
      master.refId = label;
      master.unit(collect(groups.get(label)!));
      return master;
    });
    // Only packages without a master label of their own can become carriers.
    for (const unit of groups.get('') ?? []) {
      // A package that stands for a whole group has the label of that group as its `zel3RefIdLabel`.
      const group = unit.target.zel3RefIdLabel && groups.get(unit.target.zel3RefIdLabel);
      if (!group) continue;
      unit.subUnit(collect(group));
      unit.singleCustomer(true);
      this._carriers.add(unit);
    }
    // Listeners get every master before the list is written, so its display state exists when the
    // screen updates.
    for (const master of masters)
      this.beforeChangeEvent.dispatch({ type: 'add', itemType: 'master', item: master });
    // A list that was empty and stays empty is not written, which spares its subscribers a
    // notification.
    if (masters.length > 0 || this.masterRefCon.peek().length > 0) this.masterRefCon(masters);
  },

  // Takes packages out of the masters and out of the carriers' `subUnit`, then forgets carriers
  // that are gone themselves. The masters stay in the list.
  _removeUnitsFromContainers(gone: ReadonlySet<Unit>): void {
    for (const { unit } of this.masterRefCon.peek()) removeObservedElements(unit, gone);
    for (const { subUnit } of this._carriers) removeObservedElements(subUnit, gone);
    for (const unit of gone) this._carriers.delete(unit);
  },

  getMasterOfUnit(unit: Unit): MasterUnit | undefined {
    // Reads the observables with calls instead of `peek`, so a computed that uses this is
    // evaluated again when the groups change.
    return this.masterRefCon().find((master) => master.unit().includes(unit));
  },
} satisfies ThisType<GroupageSet>;

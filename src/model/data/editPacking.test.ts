/*
 * Checks how `EditPacking` merges the active row's differences into its entries, and how it moves
 * from row to row.
 */
import { observable, observableArray } from 'knockout';
import { expect, test } from 'vitest';
import {
  type Count,
  type DifferenceEntry,
  EditPacking,
  type PackingColumn,
  type PackingRow,
} from './editPacking';

const difference: DifferenceEntry = {
  numberOfDifferences: observable<Count>(3),
  reasonCode: observable('B'),
  reasonText: observable(''),
};
const column = { differenceList: observableArray([difference]), statusList: observableArray() };
/**
 * Each call makes a new array, so `indexOf` can tell the rows apart although they share one
 * column.
 */
const row = (): PackingRow => [column as unknown as PackingColumn, column as unknown as PackingColumn];

test('the differences of the active row replace the empty ones with the same reason codes', () => {
  const edit = new EditPacking();
  edit.editPacking([row(), row()]);
  edit.initPackingDifferences(['A', 'B']);
  // Nothing is loaded while no row is active.
  expect(edit.loadPackingDifferences()).toBe(false);
  edit.activateFirstPacking();
  expect(edit.loadPackingDifferences()).toBe(true);
  expect(edit.editPackingDifferences().B).toBe(difference);
  expect(edit.editPackingDifferences().A?.numberOfDifferences?.()).toBeUndefined();
});

test('no row can be activated after the last one', () => {
  const edit = new EditPacking();
  edit.editPacking([row(), row()]);
  // The calls run in this order: no row is active yet, -1 has no row, and 0 activates the first.
  expect([edit.activateNextPacking(), edit.activatePacking(-1), edit.activatePacking(0)]).toEqual([
    false,
    false,
    true,
  ]);
  // The second call looks for index 2, fails and leaves the last row active.
  expect([edit.activateNextPacking(), edit.activateNextPacking()]).toEqual([true, false]);
  expect(edit.activeEditPacking()).toBe(edit.editPacking()[1]);
});

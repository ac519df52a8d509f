// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
import type { Task } from '../../model/data/groupage/taskTypes';
import { taskLevels } from '../../model/data/taskLevel';
import type { GroupageVm } from '../groupageVm';
import { faults } from '../testing/faults';
import { startTour } from './testing/startTour';

const DELIVERY = 'GROUPAGE_SERVICE_DELIVERY';
const UNLOAD = 'GROUPAGE_SERVICE_UNLOAD';

let tour: Awaited<ReturnType<typeof startTour>>;
let vm: GroupageVm;
beforeEach(async () => {
  vi.clearAllMocks();
  // Each test gets its own tour, because the copies are stored in it and would be found again by
  // the next test.
  tour = await startTour();
  vm = tour.openModule();
  await vm.getData('tra', 'T4711-1', taskLevels);
});

/**
 * Sets the movement flag. Copying to other checkpoints starts only from tasks that have it; the
 * stop and consignment above such a task come along without it.
 */
const move = ({ currentStatus }: Task) => {
  currentStatus.master = { server: { flags: { movement: true } } };
};

/**
 * Reads the stored tours rather than the data of the module, so it also finds copies that were not
 * appended to the module.
 */
const read = (checkpoint: string) => tour.model.getGroupageDataForFilter('tra', taskLevels, { checkpoint });

test('moved goods are copied to another checkpoint once, with their stop and consignment', async () => {
  const [first, second, third] = vm.data().uni();
  move(first!);
  move(second!);
  // The second package yields the module's own checkpoint and is therefore left out. The label
  // setting yields the text 'C$LABEL$', whose placeholder is then filled with the label of the
  // original.
  const settings = {
    checkpoint: `item === self.kept ? '${DELIVERY}' : '${UNLOAD}'`,
    newUnitRefIdLabel: "'C$LABEL$'",
    copyCurrentToTargetStatus: "if (item.getLevel() === 'uni') target.ticketId = 'T'",
  };
  // Settings see `baseVm` as `self`, so this is the `self.kept` of the expression above.
  Object.assign(vm.baseVm, { kept: second });
  const copy = () => vm.copyGroupageData(DELIVERY, true, settings);
  expect(await copy()).toBe(true);
  const copies = read(UNLOAD);
  // Only the first package is collected: the second is kept and the others were not moved. Its
  // consignment and stop are added by following the parents.
  expect([copies.tra().length, copies.job().length, copies.uni().length]).toEqual([1, 1, 1]);
  const [unit] = copies.uni();
  expect(unit!.target).toMatchObject({ refIdLabel: `C${first!.target.refIdLabel}`, value: 'REG' });
  expect(unit!.target.hasFlag('IS_COPIED')).toBe(true);
  expect(unit!.job()[0]!.target.refIdLabel).toBe(first!.job()[0]!.target.refIdLabel);
  // A stop is copied within its tour, so the copy and the original lead up to the same process.
  expect(unit!.process()[0]!.taskRefId).toBe(first!.process()[0]!.taskRefId);
  expect(third!.target.hasFlag('IS_COPIED')).toBe(false);
  // The name of the setting includes the level, and one package is planned, hence one fault. The
  // copy is made in spite of it.
  expect(faults().filter((text) => text?.includes('copyCurrentToTargetStatus[uni] Syntax'))).toHaveLength(1);

  // All labels are now found at the other checkpoint, so no requests remain. The result is false
  // because no stop was missing.
  expect(await copy()).toBe(false);
  expect(read(UNLOAD).uni().length).toBe(1);
  expect(vm.processingRef).toBeUndefined();
});

test('the label of a package is never run as code', async () => {
  const [unit] = vm.data().uni();
  move(unit!);
  // If this label were evaluated after the setting has returned it, the assignment would add a
  // property to `baseVm`.
  const label = "self.isAttacked = 'yes'";
  unit!.target.refIdLabel = label;
  const settings = { checkpoint: `'${UNLOAD}'`, newUnitRefIdLabel: 'item.target.refIdLabel' };
  await vm.copyGroupageData(DELIVERY, true, settings);
  expect(read(UNLOAD).uni()[0]!.target.refIdLabel).toBe(label);
  expect(vm.baseVm).not.toHaveProperty('isAttacked');
});

test('goods that are still on the vehicle are copied from other checkpoints', async () => {
  // Here the setting gives the checkpoints to copy from, as a list. The goods have no movement
  // flag, which at a delivery means that they have not been unloaded yet.
  const settings = {
    checkpoint: `['${DELIVERY}']`,
    copyItemCondition: "item.target.refIdLabel.endsWith('02001')",
  };
  const append = false;
  // An empty checkpoint setting ends the call before anything is read.
  expect(await vm.copyGroupageData(UNLOAD, false, { checkpoint: '' })).toBe(false);
  expect(await vm.copyGroupageData(UNLOAD, false, settings, false, append)).toBe(true);
  const labels = read(UNLOAD)
    .uni()
    .map(({ target }) => target.refIdLabel);
  expect(labels).toEqual(['47110102001', '47110202001', '47110302001', '47110402001']);
  // Without `append`, the module still holds just the stop that it read at the start, although
  // copies from several stops are stored.
  expect(vm.data().tra().length).toBe(1);
});

test('copying that fails is undone completely', async () => {
  move(vm.data().uni()[0]!);
  // The failure comes after all three levels were registered, so aborting has to remove stops,
  // consignments and packages alike.
  vi.spyOn(vm, 'endProcessing').mockRejectedValueOnce(new Error('full'));
  await expect(vm.copyGroupageData(DELIVERY, true, { checkpoint: `'${UNLOAD}'` })).rejects.toThrow('full');
  expect([vm.processingRef, read(UNLOAD).getItemCount()]).toEqual([undefined, 0]);
});

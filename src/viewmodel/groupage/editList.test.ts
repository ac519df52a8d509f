// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
import { Job } from '../../model/data/task/job';
import { Unit } from '../../model/data/task/unit';
import { taskLevels } from '../../model/data/taskLevel';
import type { GroupageVm } from '../groupageVm';
import { faults } from '../testing/faults';
import type { Entry } from './findSuccessor';
import { startTour } from './testing/startTour';

/**
 * The tests mark packages as finished with 1090 or more, so this condition applies to them.
 */
const hideDoneCondition = 'item.currentStatus.orderState >= 1090';

let vm: GroupageVm;
beforeEach(async () => {
  vi.clearAllMocks();
  const tour = await startTour();
  vm = tour.openModule();
  await vm.getData('tra', ['T4711-1', 'T4711-2'], taskLevels);
});

/** "T" for stops, "J" for consignments, "u" for packages. */
const show = (entries: readonly Entry[]) =>
  entries
    .map((entry) => {
      const isOf = (type: typeof Job | typeof Unit) => entry instanceof type;
      // Anything else counts as a stop, since the list holds groups from `traMatchCon` for stops.
      return isOf(Unit) ? 'u' : isOf(Job) ? 'J' : 'T';
    })
    .join('');

test('the list contains the requested levels, without entries below a folded one', () => {
  const jobs = vm.data().job();
  expect(show(vm.getFlatEditListArray(['tra', 'job']))).toBe('TJJJTJJJ');
  expect(show(vm.getFlatEditListArray('uni'))).toBe('u'.repeat(vm.data().uni().length));
  for (const { meta } of jobs.slice(1)) meta.extended(false);
  // A string works like an array here, because the levels are only looked up with `includes`.
  const list = vm.getFlatEditListArray('tra,job,uni');
  expect(show(list)).toBe('TJuuuuuuuuJJTJJJ');
  // The index restarts among the entries below each parent: 0 for the stop, 0 for its first job, 0
  // to 7 for the packages, then 1 and 2 for the other jobs.
  expect(list.map(({ meta }) => meta.index()).join('')).toBe('0001234567121012');
  vm.data().tra()[0]!.meta.extended(false);
  expect(show(vm.getFlatEditListArray(['tra', 'job', 'uni']))).toBe('TTJJJ');
});

test('finished entries come last, or are hidden unless the driver works on them', () => {
  const [job, other] = vm.data().job();
  const [first, second] = job!.unit();
  first!.currentStatus.orderState = 1090;
  const sortCriterias = { enabled: true, sortUnitByOrderState: true };
  const units = vm.getFlatEditListArray(['uni'], { sortCriterias });
  expect([units[0], units[units.length - 1]]).toEqual([second, first]);
  // The call above sets the switch if it is still undefined; a missing `hideDoneElements` counts
  // as false.
  expect(vm.doneElementsHidden()).toBe(false);

  vm.doneElementsHidden(true);
  const isSeen = (active: Entry | undefined, hideSiblingsAndChilds: boolean) => {
    vm.setActiveEntry(active);
    const jobEditList = { hideDoneCondition, hideSiblingsAndChilds };
    return vm.getJobOrUnitVisible(first, { jobEditList });
  };
  const see = (active?: Entry) => [isSeen(active, true), isSeen(active, false)];
  // In turn, the driver works on nothing, the package itself, its sibling, its consignment and
  // another consignment. Sibling and consignment keep it visible only if relatives are not hidden.
  expect([see(), see(first), see(second), see(job), see(other)]).toEqual([
    [false, false],
    [true, true],
    [false, true],
    [false, true],
    [false, false],
  ]);
  // A group of stops has no parent, which is enough for `isNear` to keep finished items visible.
  expect(see(vm.data().traMatchCon()[0])).toEqual([true, true]);
  // With the group still active, its finished packages would stay visible, and so would the group.
  vm.setActiveEntry();
  for (const { currentStatus } of vm.data().traMatchCon()[0]![0]!.uni()) currentStatus.orderState = 1100;
  expect(show(vm.getFlatEditListArray(['tra'], { jobEditList: { hideDoneCondition } }))).toBe('T');
});

test('invalid conditions hide nothing and are logged only once', () => {
  // Without this, `hideDoneFunc` would not be called at all.
  vm.doneElementsHidden(true);
  const jobEditList = { hideDoneCondition: 'item.is.done', hideContiniuosCondition: 'item.(' };
  const { length } = vm.data().uni();
  // Only a result of exactly `true` hides an entry, so a failing condition leaves all packages in
  // the list.
  expect(vm.getFlatEditListArray(['uni'], { jobEditList })).toHaveLength(length);
  // One message per condition is expected, although the list checks many packages;
  // `getJobOrUnitVisible` evaluates them in this order.
  expect(faults()).toEqual([
    expect.stringContaining('hideContiniuosCondition Syntax: '),
    expect.stringContaining('hideDoneCondition Syntax: '),
  ]);
  const hidden = { jobEditList: { hideContiniuosCondition: "item.target.refIdLabel.endsWith('1')" } };
  expect(vm.getFlatEditListArray(['uni'], hidden).length).toBeLessThan(length);
});

/*
 * Runs the operations of `GroupageCache` against a small plan of two tours, three stops, four
 * consignments and five packages, 14 tasks in all. Before each test the plan is turned into tasks
 * and handed to a new cache. Expected results are mostly strings of ids, listed level by level
 * from tours down to packages. The settings come from the container and outlive a test, so tests
 * that override them reset them at the end.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { dayTour, type PlannedConsignment, type PlannedTour } from '../../../backend/tours';
import { moment } from '../../core/date';
import { Container } from '../../core/dependencyInjection';
import { MdSettings } from '../../masterData/mdSettings';
import type { GroupageSet } from '../data/groupage/groupageSet';
import type { Task } from '../data/groupage/taskTypes';
import { GroupageDataAddRepositoryMeta } from '../data/task/groupageDataAddRepositoryMeta';
import type { Job } from '../data/task/job';
import type { Transaction } from '../data/task/transaction';
import type { TaskLevel } from '../data/taskLevel';
import { makeTourTasks } from '../data/testing/tourTasks';
import { GroupageCache } from './groupageCache';
import type { GroupageFilter } from './groupageCache/filter';

const ALL = ['pro', 'tra', 'job', 'uni'];
/**
 * Deletions in these tests carry this time, so tasks marked by them can be told apart by comparing
 * `toTime` with its ISO string.
 */
const NOON = moment('2026-03-01T12:00:00.000Z');

/**
 * Labels are derived from the ids, so a barcode query for `label U5` has to find U5.
 */
const consignment = (id: string, ...units: string[]): PlannedConsignment => ({
  id,
  label: `label ${id}`,
  packages: units.map((unit) => ({ id: unit, label: `label ${unit}`, packing: 'EP', weight: 1 })),
});
const shared = consignment('J2', 'U2', 'U3');
/**
 * The stop at each position takes everything but its id and consignments from the stop of
 * `dayTour` at that position. S1 and S3 are both first in their tours, and so have the same
 * address.
 */
const tour = (id: string, stops: Record<string, PlannedConsignment[]>): PlannedTour => ({
  ...dayTour,
  id,
  stops: Object.entries(stops).map(([stop, consignments], index) => ({
    ...dayTour.stops[index]!,
    id: stop,
    consignments,
  })),
});
/** J2 belongs to both stops of the first tour. */
const tours = [
  tour('T1', { S1: [consignment('J1', 'U1'), shared], S2: [shared, consignment('J3', 'U4')] }),
  tour('T2', { S3: [consignment('J4', 'U5')] }),
];

let cache: GroupageCache;

beforeEach(() => {
  // The fake timers also hold `Date` still, so the clock does not advance during a test.
  vi.useFakeTimers();
  cache = new GroupageCache();
  // The set is made by the cache itself, so that it has the match and group rules of the settings.
  cache.initialize(makeTourTasks(tours, cache._makeSet()));
});

afterEach(() => {
  vi.useRealTimers();
});

/**
 * The first letter of the id selects the level: S2 is looked up in `tra`. An unknown id gives
 * undefined in spite of the return type, and a test relies on that.
 */
function find<Found extends Task>(id: string, set: GroupageSet = cache._data): Found {
  const level = { T: 'pro', S: 'tra', J: 'job', U: 'uni' }[id[0]!] as TaskLevel;
  return set.getIdMap()[level][id] as unknown as Found;
}

function idsOf(set: GroupageSet, isCounted: (task: Task) => boolean = () => true): string {
  const ids: unknown[] = [];
  set.forEachItem((task) => {
    if (isCounted(task)) ids.push(task.taskRefId);
  });
  return ids.join(' ');
}

const idsIn = (tasks: Task[]) => tasks.map(({ taskRefId }) => taskRefId).join(' ');
/**
 * A task counts as live as long as it has no `toTime`.
 */
const liveTasks = () => idsOf(cache._data, (task) => !task.toTime);

type Query = [levels: string[], level?: string, filter?: GroupageFilter];

// Relatives are followed up and down from the tasks found, not sideways. S2 brings its tour T1 and
// the shared J2, but not S1, the other stop of J2. Unknown ids such as `gone` are ignored, and
// `label J1` finds nothing among packages because it belongs to a consignment.
test.each<[string, Query, string]>([
  ['everything', [ALL], 'T1 T2 S1 S2 S3 J1 J2 J3 J4 U1 U2 U3 U4 U5'],
  ['nothing without levels', [[], 'tra'], ''],
  ['a stop with its relatives', [ALL, 'tra', { tra: { taskRefId: 'S2' } }], 'T1 S2 J2 J3 U2 U3 U4'],
  [
    'a package with relatives on the given levels only',
    [['pro'], 'uni', { uni: { taskRefId: ['U1', 'gone'] } }],
    'T1 U1',
  ],
  ['packages by their labels', [['uni'], 'uni', { barcode: ['label U5', 'label J1'] }], 'U5'],
  [
    'no stops of another checkpoint',
    [ALL, 'tra', { toTime: false, tra: { checkpoint: 'GROUPAGE_SERVICE_PICKUP' } }],
    '',
  ],
  [
    'tasks by the condition for their level instead of the common one',
    [['job'], 'job', { taskRefId: 'J1', job: { taskRefId: 'J3' } }],
    'J3',
  ],
  ['no tasks with another order state', [['job'], 'job', { minOrderState: 1, maxOrderState: 9 }], ''],
  ['tasks that are not done', [['pro'], 'pro', { done: false, orderState: [0] }], 'T1 T2'],
])('a query finds %s', (_name, [levels, level, filter], expected) => {
  expect(idsOf(cache.getData(levels, level, filter))).toBe(expected);
});

test('a query returns copies with the same relations, and can add them to another set', () => {
  const set = cache.getData(ALL, 'tra', { tra: { taskRefId: 'S3' } });
  const stop = find('S3', set);
  expect(stop).not.toBe(find('S3'));
  expect([stop.pro()[0], stop.job()[0], stop.uni()[0]]).toEqual([
    find('T2', set),
    find('J4', set),
    find('U5', set),
  ]);
  // With an existing set as the last argument, the result is added to that set. S3 must remain the
  // same object, and new tasks follow the present ones on their level, hence T2 before T1.
  expect(cache.getData(ALL, 'uni', { uni: { taskRefId: 'U1' } }, set)).toBe(set);
  expect(find('S3', set)).toBe(stop);
  expect(idsOf(set)).toBe('T2 T1 S3 S1 J4 J1 U5 U1');
});

test('a query can return the active version of a deleted task, but not without a group id', () => {
  const [old, next, other] = [find('J1'), find('J3'), find('J4')];
  for (const task of [old, other]) task.toTime = NOON.toISOString();
  // J3 joins the group of J1, so the deleted J1 leads to J3. J4 is deleted as well, but no live
  // task shares its group, so it adds nothing.
  next.taskGroupId = old.taskGroupId;
  const query = () => idsOf(cache.getData(['job'], 'job', { taskRefId: ['J1', 'J4'], activeTasks: true }));
  expect(query()).toBe('J3');
  for (const task of [old, next, other]) task.taskGroupId = '';
  expect(query()).toBe('');
});

test('a query can include the stops that are shown as one with the found ones', () => {
  // S3 has the same address as S1.
  const filter = { tra: { taskRefId: 'S1', toTime: true }, matchingTransactions: true };
  const query = () => idsOf(cache.getData(['tra'], 'tra', filter));
  expect(query()).toBe('');
  find('S1').toTime = NOON.toISOString();
  expect(query()).toBe('S1 S3');
  find('S3').toTime = NOON.toISOString();
  expect(query()).toBe('S1');
});

test('a scanned code can also be the second label of a task, if the settings allow that', () => {
  find('U1').target.zel3RefIdLabel = 'second';
  find<Job>('J4').target.customerRefList = [
    { recType: 'CUSTOMNO', customerRefId: 'scanned', scan: true },
    { recType: 'CUSTOMNO', customerRefId: 'typed', scan: false },
  ];
  // `typed` finds nothing because its reference has `scan: false`. `scanned` finds J4 under either
  // setting, whereas `second` finds U1 only when the setting is on.
  const query = () => idsOf(cache.getData(['job', 'uni'], null, { barcode: ['second', 'scanned', 'typed'] }));
  const settings = Container.get(MdSettings);
  expect(query()).toBe('J4');
  settings.overrideSettings({ core: { groupage: { searchZel3ForScannedBarcode: true } } });
  expect(query()).toBe('J4 U1');
  settings.overrideSettings(null);
});

/** Makes an update of the back-end with these changes, by the ids of the tasks. */
function update(
  plan: PlannedTour[],
  actions: Record<string, Partial<GroupageDataAddRepositoryMeta> & { activeTask?: string }>,
): GroupageSet {
  // The set holds the whole plan, but only tasks named in `actions` get `meta`. An `activeTask`
  // must be part of the same plan, as it is looked up in this set.
  const set = makeTourTasks(plan);
  for (const [id, { activeTask, ...members }] of Object.entries(actions)) {
    // `members` is assigned last, so an action can replace the default time.
    const repository = Object.assign(new GroupageDataAddRepositoryMeta(), { toTime: NOON }, members);
    find(id, set).meta = { repository, activeTask: activeTask && find(activeTask, set) };
  }
  return set;
}

test('an update adds tasks, changes targets and statuses, and notifies listeners once', () => {
  const told = vi.fn();
  cache.registerForDataUpdate(told);
  const next = update([tour('T1', { S1: [consignment('J1', 'U1')], S4: [consignment('J5', 'U6')] })], {
    T1: {},
    S1: { update: true },
    J1: { insertCurrentStatus: true },
    S4: { add: true },
    J5: { add: true },
  });
  find('S1', next).target.refIdLabel = 'new';
  find('J1', next).currentStatus.value = 'ACP';
  find('S4', next).status = [find('S4', next).createStatus()] as never;
  cache.updateData(next);
  expect(find('S1').target.refIdLabel).toBe('new');
  // The cache needs its own copy of the target, linked to its own task. With a shared object,
  // later changes to the update would show up in the cache.
  expect(find('S1').target).not.toBe(find('S1', next).target);
  expect(find('S1').target.task).toBe(find('S1'));
  // The status that came with the update must not count as a change made here.
  expect([find('J1').currentStatus.value, find('J1').changed]).toEqual(['ACP', false]);
  // S4 is linked to the T1 of the cache, and the status list it brought is not taken over. U6 has
  // no action, so it is not added even though its consignment J5 is.
  expect([find('S4').pro()[0], find('S4').status, find('U6')]).toEqual([find('T1'), [], undefined]);
  expect(cache._data.traMatchCon().flatMap((match) => match.getIds())).toContain('S4');
  // The second argument keeps this update silent, which is why the listener was called just once.
  cache.updateData(update(tours, {}), true);
  expect(told).toHaveBeenCalledTimes(1);
});

// J2 with U2 and U3 hangs on both S1 and S2. Deleting S1 takes only J1 and U1 along, deleting S2
// only J3 and U4. With both gone J2 has no live parent left and is deleted too, while the tour T1
// stays.
test.each<[string, () => void, string]>([
  [
    'by an update',
    () => cache.updateData(update(tours, { S1: { markDeleted: true, markChildrenDeleted: true } })),
    'T1 T2 S2 S3 J2 J3 J4 U2 U3 U4 U5',
  ],
  [
    'by an update, the other stop',
    () => cache.updateData(update(tours, { S2: { markDeleted: true, markChildrenDeleted: true } })),
    'T1 T2 S1 S3 J1 J2 J4 U1 U2 U3 U5',
  ],
  [
    'by the driver',
    () => cache.markTasksAsDeleted({ tra: ['S1', 'gone'] }, NOON),
    'T1 T2 S2 S3 J2 J3 J4 U2 U3 U4 U5',
  ],
  ['unless both are', () => cache.markTasksAsDeleted({ tra: ['S1', 'S2'] }, NOON), 'T1 T2 S3 J4 U5'],
])('a consignment on two stops stays on the one that is not deleted: %s', (_name, deleteThem, left) => {
  deleteThem();
  expect(liveTasks()).toBe(left);
  const gone = idsOf(cache._data, (task) => task.toTime === NOON.toISOString());
  // The other tasks must carry the time of the deletion: with 11 of 14 left, these are S1, J1 and
  // U1.
  expect(gone.split(' ')).toHaveLength(14 - left.split(' ').length);
  // A live J2 has lost its relation to the deleted stop, so exactly one live stop remains. A
  // deleted J2 has none.
  expect(
    find('J2')
      .tra()
      .filter((stop) => !stop.toTime).length,
  ).toBe(find('J2').toTime ? 0 : 1);
  const shown = cache.getData(ALL, null, { toTime: false });
  expect(idsOf(shown)).toBe(left);
});

test('a consignment that an update moves to another stop is not deleted with the former one', () => {
  // J1 is listed under both stops. Its new relation to S4 has to count as a live parent, or the
  // deletion of S1 would take J1 and U1 with it.
  const next = [tour('T1', { S1: [consignment('J1', 'U1')], S4: [consignment('J1', 'U1')] })];
  cache.updateData(update(next, { S1: { markDeleted: true, markChildrenDeleted: true }, S4: { add: true } }));
  expect([find('J1').toTime, find('U1').toTime]).toEqual([null, null]);
  expect(idsIn(find('J1').tra())).toBe('S4');
});

test('the new version of a stop replaces the former one, and keeps the marks of the driver', () => {
  const next = update([tour('T1', { S1: [], S9: [] })], {
    S1: { markDeleted: true },
    S9: { add: true, remapChilds: true, activeTask: 'S1' },
  });
  // The mark is set on the S1 of the update, to which `activeTask` of S9 refers, and is then
  // expected on S9 in the cache.
  find<Transaction>('S1', next).sorted(true);
  cache.updateData(next);
  const stop = find<Transaction>('S9');
  // The update lists no consignments for S9. It gets J1 and J2 from the S1 in the cache, through
  // `remapChilds`.
  expect([idsIn(stop.pro()), idsIn(stop.job()), stop.sorted()]).toEqual(['T1', 'J1 J2', true]);
  expect(idsIn(find('J2').tra())).toBe('S2 S9');
  expect(find('S1').job()).toHaveLength(0);
  expect(liveTasks()).toBe('T1 T2 S2 S3 S9 J1 J2 J3 J4 U1 U2 U3 U4 U5');
});

test('tasks are deleted with everything below them, including the relations', () => {
  // Unlike marking, this removes J2 and its packages although S2 also holds them. J4 stays without
  // its package U5, since deletion only goes downwards.
  cache.deleteDataTasks({ tra: ['S1', 'gone'], uni: ['U5'] });
  expect(idsOf(cache._data)).toBe('T1 T2 S2 S3 J3 J4 U4');
  const { relProTra, relTraJob, relJobUni } = cache._data;
  const pairs = [...relProTra, ...relTraJob, ...relJobUni].map((r) => `${r._parentId}-${r._childId}`);
  expect(pairs.join(' ')).toBe('T1-S2 T2-S3 S2-J3 S3-J4 J3-U4');
  expect(cache.getTasksToDeleteByCheckpoint()).toEqual({ pro: ['T1', 'T2'], tra: ['S2', 'S3'] });
  // S2 is the only stop left in T1, so the tour is returned with it. T2 is not, because S3 has
  // another checkpoint.
  find('S2').checkpoint = 'SERVICE';
  expect(cache.getTasksToDeleteByCheckpoint('SERVICE')).toEqual({ pro: ['T1'], tra: ['S2'] });
});

test('only tasks that were made in a processing are deleted with it', () => {
  // Both tasks have the same processing, but only the value `REG` marks a task as made in it. J1
  // therefore goes, together with U1 below it, and J3 stays.
  Object.assign(find('J1').target, { value: 'REG', dbProcessingId: 7 });
  Object.assign(find('J3').target, { value: 'ADD', dbProcessingId: 7 });
  expect([cache.hasRegisteredTasks(7), cache.hasRegisteredTasks(8)]).toEqual([true, false]);
  cache.deleteRegisteredTasksOfProcessing(7);
  expect(cache.hasRegisteredTasks(7)).toBe(false);
  expect(idsOf(cache._data)).toBe('T1 T2 S1 S2 S3 J2 J3 J4 U2 U3 U4 U5');
});

test('a saved status reaches the cache and all other subscribed sets', () => {
  const [sender, other, gone] = [cache.getData(ALL), cache.getData(ALL), cache.getData(ALL)];
  // `other` is subscribed twice but held once, so one call to unsubscribe is enough to remove a
  // set.
  for (const set of [sender, other, other, gone]) cache.subscribeForChanges(set);
  cache.unsubscribeForChanges(gone);
  expect(cache.getSubscribedDataSets()).toEqual([sender, other]);
  const edited = find('U1', sender);
  edited.currentStatus = edited.createStatus(NOON, 'ACP', 1090) as never;
  const { currentStatus } = edited;
  cache.cloneChanges(sender.getChangedIdMap(true), sender);
  const values = [cache._data, sender, other, gone].map((set) => find('U1', set).currentStatus.value);
  expect(values).toEqual(['ACP', 'ACP', 'ACP', 'ADD']);
  // The sender is skipped when changes are copied, so it still has the very same status object.
  expect(edited.currentStatus).toBe(currentStatus);
});

test('ids that come later reach the cache and the subscribed sets', () => {
  const screen = cache.getData(ALL);
  cache.subscribeForChanges(screen);
  const stored = cache.getData(['tra'], 'tra', { taskRefId: 'S1' });
  // `stored` is not subscribed and only carries the id. The cache must pass it on to the task, its
  // current status and its target, in every set.
  find('S1', stored).dbTaskId = 5;
  cache.updateDbIds(stored);
  const answer = cache.getData(['job'], 'job', { taskRefId: 'J1' });
  // The copy now calls itself `host`, but the cache and the screen must keep J1 as `taskRefId`,
  // since tasks are found by it. They only take over the other three ids.
  Object.assign(find('J1', answer), {
    taskRefId: 'host',
    hostTaskRefId: 'host',
    refId: 'R',
    taskGroupId: 'G',
  });
  cache.updateHostTaskIds(answer);
  for (const set of [cache._data, screen]) {
    const stop = find('S1', set);
    expect([stop.dbTaskId, stop.currentStatus.dbTaskId, stop.target.dbTaskId]).toEqual([5, 5, 5]);
    const ids = { taskRefId: 'J1', hostTaskRefId: 'host', refId: 'R', taskGroupId: 'G' };
    expect(find('J1', set)).toMatchObject(ids);
  }
  expect(cache.getTaskRefIdListWithoutTaskGroupIds()).toBeNull();
  find('J1').taskGroupId = '';
  // J3 lacks a group id as well, but without a `hostTaskRefId` it cannot be asked for. The list
  // thus has only `host`, the host id of J1, and the late group id is matched by that id too.
  Object.assign(find('J3'), { taskGroupId: '', hostTaskRefId: '' });
  expect(cache.getTaskRefIdListWithoutTaskGroupIds()?.job).toEqual(['host']);
  cache.addTaskGroupIds({ job: [{ taskRefId: 'host', taskGroupId: 'late' }] });
  expect([find('J1').taskGroupId, find('J3').taskGroupId]).toEqual(['late', '']);
});

test('statuses move to another processing in the cache and on the screens', () => {
  for (const id of ['J1', 'J2', 'J3']) find(id).currentStatus.dbProcessingId = 1;
  const screen = cache.getData(ALL);
  cache.subscribeForChanges(screen);
  const processingsOf = (set: GroupageSet) =>
    ['J1', 'J2', 'J3', 'J4'].map((id) => find(id, set).currentStatus.dbProcessingId);
  // Each number is the processing that the status is expected to be in. J1 is in 1 and moves to 2.
  // J2 is in 1 instead of 9, J4 is in 0 instead of 1, and J3 is not listed, so these three stay.
  cache.continueProcessing({ job: { J1: 1, J2: 9, J4: 1 } }, 2);
  expect(processingsOf(screen)).toEqual([2, 1, 1, 0]);
  // This moves everything that is still in processing 1, here J2 and J3.
  cache.moveProcessingStatus(1, 3);
  expect(processingsOf(cache._data)).toEqual([2, 3, 3, 0]);
  expect(processingsOf(screen)).toEqual([2, 3, 3, 0]);
  // Moving a status is no new work, so it must not leave the cache marked as changed.
  expect(cache._data.isChanged()).toBe(false);
});

test('stops are put together again when the settings change', () => {
  const settings = Container.get(MdSettings);
  expect(cache._data.traMatchCon()).toHaveLength(2);
  // The listener of the cache hands the new rule to the set it already holds. By default S1 and S3
  // form one group and S2 another; the rule `true` joins all three.
  settings.overrideSettings({ core: { groupage: { transactionMatchRule: { default: 'true' } } } });
  expect(cache._data.traMatchCon()).toHaveLength(1);
  settings.overrideSettings(null);
});

/*
 * Checks that a groupage set keeps its tasks, its relations and the links between them consistent
 * while it is filled, reduced, cloned, given other ids or updated from a copy. Nearly all tests
 * start from the same small set of two tours, change it, and compare the remaining ids and
 * relations as text. A mirror check then compares the lists that the tasks hold with the relations
 * that the set holds, so a link that is missing, left over or doubled on either side shows up.
 */
import { describe, expect, test } from 'vitest';
import { Relation } from '../task/relation';
import { GroupageSet } from './groupageSet';
import type { Task } from './taskTypes';
import { idsOf as ids, makeSet, makeTask } from './testing/makeSet';

const pairs = (relations: Iterable<Relation>) =>
  Array.from(relations, ({ _parentId, _childId }) => `${_parentId}-${_childId}`).join(' ');

/** Expects that each task lists exactly its relations, and the tasks at their other ends. */
function expectMirrored(set: GroupageSet): void {
  const relations = [...set.relProTra, ...set.relTraJob, ...set.relJobUni];
  set.forEachItem((task) => {
    const [down, up] = [
      relations.filter((r) => r.parent === task),
      relations.filter((r) => r.child === task),
    ];
    expect([...(task.childRelation ?? [])]).toEqual(down);
    expect([...(task.parentRelation ?? [])]).toEqual(up);
    // A relation may stay in the set while the task at its other end is absent. Such an end adds
    // nothing to the expected relatives, but the relation itself must still be listed.
    if ('child' in task) expect([...task.child()]).toEqual(down.flatMap((r) => r.child ?? []));
    if ('parent' in task) expect([...task.parent()]).toEqual(up.flatMap((r) => r.parent ?? []));
  });
}

/**
 * J1 belongs to both S1 and S2, so the tests cover a task with two parents. `finalizeInsert` has
 * to come last, because it groups the stops.
 */
const twoTours = () => {
  const set = makeSet([
    'T1-S1',
    'T1-S2',
    'T2-S3',
    'S1-J1',
    'S2-J1',
    'S2-J2',
    'S3-J3',
    'J1-U1',
    'J1-U2',
    'J2-U3',
    'J3-U4',
  ]);
  set.finalizeInsert();
  return set;
};

test('tasks and relations are linked once, in whatever order they are added', () => {
  const set = twoTours();
  expectMirrored(set);
  expect(ids(set.job()[0]!.tra())).toBe('S1 S2');
  // The pair T1-S1 is already related, so the set hands the new relation back without storing or
  // linking it. That is why its `parent` stays undefined and the count stays at 3.
  const again = new Relation('T1', 'S1');
  expect(set.addRelProTra(again)).toBe(again);
  expect(again.parent).toBeUndefined();
  expect(set.addItem(makeTask('T1'), true)).toBe(set.pro()[0]);
  expect(set.relProTra).toHaveLength(3);
  expect(set.getItemCount()).toBe(2 + 3 + 3 + 4);
});

// Both sets share the same task and relation objects here, so the tasks already list their
// relatives when the second set links them. Without the searches before each push, every relative
// would appear twice.
test('tasks that are added to another set with their relations have each relative once', () => {
  const [set, other] = [twoTours(), new GroupageSet()];
  set.forEachItem((task) => {
    other.addItem(task);
  });
  for (const level of ['pro', 'tra', 'job'])
    for (const relation of set.getChildRelationsForLevel(level)!) other.addRel(relation, level);
  expectMirrored(other);
});

// Removing a task alone drops the relations to its parents but keeps those to its children, so J1
// loses S1-J1 and S2-J1 but not J1-U1. Removing upwards from U4 takes J3 and S3, which have become
// empty, and ends at the stops, so T2 stays.
describe('removing from a set', () => {
  test.each<[string, (set: GroupageSet, find: (id: string) => Task) => void, string, string]>([
    [
      'a tour alone, which keeps its relations to stops',
      (set, find) => set.removeItem(find('T1')),
      'T2 S1 S2 S3 J1 J2 J3 U1 U2 U3 U4',
      'T1-S1 T1-S2 T2-S3 S1-J1 S2-J1 S2-J2 S3-J3 J1-U1 J1-U2 J2-U3 J3-U4',
    ],
    [
      'a consignment alone, which keeps its relations to packages',
      (set, find) => set.removeItem(find('J1')),
      'T1 T2 S1 S2 S3 J2 J3 U1 U2 U3 U4',
      'T1-S1 T1-S2 T2-S3 S2-J2 S3-J3 J1-U1 J1-U2 J2-U3 J3-U4',
    ],
    [
      'a stop with everything below it, even if that belongs to other stops, too',
      (set, find) => set.removeItemIncludingChilds(find('S2')),
      'T1 T2 S1 S3 J3 U4',
      'T1-S1 T2-S3 S3-J3 J3-U4',
    ],
    [
      'the last package with its parents, which have become empty, up to the stop',
      (set, find) => set.removeItemIncludingParents(find('U4'), 'tra'),
      'T1 T2 S1 S2 J1 J2 U1 U2 U3',
      'T1-S1 T1-S2 S1-J1 S2-J1 S2-J2 J1-U1 J1-U2 J2-U3',
    ],
    [
      'a relation, by another one with the same ids',
      (set) => set.removeRel(new Relation('S1', 'J1')),
      'T1 T2 S1 S2 S3 J1 J2 J3 U1 U2 U3 U4',
      'T1-S1 T1-S2 T2-S3 S2-J1 S2-J2 S3-J3 J1-U1 J1-U2 J2-U3 J3-U4',
    ],
    [
      'the tasks that a check finds, with everything below them',
      (set) => {
        // `params` arrives as the second argument, so only J2 matches. U3 goes with it as its
        // child, while S2 stays.
        const func = (task: Task, id: string) => task.getId() === id;
        set.checkRemoval = { pro: null, tra: {}, job: { first: { func, params: 'J2' } }, uni: null };
        set.removeInvisibleItems();
      },
      'T1 T2 S1 S2 S3 J1 J3 U1 U2 U4',
      'T1-S1 T1-S2 T2-S3 S1-J1 S2-J1 S3-J3 J1-U1 J1-U2 J3-U4',
    ],
  ])('%s', (_, remove, tasks, relations) => {
    const set = twoTours();
    // Tasks are collected before the removal, so that they can be found by id. One map is enough
    // for all levels because no two tasks of this set share an id.
    const all = new Map<unknown, Task>();
    set.forEachItem((task) => {
      all.set(task.getId(), task);
    });
    remove(set, (id) => all.get(id)!);
    expect(ids([...set.pro(), ...set.tra(), ...set.job(), ...set.uni()])).toBe(tasks);
    expect(pairs([...set.relProTra, ...set.relTraJob, ...set.relJobUni])).toBe(relations);
    // The grouped stops must follow each removal, or they would still contain stops that are gone.
    expect(ids(set.traMatchCon().flat())).toBe(ids(set.tra()));
    expectMirrored(set);
  });

  test('a tour that is removed and added again has its stops again', () => {
    const set = twoTours();
    const [tour] = set.pro();
    // The relations T1-S1 and T1-S2 stay in the set without their parent. Adding the tour again
    // finds them by its id and restores the links.
    set.removeItem(tour!);
    expect(ids(set.tra()[0]!.pro())).toBe('');
    set.addItem(tour!);
    expect(ids(tour!.tra())).toBe('S1 S2');
    expectMirrored(set);
  });
});

// The two tours swap their ids, and no other task is given a `hostTaskRefId` here. The copy is
// made in this state, which works because relations are copied by task object and not by id. After
// the return to `taskRefId`, adding J1-U1 again must still be recognised as a duplicate, so the
// count stays at 4.
test('tasks that share an id for a while keep their relations, and none is lost', () => {
  const set = twoTours();
  const before = pairs([...set.relProTra, ...set.relTraJob, ...set.relJobUni]);
  set.pro()[0]!.hostTaskRefId = 'T2';
  set.pro()[1]!.hostTaskRefId = 'T1';
  set.changeAllIds('hostTaskRefId');
  expect(set.getIdMap().pro.T1).toBe(set.pro()[1]);
  const copy = set.clone();
  for (const each of [set, copy]) {
    each.changeAllIds('taskRefId');
    expect(pairs([...each.relProTra, ...each.relTraJob, ...each.relJobUni])).toBe(before);
    expect(Object.keys(each.getIdMap().uni)).toEqual(['U1', 'U2', 'U3', 'U4']);
    each.addRel(new Relation('J1', 'U1'), 'job');
    expect(each.relJobUni).toHaveLength(4);
    expectMirrored(each);
  }
});

// Setting `toTime` makes S1 count as deleted, so the copy leaves it out. The relation T1-S1 is
// copied all the same, only without its child, hence 3 relations for 2 stops.
test('a cloned set has its own tasks, and can leave out deleted ones', () => {
  const set = twoTours();
  set.tra()[0]!.toTime = '2026-03-02T10:00:00.000Z';
  const copy = set.clone(true);
  expect(ids(copy.tra())).toBe('S2 S3');
  expect(copy.relProTra).toHaveLength(3);
  expect(copy.job()[0]).not.toBe(set.job()[0]);
  expect(ids(copy.job()[0]!.tra())).toBe('S2');
  expectMirrored(copy);
  expectMirrored(set);
});

test('a changed status is passed to the other copies of its task once', () => {
  const set = twoTours();
  const copy = set.clone();
  const [job] = copy.job();
  job!.currentStatus = job!.createStatus(null, 'DONE', 1090);
  // Collecting with `true` also resets the marks, so the same change is not reported a second
  // time.
  const changed = copy.getChangedIdMap(true);
  expect(Object.keys(changed.job)).toEqual(['J1']);
  expect(copy.isChanged()).toBe(false);
  set.removeItem(set.uni()[0]!);
  // U1 was removed from this set just before, so its entry has no counterpart and must be skipped
  // without an error.
  set.cloneChanges({ ...changed, uni: { U1: copy.uni()[0]! } });
  expect(set.getIdsForFinishedLevel('job')).toEqual(['J1']);
  // The status that arrives must refer to this set's own J1, not to the copy's. It must not mark
  // the task as changed either, or it would be passed on again.
  expect(set.job()[0]!.currentStatus.task).toBe(set.job()[0]);
  expect(set.isChanged()).toBe(false);
});

// Packages have no level below them and tours none above, so the missing level cannot be derived.
// The last pair skips the stops.
test.each([
  [undefined, undefined, 'No child or parent level given'],
  ['uni', undefined, 'Illegal parent level'],
  [undefined, 'pro', 'Illegal child level'],
  ['pro', 'job', 'Illegal parent and child level combination'],
])('a relation between the levels %s and %s is refused', (parentLevel, childLevel, message) => {
  expect(() => new GroupageSet().addRel(new Relation(1, 2), parentLevel, childLevel)).toThrow(message);
});

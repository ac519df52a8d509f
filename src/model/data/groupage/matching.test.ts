/*
 * Checks how a set puts stops into containers and groups, and packages under master labels, both
 * at the first insert and after later changes. Most tests build a tour with `makeTour`, change
 * stops with `raise`, and advance fake timers past the quiet time of one second. They then compare
 * the lists as short texts, or compare object identity where a container must not be replaced.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { groupage } from '../../../settings/core/groupage';
import { Address } from '../address';
import type { Transaction } from '../task/transaction';
import { GroupageSet } from './groupageSet';
import { idsOf, makeSet } from './testing/makeSet';
import type { TransactionMatch } from './transactionMatch';

beforeEach(() => {
  // Only these two functions are faked, because the delayed recheck of changed stops uses no
  // others.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

const rule = groupage.transactionMatchRule.default;

/** Lists the stops of each container, such as "S1 S3 | S2". */
const show = (containers: readonly TransactionMatch[]) => containers.map(idsOf).join(' | ');

/** Makes a tour with stops at the given places. Each stop has a consignment. */
function makeTour(places: readonly string[], set = new GroupageSet(rule)): GroupageSet {
  const stops = places.map((_, index) => `S${index + 1}`);
  // Two places give the relations T1-S1, T1-S2, S1-JS1 and S2-JS2.
  makeSet([...stops.map((stop) => `T1-${stop}`), ...stops.map((stop) => `${stop}-J${stop}`)], set);
  for (const [index, stop] of set.tra().entries())
    stop.target.address = Object.assign(new Address(), { matchcode: places[index] });
  // The addresses must be set before this call, because it evaluates the rule that compares the
  // stops.
  set.finalizeInsert();
  return set;
}

/**
 * Changes the status and marks the stop as changed; the tests count on this to queue it for the
 * delayed recheck.
 */
function raise(stop: Transaction | undefined, orderState: number): void {
  stop!.currentStatus.orderState = orderState;
  stop!.changed = true;
}

test('a changed stop moves to the matching container after a second without further changes', () => {
  const set = makeTour(['A', 'A', 'B', 'A']);
  const { traMatchCon: ofTour } = set.pro()[0]!;
  expect([show(set.traMatchCon()), show(ofTour())]).toEqual(['S1 S2 S4 | S3', 'S1 S2 S4 | S3']);
  // The display state must survive when the container is replaced by one with fewer stops.
  set.traMatchCon()[0]!.meta = 'open';
  const [, unchanged] = set.traMatchCon();

  raise(set.tra()[0], 1090);
  vi.advanceTimersByTime(900);
  // This second change, at 900 ms, starts the quiet time again, so the recheck runs at 1900 ms and
  // not at 1000 ms.
  raise(set.tra()[3], 1090);
  vi.advanceTimersByTime(900);
  expect(show(set.traMatchCon())).toBe('S1 S2 S4 | S3');
  vi.advanceTimersByTime(100);
  // S1 no longer matches S2 and gets a new container right behind the old one. S4 then leaves S2
  // as well and joins S1, whose status is the same.
  expect([show(set.traMatchCon()), show(ofTour())]).toEqual(['S2 | S1 S4 | S3', 'S2 | S1 S4 | S3']);
  expect(set.traMatchCon()[0]!.meta).toBe('open');
  expect(set.traMatchCon()[2]).toBe(unchanged);

  raise(set.tra()[1], 1090);
  vi.advanceTimersByTime(1000);
  // S2 was alone, so its container disappears and it is appended to the one of S1 and S4.
  expect(show(set.traMatchCon())).toBe('S1 S4 S2 | S3');
});

test('adding stops does not replace containers whose stops stay the same', () => {
  const set = makeTour(['A', 'A', 'B']);
  const before = set.traMatchCon();
  const [unchanged, changed] = before;
  set.finalizeInsert();
  // The same array is still there because the list is not written when no container differs.
  expect(set.traMatchCon()).toBe(before);
  makeSet(['T1-S9'], set);
  // Index 3 is the new stop S9. It shares the address of S3 and therefore has to join its
  // container.
  set.tra()[3]!.target.address = set.tra()[2]!.target.address;
  set.finalizeInsert();
  expect(show(set.traMatchCon())).toBe('S1 S2 | S3 S9');
  expect(set.traMatchCon()[0]).toBe(unchanged);
  // The old container object keeps its content; the list holds a new one with S3 and S9.
  expect(idsOf(changed!)).toBe('S3');
});

test('with fast matching, a changed stop stays in its container', () => {
  const set = makeTour(['A', 'A']);
  // Every setting now reads as true, including the one for fast matching. The recheck then skips
  // the containers, and `finalizeInsert` leaves stops that are already placed where they are.
  vi.spyOn(set.mdSettings, 'getSettings').mockReturnValue(true as never);
  raise(set.tra()[0], 1090);
  vi.advanceTimersByTime(1000);
  set.finalizeInsert();
  expect(show(set.traMatchCon())).toBe('S1 S2');
});

test('a stop that is no longer shown is removed from all lists, with its consignment', () => {
  const set = makeTour(['A', 'A', 'B'], new GroupageSet(rule, 'traA.checkpoint === traB.checkpoint'));
  expect(idsOf(set.traGroups()[0]!.tra())).toBe('S1 S2 S3');
  // `params` is handed to `func` as its second argument, so stops with an order state of 1090 or
  // more are to be removed.
  set.checkRemoval.tra = {
    done: { func: (stop: Transaction, state) => stop.currentStatus.orderState >= state, params: 1090 },
  };
  raise(set.tra()[1], 1090);
  // The model does this when it stores the changes.
  set.getChangedIdMap(true);
  // The recheck removes the stop only if it has no unsaved changes; otherwise it would put it back
  // into the queue.
  vi.advanceTimersByTime(1000);
  expect([idsOf(set.tra()), idsOf(set.job()), show(set.traMatchCon())]).toEqual([
    'S1 S3',
    'JS1 JS3',
    'S1 | S3',
  ]);
  expect([idsOf(set.traGroups()[0]!.tra()), show(set.traGroups()[0]!.traMatchCon())]).toEqual([
    'S1 S3',
    'S1 | S3',
  ]);
});

test.each([
  ['an invalid expression', 'item ===', 1],
  ['an expression that fails', 'item.nothing.at.all', 6],
])('%s as rule is reported, and no stops are put together', (_, text, reports) => {
  const set = new GroupageSet();
  const notifyError = vi.spyOn(set.errorHandler, 'notifyError').mockImplementation(() => {});
  // The spy has to be in place already, because the rule is compiled in this call and an invalid
  // expression is reported here.
  set.setTraMatchRule(text);
  makeTour(['A', 'A', 'A'], set);
  expect(show(set.traMatchCon())).toBe('S1 | S2 | S3');
  expect(notifyError).toHaveBeenCalledTimes(reports);
});

test('a stop of two tours is in the containers of the first after a rebuild, and of both after an update', () => {
  // This rule never matches, so each stop gets its own container.
  const set = makeSet(['T1-S1', 'T2-S1', 'T2-S2'], new GroupageSet(() => false));
  const ofTours = () => set.pro().map(({ traMatchCon }) => show(traMatchCon()));
  set.recreateTransactionMatch();
  // The rebuild assigns a stop to its first tour only, which is T1 for S1.
  expect([...ofTours()]).toEqual(['S1', 'S2']);
  set.updateTransactionMatch();
  // The update goes through the stops of each tour, finds S1 missing in T2 and appends it.
  expect([...ofTours()]).toEqual(['S1', 'S2 | S1']);
});

test('a changed stop moves to the group that it matches', () => {
  const set = makeTour(['A', 'B', 'C'], new GroupageSet(rule, 'traA.checkpoint === traB.checkpoint'));
  const groups = () => set.traGroups().map(({ tra }) => idsOf(tra()));
  const { meta } = Object.assign(set.traGroups()[0]!, { meta: 'open' });
  set.tra()[0]!.checkpoint = 'GROUPAGE_SERVICE_PICKUP';
  raise(set.tra()[0], 1000);
  vi.advanceTimersByTime(1000);
  // S1 is compared with S2, the next stop of its group, because it is the first itself. It no
  // longer matches and opens a new group at the end.
  expect([groups(), meta]).toEqual([['S2 S3', 'S1'], 'open']);
  expect(idsOf(set.traGroups()[1]!.pro())).toBe('T1');
  set.tra()[0]!.checkpoint = set.tra()[1]!.checkpoint;
  set.finalizeInsert();
  // S1 is alone in its group, so the other groups are searched. It joins S2 and S3, and its old
  // group is removed.
  expect(groups()).toEqual(['S2 S3 S1']);
  set.setTraGroupRule('');
  expect(groups()).toEqual([]);
});

test('packages are grouped by master label, and a package with the label of a group stands for the group', () => {
  const set = makeSet(['J1-U1', 'J1-U2', 'J1-U3', 'J1-U4', 'J1-U5']);
  const labels = ['20', 'A', '', '3', 'A'];
  for (const [index, unit] of set.uni().entries()) unit.target.masterRefIdLabel = labels[index]!;
  set.uni()[2]!.target.zel3RefIdLabel = 'A';
  set.finalizeInsert();
  // Numbers come first, by size. "A" and the empty label keep the order in which the packages
  // brought them in.
  expect(set.masterRefCon().map(({ refId, uni }) => `${refId}: ${idsOf(uni())}`)).toEqual([
    '3: U4',
    '20: U1',
    'A: U2 U5',
    ': U3',
  ]);
  // Kept in a variable because the removal below shifts the indexes: afterwards U5 is at index 3.
  const carrier = set.uni()[2]!;
  expect([idsOf(carrier.subUnit()), carrier.singleCustomer()]).toEqual(['U2 U5', true]);
  set.removeItem(set.uni()[1]!);
  expect(idsOf(carrier.subUnit())).toBe('U5');
  expect(idsOf(set.getMasterOfUnit(set.uni()[3]!)!.uni())).toBe('U5');
});

test('view models are notified of everything before it is added to the set', () => {
  const set = new GroupageSet(rule, 'true');
  const seen: string[] = [];
  set.beforeChangeEvent.add(({ itemType, item }) => {
    seen.push(itemType);
    // Runs inside the listener, so it sees the lists as they are at the moment of each
    // notification.
    expect([...set.tra(), ...set.traMatchCon(), ...set.traGroups()]).not.toContain(item);
  });
  makeTour(['A'], set);
  // Compared as sets, because "traMatch" is announced separately for the set, the tour and the
  // group.
  expect(new Set(seen)).toEqual(new Set(['process', 'transaction', 'job', 'traMatch', 'transactionGroup']));
});

import type { GroupageSet } from '../../model/data/groupage/groupageSet';
import type { Task } from '../../model/data/groupage/taskTypes';
import { TransactionMatch } from '../../model/data/groupage/transactionMatch';
import { gather } from '../../model/data/task/relatives';

/** An entry that the driver can work on: a task, or stops that are shown as one. */
export type Entry = Task | TransactionMatch;

type Matches = readonly TransactionMatch[];

/** The lists of stops that are shown as one: of the whole set, of each tour, and of each group. */
const places: ((set: GroupageSet) => Matches)[] = [
  (set) => set.traMatchCon.peek(),
  (set) => gather([] as TransactionMatch[], set.pro.peek(), (tour) => tour.traMatchCon.peek()),
  (set) => gather([] as TransactionMatch[], set.traGroups.peek(), (group) => group.traMatchCon.peek()),
];

/** Returns the entry of the new set that corresponds to an entry of the previous one, if there is one. */
export function findSuccessor(entry: Entry, previous: GroupageSet, set: GroupageSet): Entry | undefined {
  if (!TransactionMatch.isTransactionMatch(entry)) return set.getIdMap()[entry.getLevel()][entry.getId()];
  const place = places.find((read) => read(previous).includes(entry)) ?? places[0]!;
  const matches = new Map<string, TransactionMatch>();
  for (const match of place(set)) for (const { taskRefId } of match) matches.set(taskRefId, match);
  const stop = entry.find(({ taskRefId }) => matches.has(taskRefId));
  return stop && matches.get(stop.taskRefId);
}

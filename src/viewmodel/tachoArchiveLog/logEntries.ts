import { TachoArchiveDriverEvent } from '../../model/data/tachoArchiveDriverEvent';
import { TachoArchiveEvent } from '../../model/data/tachoArchiveEvent';
import { TachoArchiveFault } from '../../model/data/tachoArchiveFault';
import { TachoArchiveInstruction } from '../../model/data/tachoArchiveInstruction';
import { TachoArchiveOrganizerTask } from '../../model/data/tachoArchiveOrganizerTask';
import { TachoArchiveSpecialActivity } from '../../model/data/tachoArchiveSpecialActivity';
import { TachoArchiveViolation } from '../../model/data/tachoArchiveViolation';

const is =
  <T>(Kind: new () => T) =>
  (entry: unknown): entry is T =>
    entry instanceof Kind;

export const entryTests = {
  isInstruction: is(TachoArchiveInstruction),
  isViolation: is(TachoArchiveViolation),
  isOrganizerTask: is(TachoArchiveOrganizerTask),
  isSpecialActivity: is(TachoArchiveSpecialActivity),
  isEvent: is(TachoArchiveEvent),
  isFault: is(TachoArchiveFault),
  isDriverEvent: is(TachoArchiveDriverEvent),
};

/** The kinds of entries, by the names that requests for comments use. */
const kinds = {
  instruction: entryTests.isInstruction,
  violation: entryTests.isViolation,
  organizerTask: entryTests.isOrganizerTask,
  specialActivity: entryTests.isSpecialActivity,
  event: entryTests.isEvent,
  fault: entryTests.isFault,
  driverEvent: entryTests.isDriverEvent,
};

export type EntryKind = keyof typeof kinds;

export type Entry =
  | TachoArchiveInstruction
  | TachoArchiveViolation
  | TachoArchiveOrganizerTask
  | TachoArchiveSpecialActivity
  | TachoArchiveEvent
  | TachoArchiveFault
  | TachoArchiveDriverEvent;

export const kindOf = (entry: unknown): EntryKind | undefined =>
  (Object.keys(kinds) as EntryKind[]).find((kind) => kinds[kind](entry));

/** Sorts entries by time. Those without a time keep their place. */
export function sortByTime(entries: readonly Entry[], oldestFirst: boolean): Entry[] {
  const hasTime = ({ timestamp }: Entry) => timestamp.isValid();
  const sign = oldestFirst ? 1 : -1;
  const sorted = entries
    .filter(hasTime)
    .sort((a, b) => sign * (a.timestamp.valueOf() - b.timestamp.valueOf()));
  return entries.map((entry) => (hasTime(entry) ? sorted.shift()! : entry));
}

/** Returns the entries with these hashes, in the order of the hashes. Missing entries are left out. */
export const findByHash = <T extends { hash: string }>(
  entries: readonly T[],
  hashes: readonly string[],
): T[] =>
  hashes
    .map((hash) => entries.find((entry) => entry.hash === hash))
    .filter((entry): entry is T => entry !== undefined);

/*
 * Checks `findDone` with small task trees written as text. `findIn` turns parent-child pairs and
 * marks into the rows that the database would return, and the names found into a text again,
 * ordered by level.
 */
import { expect, test } from 'vitest';
import { forLevels, type TaskLevel, taskLevels } from '../data/taskLevel';
import { findDone } from './doneTasks';

const levelOf = (id: string): TaskLevel => taskLevels['TSJU'.indexOf(id[0])];

/** @param marks "J1+" is done, "U1!" has a status to be sent, "U1+!" both */
function findIn(pairs: string, marks: string): string {
  const marked = new Map(marks.split(' ').map((mark) => [mark.replace(/[+!]/g, ''), mark]));
  // The position of a name in this list is its id, in tasks and relations alike.
  const names = [...new Set([...pairs.split(/[ -]/), ...marked.keys()])];
  const related = pairs.split(' ').map((pair) => pair.split('-'));
  const found = findDone({
    tasks: forLevels((level) =>
      names
        .filter((name) => levelOf(name) === level)
        .map((name) => ({
          id: names.indexOf(name),
          task_ref_id: name,
          is_over: marked.get(name)?.includes('+') ? 1 : 0,
          is_needed: marked.get(name)?.includes('!') ? 1 : 0,
        })),
    ),
    relations: forLevels((level) =>
      related
        .filter(([parent]) => levelOf(parent) === level)
        .map(([parent, child]) => ({ parent: names.indexOf(parent), child: names.indexOf(child) })),
    ),
  });
  return taskLevels.flatMap((level) => found[level]).join(' ');
}

// The last case needs two rounds: U1 holds J2, and so S2 and S3. Only when S2 stays does it keep
// J1, which then holds S1.
test.each([
  ['done tasks are deleted with all tasks below them', 'T1-S1 S1-J1 T1-S2', 'T1+ S2+', 'T1 S2'],
  ['a task with a status to be sent stays', 'T1-S1 S1-J1 J1-U1', 'J1+! U1+', 'U1'],
  ['all tasks above a status to be sent stay', 'T1-S1 T1-S2 S1-J1 J1-U1', 'T1+ S1+ S2+ J1+ U1!', 'S2'],
  ['a done consignment with a shared package stays', 'T1-S1 S1-J1 S1-J2 J1-U1 J2-U1', 'J1+', ''],
  ['the done tour of a shared package stays', 'T1-S1 T2-S2 S1-J1 S2-J2 J1-U1 J2-U1', 'T1+ S1+ J1+', ''],
  ['a package is deleted with all its stops', 'T1-S1 T2-S2 S1-J1 S2-J2 J1-U1 J2-U1', 'T1+ S2+', 'T1 S2'],
  ['a consignment that stays keeps its other stops', 'S1-J1 S2-J1 S2-J2 S3-J2 J2-U1', 'S1+ S2+ S3+ U1!', ''],
])('%s', (_, pairs, marks, done) => {
  expect(findIn(pairs, marks)).toBe(done);
});

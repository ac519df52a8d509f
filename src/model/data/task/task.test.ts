/*
 * Checks how tasks and processings behave together: what clones share, how computed relatives
 * follow the lists, when listeners are notified, and what an outer processing takes over. The
 * tasks are built by hand with their default values, and only the lists that a test needs are
 * filled.
 */
import { computed } from 'knockout';
import { expect, test } from 'vitest';
import { Job } from './job';
import { Process } from './process';
import { Processing } from './processing';
import { Transaction } from './transaction';
import { Unit } from './unit';

test('a copy of a task has a current status of its own, and shares the target', () => {
  for (const type of [Process, Transaction, Job, Unit]) {
    const task = new type();
    task._id = 7;
    // No status was set, so this edits the empty status that the task keeps. `clone()` must copy
    // that one too.
    task.currentStatus.flagList.push('SCANNED');
    const copy = task.clone();
    copy.currentStatus.flagList.push('NEW');
    expect(copy.getId()).toBe(7);
    // Neither task was given a target. Cloning reads `target`, which makes it on the original, and
    // the copy gets the same object.
    expect(copy.target).toBe(task.target);
    expect(copy.currentStatus.task).toBe(copy);
    expect(task.currentStatus.flagList).toEqual(['SCANNED']);
    // `JSON.stringify` throws on cycles, so this also checks that the link from the status to its
    // task does not lead into one.
    expect(JSON.stringify(copy.currentStatus)).toContain('SCANNED');
  }
});

test('the relatives of a task change with its lists, and contain each task once', () => {
  const [tour, otherTour, stop, otherStop, job] = [
    new Process(),
    new Process(),
    new Transaction(),
    new Transaction(),
    new Job(),
  ];
  const jobs = tour.job;
  expect(jobs()).toHaveLength(0);
  tour.transaction.push(stop, otherStop);
  stop.job.push(job);
  otherStop.job.push(job);
  job.transaction.push(stop, otherStop);
  stop.process.push(tour);
  otherStop.process.push(tour, otherTour);
  // The consignment is reached through both stops but listed once; 0 is the default `_id`. The
  // computed was already read while empty, so this also proves that it is updated.
  expect(jobs().getIds()).toEqual([0]);
  expect([...job.pro()]).toEqual([tour, otherTour]);
  expect([...tour.pro()]).toEqual([tour]);
});

test('a stop copies a changed status, notifies its listeners, and is not marked as changed', () => {
  const [edited, held] = [new Transaction(), new Transaction()];
  const seen: unknown[] = [];
  held.changedEvent.add((stop) => seen.push([stop, stop.changed]));
  // The setter marks the stop as changed, which dispatches the first event, with `changed` true.
  held.currentStatus = held.createStatus(null, 'OLD');
  edited.currentStatus = edited.createStatus(null, 'NEW', 1090);
  expect(edited.changed).toBe(true);
  // `cloneChanges` resets the mark before it dispatches, so the second event sees `changed` false.
  held.cloneChanges(edited);
  expect(held.currentStatus).toMatchObject({ value: 'NEW', orderState: 1090 });
  expect(held.currentStatus.task).toBe(held);
  expect(seen).toEqual([
    [held, true],
    [held, false],
  ]);
});

test('a view of an empty status is updated when its members are edited', () => {
  const unit = new Unit();
  const labels: string[] = [];
  const shown = computed(() => labels.push(unit.currentStatus.value));
  // `value` is a plain member, so this edit notifies nobody. The next line reruns the computed,
  // which finds the edit because the same empty status is returned again.
  unit.currentStatus.value = 'ACP';
  unit.changed = true;
  shown.dispose();
  expect(labels).toEqual(['', 'ACP']);
});

test('an outer processing gets the tasks of the inner one, and is preliminary if that is', () => {
  const [outer, inner] = [new Processing(1), new Processing(2)];
  inner.preliminary = true;
  inner.tasks.a = { level: 'tra', refId: 'a', checkpoint: '', value: 'ACP', orderState: 0, done: null };
  outer.transferInfoFromProcessing(inner);
  // A processing that is not preliminary must not reset the flag that the previous one has set.
  outer.transferInfoFromProcessing(new Processing(3));
  expect([outer.tasks.a?.value, outer.preliminary, outer.isValid()]).toEqual(['ACP', true, true]);
  // The id stays 0, which makes both checks false although `valid` and `onlineScan` are true.
  const without = Object.assign(new Processing(), { onlineScan: true });
  expect([without.isValid(), without.isOnlineScan()]).toEqual([false, false]);
});

import { expect, test } from 'vitest';
import { Job } from './job';
import { Process } from './process';
import { Transaction } from './transaction';
import { Unit } from './unit';

test('a copy of a task has a current status of its own, and shares the target', () => {
  for (const type of [Process, Transaction, Job, Unit]) {
    const task = new type();
    task._id = 7;
    task.currentStatus.flagList.push('SCANNED');
    const copy = task.clone();
    copy.currentStatus.flagList.push('NEW');
    expect(copy.getId()).toBe(7);
    expect(copy.target).toBe(task.target);
    expect(copy.currentStatus.task).toBe(copy);
    expect(task.currentStatus.flagList).toEqual(['SCANNED']);
    expect(JSON.stringify(copy.currentStatus)).toContain('SCANNED');
  }
});

test('the relatives of a task follow its lists, each once', () => {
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
  expect(jobs().getIds()).toEqual([0]);
  expect([...job.pro()]).toEqual([tour, otherTour]);
  expect([...tour.pro()]).toEqual([tour]);
});

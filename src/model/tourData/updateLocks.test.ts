// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
import { UpdateLocks, UpdateLockType } from './updateLocks';

beforeEach(() => {
  vi.useFakeTimers();
  // Vitest runs the function that the hook returns after each test.
  return () => vi.useRealTimers();
});

test('updates wait for the locks of screens, and the last of each kind runs once when they are released', () => {
  const updateLocks = new UpdateLocks();
  const done: string[] = [];
  const update = (key: string, name: string, soft = false) =>
    updateLocks.executeWithinUpdateLock({ key, soft, func: () => done.push(name) });
  const takeDone = () => {
    // Released updates are started by `setTimeout`, so without running the timers the list would
    // miss them.
    vi.runAllTimers();
    return done.splice(0);
  };
  const hard = { type: UpdateLockType.Hard };
  const soft = { type: UpdateLockType.Soft };

  update('tour', 'at once');
  expect(takeDone()).toEqual(['at once']);

  updateLocks.lockUpdates(soft);
  updateLocks.lockUpdates(hard);
  update('tour', 'first');
  // Has the same key as the update before and replaces it, so 'first' never runs.
  update('tour', 'second');
  update('message', 'quiet', true);
  expect(takeDone()).toEqual([]);

  updateLocks.unlockUpdates(hard);
  expect(updateLocks.getActiveUpdateLock()).toBe(UpdateLockType.Soft);
  expect(takeDone()).toEqual(['quiet']);
  // Locks are compared by identity, so an equal object releases nothing and the soft lock stays.
  updateLocks.unlockUpdates({ type: UpdateLockType.Soft });
  expect(takeDone(), 'a lock of somebody else').toEqual([]);
  updateLocks.unlockUpdates();
  expect(takeDone()).toEqual(['second']);
});

// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createTestPlatform } from '../../platform/testing/plugins';
import { PlatformError } from './error';
import { Interactor } from './interactor';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

function start(simulateTouch?: () => void) {
  const { platform } = createTestPlatform({ App: { simulateTouch } });
  const interactor = new Interactor();
  interactor.initialize(platform.app);
  const target = document.body.lastElementChild!;
  const ran: string[] = [];
  for (const name of ['a', 'b'])
    interactor.interact(() => {
      ran.push(name);
      if (name === 'a') throw new PlatformError('The first fails');
    });
  return { ran, touch: () => target.dispatchEvent(new Event('touchend', { bubbles: true })) };
}

test('callbacks run once, with the touch', async () => {
  const { ran, touch } = start();
  const onPageTouch = vi.fn();
  document.addEventListener('touchend', onPageTouch);
  await vi.advanceTimersByTimeAsync(500);
  expect(ran).toEqual([]);
  touch();
  touch();
  await vi.advanceTimersByTimeAsync(5000);
  expect(ran).toEqual(['a', 'b']);
  expect(onPageTouch).not.toHaveBeenCalled();
});

test('callbacks run after a second without a touch, and at once if the touch fails', async () => {
  const silent = start();
  const failing = start(() => {
    throw new Error('not here');
  });
  await vi.advanceTimersByTimeAsync(999);
  expect([silent.ran, failing.ran]).toEqual([[], ['a', 'b']]);
  await vi.advanceTimersByTimeAsync(1);
  expect([silent.ran, failing.ran]).toEqual([
    ['a', 'b'],
    ['a', 'b'],
  ]);
});

/*
 * Plays the start of the app with fake timers and a paint that the test triggers by hand, and
 * records in `steps` what runs in which order. The tests move the clock to either side of the two
 * time limits.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { FirstPage } from './firstPage';
import { Signal } from './signal';

let steps: string[];
let paint: () => void;
const pageShown = new Signal<[viewId: string]>();

beforeEach(() => {
  steps = [];
  vi.useFakeTimers();
  vi.stubGlobal('requestAnimationFrame', (callback: () => void) => {
    paint = callback;
  });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

function start(): FirstPage {
  const firstPage = new FirstPage();
  firstPage.expect(pageShown, () => steps.push('visible'));
  firstPage.afterwards(() => steps.push('first'));
  firstPage.afterwards(() => steps.push('second'));
  return firstPage;
}

test('work waits until the first page is painted, and keeps its order', () => {
  const firstPage = start();
  vi.advanceTimersByTime(5000);
  pageShown.dispatch('view_1');
  // The listener removes itself at the first page, so this second one adds no other 'visible'.
  pageShown.dispatch('view_2');
  vi.advanceTimersByTime(500);
  expect(steps).toEqual([]);
  paint();
  expect(steps, 'the browser still has to paint').toEqual(['visible']);
  vi.runAllTimers();
  firstPage.afterwards(() => steps.push('later'));
  expect(steps).toEqual(['visible', 'first', 'second', 'later']);
});

test('work does not wait for a page that nobody looks at, nor for one that never comes', () => {
  start();
  pageShown.dispatch('view_1');
  // The wait ends after 1000 ms, and the work then gets timers of its own, which need the extra
  // millisecond.
  vi.advanceTimersByTime(1001);
  expect(steps).toEqual(['first', 'second']);
  start();
  vi.advanceTimersByTime(10_001);
  expect(steps).toEqual(['first', 'second', 'first', 'second']);
});

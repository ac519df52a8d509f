// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Container } from '../core/dependencyInjection';
import { BlockerEntry, InputBlocker } from './inputBlocker';
import { parseQuery, replaceQuery } from './locationManager';

/**
 * Must run before the next line, because the blocker appends its elements to the body when it is
 * created.
 */
const blocker = Container.get(InputBlocker);
/**
 * The order follows the fields of `InputBlocker`: the overlay is created before the click blocker.
 * The spinner is the overlay's first child.
 */
const [overlay, clickBlocker] = document.body.children as unknown as HTMLElement[];
const isShown = (element: Element) => (element as HTMLElement).style.display !== 'none';
const button = document.body.appendChild(document.createElement('button'));
const onClick = vi.fn();
button.addEventListener('click', onClick);

beforeEach(() => {
  vi.useFakeTimers();
  onClick.mockClear();
});
afterEach(() => {
  vi.useRealTimers();
});

test('input is blocked while there is an entry, and the spinner shows only if an entry wants it', () => {
  const work = new BlockerEntry();
  const quiet = new BlockerEntry(false);
  work.block();
  // A second `block` of the same entry has no effect, so the single `release` below is enough.
  work.block();
  quiet.block();
  button.click();
  expect([isShown(overlay), isShown(overlay.children[0])]).toEqual([true, true]);
  work.release();
  button.click();
  // `quiet` still blocks but wants no spinner, so only the overlay stays.
  expect([isShown(overlay), isShown(overlay.children[0])]).toEqual([true, false]);
  expect(onClick).not.toHaveBeenCalled();
  quiet.release();
  button.click();
  expect(isShown(overlay)).toBe(false);
  expect(onClick).toHaveBeenCalledTimes(1);
});

test('an entry that ends with the next input lets that input through', () => {
  // The capturing listener drops such entries before it checks for a block, so the click that ends
  // the block also reaches the button.
  new BlockerEntry(true, true).block();
  button.click();
  expect(onClick).toHaveBeenCalledTimes(1);
  expect(blocker.isInputBlocked()).toBe(false);
});

test('overlapping blocks of clicks end with the last one', () => {
  blocker.blockInput(100);
  vi.advanceTimersByTime(50);
  // Would end at 70 ms, before the first block's 100 ms, so it changes nothing. The later call at
  // 99 ms moves the end to 299 ms.
  blocker.blockInput(20);
  vi.advanceTimersByTime(49);
  expect(isShown(clickBlocker)).toBe(true);
  blocker.blockInput(200);
  vi.advanceTimersByTime(199);
  expect(isShown(clickBlocker)).toBe(true);
  vi.advanceTimersByTime(1);
  expect(isShown(clickBlocker)).toBe(false);
});

test('a click from before the end of a block is ignored even if it arrives later', () => {
  const clickFrom = (timeStamp: number) => {
    const click = new MouseEvent('click', { bubbles: true, cancelable: true });
    // `timeStamp` is read-only on events, so it is redefined. The returned count adds up over the
    // test.
    button.dispatchEvent(Object.defineProperty(click, 'timeStamp', { value: timeStamp }));
    return onClick.mock.calls.length;
  };
  // Keeps `pageShown - 100` above zero, because times of zero or less count as unknown.
  vi.advanceTimersByTime(1000);
  blocker.blockInput(300);
  const pageShown = performance.now();
  // The block ended at `pageShown + 300`, which is now 600 ms ago. That is below `LONGEST_DELAY`,
  // so clicks at +299 are still ignored and those at +301 pass.
  vi.advanceTimersByTime(900);
  expect(clickFrom(pageShown - 100)).toBe(0);
  expect(clickFrom(pageShown + 299)).toBe(0);
  expect(clickFrom(pageShown + 301)).toBe(1);
  expect(clickFrom(0), 'in a web view that does not tell the time').toBe(2);
});

test('the parameters of an address are decoded and encoded', () => {
  // The last of several equal names wins, "+" means a space, and the incomplete escape in '100%'
  // is kept as it is.
  expect(parseQuery('?a=1&a=x+y%26z=&flag&pin=100%&=')).toEqual({
    a: 'x y&z=',
    flag: '',
    pin: '100%',
    '': '',
  });
  const address = 'https://host/app/?deviceNo=1&jwk=x#page';
  // The old parameters and the fragment are dropped, and without new parameters no "?" remains.
  expect(replaceQuery(address)).toBe('https://host/app/');
  expect(replaceQuery(address, { deviceNo: '1 2', a: '&' })).toBe('https://host/app/?deviceNo=1%202&a=%26');
});

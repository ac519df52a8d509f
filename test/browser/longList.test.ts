/*
 * Compares the list that renders just a part of its entries with what a user would see in a plain
 * one. The module with the list runs in the page, and the tests hold handles to it and send
 * functions there. After each change they wait until the list has rendered, then read the numbers
 * and positions of the rows. Each test shows a list of its own.
 */
import type { JSHandle } from 'playwright-core';
import { expect, test as plainTest } from './browserTest';
import { fling } from './fling';
import type { Entry, LongList } from './longList';

/**
 * Just the types are imported here. The module itself needs a document, so the fixture below loads
 * it into the page.
 */
type Lists = typeof import('./longList');

const test = plainTest.extend('lists', ({ loadModule }) => loadModule<Lists>('test/browser/longList.ts'));

// Without this, the page would not take part in touch gestures, which the fling consists of.
test.override('contextOptions', { hasTouch: true });

/** Returns the numbers and the positions of the visible entries. */
const readVisible = (list: JSHandle<LongList>) =>
  list.evaluate(({ getVisible }) => getVisible().map(({ no, top }) => `${no} at ${Math.round(top)}`));

const waitUntilRendered = (lists: JSHandle<Lists>) =>
  lists.evaluate(({ waitUntilRendered }) => waitUntilRendered());

test('a long list scrolls as far as a plain one after a fling, without gaps and jumps', async ({
  lists,
  page,
}) => {
  const session = await page.context().newCDPSession(page);
  const distances: Record<string, number> = {};
  for (const binding of ['foreach', 'virtual-foreach']) {
    const list = await lists.evaluateHandle(
      ({ showList, makeEntries }, binding) => showList(makeEntries(1000), binding),
      binding,
    );
    await waitUntilRendered(lists);
    distances[binding] = 0;
    for (const speed of [5, 5, 5, -3, -5]) {
      // Watching starts before the fling and is awaited after it, since it has to notice the
      // moment when the finger is lifted.
      const watched = lists.evaluate(({ watchFling }, list) => watchFling(list), list);
      await fling(session, speed);
      const { positions, gaps } = await watched;
      expect(gaps).toBe(0);
      // The factor turns the order round for negative speeds: with -3, the positions 10 and 4
      // compare as -18, so 10 stays first. A jump against the direction would break the order. The
      // copy is needed because `sort` changes its array.
      expect(positions).toEqual([...positions].sort((a, b) => (a - b) * speed));
      distances[binding] += Math.abs(positions[positions.length - 1] - positions[0]);
    }
    const rows = await list.evaluate(({ getRows }) => getRows().length);
    // Covers both bindings: the plain list has all 1000 rows, so the comparison must be false,
    // while the other must stay below 60.
    expect(rows < 60).toBe(binding === 'virtual-foreach');
  }
  // The distances may differ by less than 15 percent, so 900 pixels instead of 1000 would pass and
  // 800 would not.
  expect(Math.abs(distances['virtual-foreach'] / distances.foreach - 1)).toBeLessThan(0.15);
});

test('the visible entries stay in their place while the list changes', async ({ lists }) => {
  const list = await lists.evaluateHandle(({ showList, makeEntries }) => showList(makeEntries(1000)));
  await waitUntilRendered(lists);
  await list.evaluate(({ scroller }) => scroller.scrollBy(0, 1000));
  await waitUntilRendered(lists);
  const before = await readVisible(list);
  // Makes sure that the comparisons below are about a filled screen.
  expect(before.length).toBeGreaterThan(7);
  const first = Number.parseInt(before[0], 10);

  type Change = (entries: Entry[], makeEntries: Lists['makeEntries'], first: number) => Entry[];
  // The changes are applied in this order to the same list. The second one removes the entries
  // that the first one has inserted, which are numbered from 2000, and also those above the
  // screen. The copies come last and show that the place does not depend on the identity of the
  // entries.
  const changes: Record<string, Change> = {
    'entries are inserted above': (entries, makeEntries) => [...makeEntries(40, 2000), ...entries],
    'the entries above are removed': (entries, _, first) =>
      entries.filter(({ no }) => no >= first && no < 2000),
    'the list contains the same entries': (entries) => [...entries],
    'all entries are copies': (entries) => entries.map((entry) => ({ ...entry })),
  };
  for (const [name, change] of Object.entries(changes)) {
    await lists.evaluate(
      ({ makeEntries }, { list, code, first }) => {
        // A function cannot be passed to the page, so its source is sent and turned into a
        // function again. For this reason the changes may use nothing but their parameters.
        const change = new Function(`return ${code}`)();
        list.list(change(list.list(), makeEntries, first));
      },
      { list, code: String(change), first },
    );
    await waitUntilRendered(lists);
    expect(await readVisible(list), name).toEqual(before);
  }
  // Keeps the first five entries. Since the second change, the list begins with the entry that was
  // first on the screen, so the differences are 0 to 4.
  await list.evaluate(({ list }) => list.splice(5));
  await waitUntilRendered(lists);
  expect((await readVisible(list)).map((text) => Number.parseInt(text, 10) - first)).toEqual([0, 1, 2, 3, 4]);
});

test('the list scrolls to an entry that gets the focus, even if the list is short', async ({ lists }) => {
  for (const [count, chosen] of [
    [1000, [700, 20]],
    [15, [14, 0]],
  ] as const) {
    const list = await lists.evaluateHandle(
      ({ showList, makeEntries }, count) => showList(makeEntries(count)),
      count,
    );
    await waitUntilRendered(lists);
    for (const no of chosen) {
      await list.evaluate(({ list, focus }, no) => {
        // The focus moves on after 300 milliseconds, so the list has to follow a second request
        // soon after the first.
        focus(list()[3]);
        setTimeout(() => focus(list()[no]), 300);
      }, no);
      await expect.poll(() => readVisible(list)).toContainEqual(expect.stringMatching(`^${no} at`));
      await waitUntilRendered(lists);
      const places = await readVisible(list);
      // Takes the 312 out of a text such as "700 at 312". If the entry is not visible, the result
      // is `NaN`, which fails both comparisons.
      const place = Number(places.find((text) => text.startsWith(`${no} at`))?.split(' ')[2]);
      expect(place).toBeGreaterThanOrEqual(0);
      // The area is 600 pixels high and an entry 60, so up to 540 the entry is completely visible.
      expect(place).toBeLessThanOrEqual(540);
    }
  }
});

test('a hidden list renders nothing, but is up to date as soon as its page is shown again', async ({
  lists,
}) => {
  const found = await lists.evaluate(async ({ showList, makeEntries, waitUntilRendered }) => {
    const { page, list, getRows, scroller } = showList([]);
    const numbers = () => getRows().map(({ no }) => no);
    await waitUntilRendered();
    const empty = numbers().length;
    list(makeEntries(1000));
    await waitUntilRendered();
    const start = [numbers()[0], scroller.scrollTop];
    page.style.display = 'none';
    const before = numbers().join();
    list(makeEntries(1000, 5000));
    await waitUntilRendered();
    const isSame = numbers().join() === before;
    page.style.display = 'block';
    page.dispatchEvent(new Event('pageshow'));
    // Nothing is awaited after the event, so the rows must already be up to date when its
    // listeners return.
    return { empty, start, isSame, shown: numbers()[0], isShort: numbers().length < 60 };
  });
  expect(found).toEqual({ empty: 0, start: [0, 0], isSame: true, shown: 5000, isShort: true });
});

test('a typed text stays with its entry when the list scrolls', async ({ lists, page }) => {
  const list = await lists.evaluateHandle(({ showList, makeEntries }) => showList(makeEntries(1000)));
  await waitUntilRendered(lists);
  await page.locator('li input').nth(2).click();
  await page.keyboard.type('two crates');
  // Six times 1200 pixels are 100 entries of 72 pixels, far enough for the edited row to leave the
  // rendered part.
  for (let times = 0; times < 6; times++) {
    await list.evaluate(({ scroller }) => scroller.scrollBy(0, 1200));
    await waitUntilRendered(lists);
  }
  // The text must have moved into the entry, and no rendered row may still contain it. A reused
  // row that kept its input would be counted here.
  const found = await list.evaluate(({ list, getRows }) => ({
    noted: list().filter(({ note }) => note),
    shown: getRows().filter(({ row }) => row.querySelector('input')?.value).length,
  }));
  expect(found).toEqual({ noted: [{ no: 2, note: 'two crates' }], shown: 0 });
});

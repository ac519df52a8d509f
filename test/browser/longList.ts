/**
 * Runs in the page: shows a list that scrolls below a heading. Its entries have the same height, with room between
 * them.
 */
import { observable, observableArray } from 'knockout';
import { showPage } from '../../src/core/bindings/testing/testPage';

/** The distance from one entry to the next, in pixels. */
const STEP = 72;

export interface Entry {
  no: number;
  note?: string;
}

export const makeEntries = (count: number, first = 0): Entry[] =>
  Array.from({ length: count }, (_, index) => ({ no: first + index }));

/** @param binding "foreach" or "virtual-foreach" */
export function showList(entries: Entry[], binding = 'virtual-foreach') {
  const list = observableArray(entries);
  const focus = observable<Entry>();
  const { page, find } = showPage(
    `<div class="mox-page-content" style="height: 600px; box-sizing: border-box"><h2>Stops</h2>
       <ul data-bind="${binding}: { data: list, focus: focus }">
         <li style="height: 60px; margin-bottom: 12px"><b data-bind="text: no"></b>
           <span data-bind="text: $index"></span><input data-bind="value: $data.note"></li>
       </ul></div>`,
    { list, focus },
  );
  const scroller = find('.mox-page-content');
  const getRows = () =>
    Array.from(page.querySelectorAll('li'), (row) => ({
      row,
      no: Number(row.querySelector('b')?.textContent),
      top: row.getBoundingClientRect().top - scroller.getBoundingClientRect().top,
    }));
  const getVisible = () => getRows().filter(({ top }) => top > -60 && top < 600);

  /** Returns how far the list was scrolled, in pixels, as if all of its entries were rendered. */
  const getPosition = () => {
    const [{ no, top }] = getVisible();
    return no * STEP - top;
  };

  return { page, list, focus, scroller, getRows, getVisible, getPosition };
}

export type LongList = ReturnType<typeof showList>;

/** Resolves in the next frame, with its time. */
export const nextFrame = (): Promise<number> => new Promise((resolve) => requestAnimationFrame(resolve));

/** Waits until a list has rendered all its changes. */
export async function waitUntilRendered(): Promise<void> {
  for (let frame = 0; frame < 15; frame++) await nextFrame();
}

/**
 * Checks each frame until the finger was lifted and the list has not moved for half a second. Returns the positions of
 * the list, and the number of frames with a gap.
 */
export async function watchFling({ scroller, getVisible, getPosition }: LongList) {
  const positions = [getPosition()];
  let gaps = 0;
  let isFree = false;
  const letGo = () => {
    isFree = true;
  };
  scroller.addEventListener('touchend', letGo, { once: true });
  for (let resting = 0; resting < 30; ) {
    await nextFrame();
    const visible = getVisible();
    // The heading is above the first entry, so there is no gap.
    if ((visible[0].no && visible[0].top > 12) || visible[visible.length - 1].top < 600 - STEP) gaps++;
    const position = getPosition();
    const isResting = position === positions[positions.length - 1];
    resting = isFree && isResting && positions.length > 1 ? resting + 1 : 0;
    if (!isResting) positions.push(position);
  }
  return { positions, gaps };
}

/** Runs in the page: how long a long list keeps the driver waiting. */
import { type LongList, makeEntries, nextFrame, showList } from '../browser/longList';

/** Gives the list with the milliseconds until it is painted. */
export async function paintList(count: number): Promise<{ list: LongList; painted: number }> {
  const entries = makeEntries(count);
  await nextFrame();
  const start = performance.now();
  const list = showList(entries);
  await nextFrame();
  // The next task runs when this frame is painted.
  await new Promise((resolve) => {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = resolve;
    port2.postMessage(undefined);
  });
  return { list, painted: performance.now() - start };
}

/** Gives the longest time between two frames, in milliseconds. */
export async function findLongestFrame(duration: number): Promise<number> {
  const start = await nextFrame();
  let longest = 0;
  for (let last = start; last - start < duration; ) {
    const now = await nextFrame();
    longest = Math.max(longest, now - last);
    last = now;
  }
  return longest;
}

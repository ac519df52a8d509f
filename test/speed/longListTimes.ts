/** Runs in the page: measures how long the driver waits for a long list. */
import { type LongList, makeEntries, nextFrame, showList } from '../browser/longList';

/** Shows a list. Returns it with the milliseconds until it was painted. */
export async function paintList(count: number): Promise<{ list: LongList; painted: number }> {
  const entries = makeEntries(count);
  await nextFrame();
  const start = performance.now();
  const list = showList(entries);
  await nextFrame();
  // The next task runs after this frame was painted.
  await new Promise((resolve) => {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = resolve;
    port2.postMessage(undefined);
  });
  return { list, painted: performance.now() - start };
}

/** Returns the longest time between two frames, in milliseconds. */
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

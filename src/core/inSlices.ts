/** In milliseconds: a page that is busy for longer answers taps late, also on a slow processor. */
const LONGEST_SLICE = 8;

/** Lets the page do what waits. Timers would do, but those of a page that nobody sees wait for a second each. */
const pause = (): Promise<void> =>
  new Promise((resolve) => {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => {
      // An open one would keep Node running.
      port1.close();
      resolve();
    };
    port2.postMessage(undefined);
  });

/**
 * Runs long work to its end, and lets the page go on every few milliseconds.
 *
 * @param steps give true where the next step is a long one: it begins after a pause
 */
export async function runInSlices(steps: Iterator<boolean>): Promise<void> {
  let start = performance.now();
  for (let step = steps.next(); !step.done; step = steps.next()) {
    if (!step.value && performance.now() - start < LONGEST_SLICE) continue;
    await pause();
    start = performance.now();
  }
}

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

/** Long work that can pause between its steps. It gives true where the next one is long, and had better begin after a pause. */
type Steps = Iterator<boolean>;

/** Lets the page go on every few milliseconds. */
export async function runInSlices(steps: Steps): Promise<void> {
  let start = performance.now();
  for (let step = steps.next(); !step.done; step = steps.next()) {
    if (!step.value && performance.now() - start < LONGEST_SLICE) continue;
    await pause();
    start = performance.now();
  }
}

export function runAtOnce(steps: Steps): void {
  while (!steps.next().done);
}

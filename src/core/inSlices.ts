/** Milliseconds of work without a pause. After longer work, taps would be answered late on a slow processor. */
const LONGEST_SLICE = 8;

/** Lets the page handle waiting events. Uses no timer, because the timers of a hidden page wait for a second each. */
const pause = (): Promise<void> =>
  new Promise((resolve) => {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => {
      // An open port would keep Node running.
      port1.close();
      resolve();
    };
    port2.postMessage(undefined);
  });

/** Long work that can pause between its steps. Yields true if the next step is long, and should begin after a pause. */
type Steps = Iterator<boolean>;

/** Does the work with a pause every few milliseconds, in which the page can handle events. */
export async function runInSlices(steps: Steps): Promise<void> {
  let start = performance.now();
  for (let step = steps.next(); !step.done; step = steps.next()) {
    if (!step.value && performance.now() - start < LONGEST_SLICE) continue;
    await pause();
    start = performance.now();
  }
}

export function runWithoutPauses(steps: Steps): void {
  while (!steps.next().done);
}

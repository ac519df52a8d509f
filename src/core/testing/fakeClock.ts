/** For tests in which the clock stands still until they set it forward, while requests and the database are real. */
import { vi } from 'vitest';

/** Requests and the database take no time of the day. */
export const settle = () => new Promise((resolve) => setImmediate(resolve));

/** Some work also waits for the clock. */
export async function finish<T>(work: Promise<T>): Promise<T> {
  let isOver = false;
  const end = () => {
    isOver = true;
  };
  work.then(end, end);
  while (!isOver) {
    await settle();
    vi.advanceTimersByTime(1);
  }
  return work;
}

/** Helpers for tests that set the clock themselves, while requests and the database are real. */
import { vi } from 'vitest';

/** Lets requests and the database continue while the clock stands still. */
export const settle = () => new Promise((resolve) => setImmediate(resolve));

/** Waits for work that needs the clock. Sets the clock forward in small steps until the work has ended. */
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

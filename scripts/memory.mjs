import { totalmem } from 'node:os';

/** What all programs together may take, in gigabytes. A container may have less than its machine. */
export const getMemory = () =>
  Math.min(totalmem(), process.constrainedMemory() || Number.POSITIVE_INFINITY) / 2 ** 30;

/**
 * Programs that find no memory end without a reason.
 * @param {string} work
 * @param {number} needed gigabytes, with some for the system
 */
export function warnOfLittleMemory(work, needed) {
  const memory = getMemory();
  if (memory < needed)
    console.warn(`${work} may fail: it needs ${needed} GB of memory, and there are ${memory.toFixed(1)}.`);
}

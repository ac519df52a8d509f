import { totalmem } from 'node:os';

/** Returns the memory for all programs in gigabytes. A container can have less than its machine. */
export const getMemory = () =>
  Math.min(totalmem(), process.constrainedMemory() || Number.POSITIVE_INFINITY) / 2 ** 30;

/**
 * Warns if there is too little memory, because programs then end without an error message.
 * @param {string} work
 * @param {number} needed gigabytes, including some for the system
 */
export function warnOfLittleMemory(work, needed) {
  const memory = getMemory();
  if (memory < needed)
    console.warn(`${work} may fail: it needs ${needed} GB of memory, and there are ${memory.toFixed(1)}.`);
}

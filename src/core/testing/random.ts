/**
 * Returns a function that returns random numbers from 0 to below 1. They are the same for the same seed, and quite
 * different for the next seed.
 */
export function createRandom(seed: number): () => number {
  let state = seed + 1;
  return () => {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
}

/**
 * Returns the seeds of random days. `SEEDS="1000 500" npx vitest run …` plays 500 other days, beginning with seed 1000.
 */
export function listSeeds(count: number): number[] {
  const [first, length] = process.env.SEEDS?.split(' ').map(Number) ?? [0, count];
  return Array.from({ length: length! }, (_, index) => first! + index);
}

/** A row of numbers from 0 to below 1 that is the same for the same seed. Those of neighbouring seeds are not alike. */
export function createRandom(seed: number): () => number {
  let state = seed + 1;
  return () => {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
}

/** Of random days. `SEEDS="1000 500" npx vitest run …` plays 500 other ones. */
export function listSeeds(count: number): number[] {
  const [first, length] = process.env.SEEDS?.split(' ').map(Number) ?? [0, count];
  return Array.from({ length: length! }, (_, index) => first! + index);
}

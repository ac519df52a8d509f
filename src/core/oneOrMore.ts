/**
 * Reads one value or a list as a list, undefined as empty.
 */
export type OneOrMore<T> = T | readonly T[];

export const listOf = <T>(values: OneOrMore<T> = []): readonly T[] =>
  Array.isArray(values) ? values : [values as T];

import type { StoredRequest } from './wsqTask';

/** How many elements a merged request may have. */
export const MAX_ELEMENTS = 500;

/** Returns one request with the elements of both, or undefined if these are too many. */
export function mergeRequests(
  first: StoredRequest,
  next: StoredRequest,
  ...lists: string[]
): StoredRequest | undefined {
  const merged: Record<string, unknown[]> = {};
  for (const name of lists) merged[name] = [...(first.Reqdata[name] ?? []), ...(next.Reqdata[name] ?? [])];
  const count = Object.values(merged).reduce((sum, { length }) => sum + length, 0);
  return count > MAX_ELEMENTS ? undefined : { Reqdata: merged };
}

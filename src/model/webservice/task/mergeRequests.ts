import type { StoredRequest } from './wsqTask';

/** Of one request. */
export const MOST_ELEMENTS = 500;

/** One request with what the lists of both hold, or nothing when that is too much for one. */
export function mergeRequests(
  first: StoredRequest,
  next: StoredRequest,
  ...lists: string[]
): StoredRequest | undefined {
  const merged: Record<string, unknown[]> = {};
  for (const name of lists) merged[name] = [...(first.Reqdata[name] ?? []), ...(next.Reqdata[name] ?? [])];
  const count = Object.values(merged).reduce((sum, { length }) => sum + length, 0);
  return count > MOST_ELEMENTS ? undefined : { Reqdata: merged };
}

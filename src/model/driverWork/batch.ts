import type { UnsentProcessing } from '../repository/unsentProcessings';

/** The limits for one request. A single processing that is larger is sent in a request of its own. */
const MAX_ITEMS = 500;
const MAX_CHARACTERS = 2 ** 20;

export const countStatuses = ({ status }: UnsentProcessing): number =>
  status.reduce((count, set) => count + set.getItemCount(), 0);

const countItems = (processing: UnsentProcessing) =>
  countStatuses(processing) + processing.tasks.getItemCount();

const keyOf = ({ processingProcess }: UnsentProcessing) => JSON.stringify(processingProcess ?? null);

/**
 * Returns the first processings that can be sent together: they have the same options, and are within the limits.
 *
 * @param getLength returns how many characters a processing takes in the queue
 */
export function takeBatch(
  processings: readonly UnsentProcessing[],
  getLength: (processing: UnsentProcessing) => number,
): UnsentProcessing[] {
  const [first, ...others] = processings;
  if (!first) return [];
  const batch = [first];
  let items = countItems(first);
  let length = others.length > 0 ? getLength(first) : 0;
  for (const next of others) {
    items += countItems(next);
    if (keyOf(next) !== keyOf(first) || items > MAX_ITEMS) break;
    length += getLength(next);
    if (length > MAX_CHARACTERS) break;
    batch.push(next);
  }
  return batch;
}

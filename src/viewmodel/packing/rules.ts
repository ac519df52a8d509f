/** Rules for the counts of a row. A count without a number is NaN, so every comparison with it is false. */

export type JoinOperation = 'add' | 'substract' | 'skip';

export function joinCounts(own: number, other: number, operation: string): number | undefined {
  if (operation === 'add') return own + other;
  if (operation === 'substract') return own - other;
  return operation === 'skip' ? own : undefined;
}

/** The settings for the comparison of counts. */
export interface Comparison {
  /** Whether goods are loaded at the checkpoint. */
  isLoading: boolean;
  /** Whether accepted load carriers are counted, not delivered ones. */
  isAccepted: boolean;
  /**
   * The count with which the accepted load carriers are compared: "accepted" means the planned count, "return" the
   * returned count.
   */
  values?: string;
  isConverse?: boolean;
}

export interface Counts {
  /** The planned count. */
  target: number;
  deliver: number;
  return: number;
}

/** Whether fewer load carriers came back than were given, or at a loading checkpoint the other way round. */
export function showsDifference(
  { isLoading, isAccepted, values, isConverse }: Comparison,
  { target, deliver, return: returned }: Counts,
): boolean {
  const [planned, given, taken] = [target || 0, deliver || 0, returned || 0];
  if (isLoading) return isConverse ? given > taken : given < taken;
  if (!isAccepted) return given > taken;
  if (values === 'accepted') return planned > given;
  return values === 'return' && (Number.isNaN(deliver) ? planned : deliver) > taken;
}

/**
 * Whether a saved packing shows a difference. `showsDifference` cannot compare its planned count: it only reads this
 * count if the delivered count is empty, and a saved count is never empty.
 */
export function savedShowsDifference(comparison: Comparison, counts: Counts): boolean {
  const { isLoading, isAccepted, values, isConverse } = comparison;
  const isGiven = isLoading && isConverse && counts.deliver > counts.return;
  if (isLoading) return isGiven || counts.deliver < counts.return;
  return isAccepted && values === 'return'
    ? counts.target > counts.return
    : showsDifference(comparison, counts);
}

/**
 * Whether the driver has given reasons for exactly as many load carriers as are missing. `sum` is the number with a
 * reason.
 */
export function coversGap({ isLoading, isAccepted, values }: Comparison, counts: Counts, sum: number) {
  const isPlanned = !isLoading && isAccepted && values === 'accepted';
  const gap = isPlanned ? counts.target - counts.deliver : counts.deliver - counts.return;
  return sum === Math.abs(gap);
}

/** Whether no load carriers are missing. */
export function hasNoGap({ isLoading, isAccepted, values }: Comparison, counts: Counts): boolean {
  if (!isLoading) return counts.return >= counts.deliver;
  if (isAccepted && values === 'accepted') return counts.target >= counts.deliver;
  return (!isAccepted || values === 'return') && counts.deliver >= counts.return;
}

/**
 * The values that determine whether a row is saved. Usually, a row is not saved if its counts are 0. An emptied count
 * is not 0, so such a row is saved. The typed text "0" in a planned row is not 0 either.
 */
export interface SavedRow {
  isMandatory: boolean;
  isLoading: boolean;
  planned: { deliver: unknown; return: unknown };
  current: { deliver: unknown; return: unknown };
}

export function isSaved(
  { isMandatory, isLoading, planned, current }: SavedRow,
  settings: { firstColumnEdit?: boolean; useConversePackingData?: boolean },
): boolean {
  if (!isMandatory) {
    const isZero = (count: unknown) => Number.parseInt(String(count), 10) === 0;
    return !(isZero(current.deliver) && isZero(current.return));
  }
  if (!isLoading) return !!settings.firstColumnEdit || planned.deliver !== 0 || current.return !== 0;
  const counts = [planned.return, current.deliver, current.return];
  return !!settings.useConversePackingData || counts.some((count) => count !== 0);
}

export type Direction = 'up' | 'down' | 'left' | 'right';

export type Box = Pick<DOMRect, 'left' | 'top' | 'right' | 'bottom'>;

// Whether two boxes are in the same row. If they only touch, like the rows of a list, they are in different rows.
const sharesRow = (a: Box, b: Box): boolean => a.top < b.bottom && b.top < a.bottom;
const sharesColumn = (a: Box, b: Box): boolean => a.left < b.right && b.left < a.right;

/** Returns the distance between the centres. It is positive if `to` is ahead. */
function getDistance(direction: Direction, from: Box, to: Box): number {
  const down = (to.top + to.bottom - from.top - from.bottom) / 2;
  const right = (to.left + to.right - from.left - from.right) / 2;
  return { up: -down, down, left: -right, right }[direction];
}

/** Returns the candidate that comes before all others. If several are equal, the first one. */
function findFirst<T>(candidates: readonly T[], isBefore: (a: T, b: T) => boolean): T | undefined {
  return candidates.length === 0
    ? undefined
    : candidates.reduce((first, candidate) => (isBefore(candidate, first) ? candidate : first));
}

/**
 * Whether the cursor moves to the box in its own column or row (`inLine`). It moves to the first box of another row
 * (`inRow`) instead if that row is nearer.
 */
function prefersInLine(inLine: Candidate, inRow: Candidate | undefined): boolean {
  if (!inRow) return true;
  return (
    (inLine.distance <= inRow.distance && !inRow.isInLine) ||
    (inLine.distance >= inRow.distance && sharesRow(inRow.box, inLine.box))
  );
}

interface Candidate {
  index: number;
  box: Box;
  distance: number;
  isInLine: boolean;
}

/**
 * Finds the next box for a cursor: the nearest one ahead, or else the one at the other end of the row, column or page.
 * Returns its index, or -1 if there is none.
 */
export function findNextCursorItem(direction: Direction, from: Box, boxes: readonly Box[]): number {
  const isVertical = direction === 'up' || direction === 'down';
  const isInLine = isVertical ? sharesColumn : sharesRow;
  const candidates = boxes.map(
    (box, index): Candidate => ({
      index,
      box,
      distance: getDistance(direction, from, box),
      isInLine: isInLine(from, box),
    }),
  );
  const inLine = candidates.filter((candidate) => candidate.isInLine);
  const otherRows = isVertical ? candidates.filter(({ box }) => !sharesRow(from, box)) : [];
  const isAhead = ({ distance }: Candidate): boolean => distance > 0;

  const isNearer = (a: Candidate, b: Candidate): boolean => a.distance < b.distance;
  const isEarlierRow = ({ box: a }: Candidate, { box: b }: Candidate): boolean => {
    if (sharesRow(a, b)) return a.left < b.left;
    return direction === 'up' ? a.bottom > b.bottom : a.top < b.top;
  };

  const ahead = findFirst(inLine.filter(isAhead), isNearer);
  const nextRow = findFirst(otherRows.filter(isAhead), isEarlierRow);
  if (ahead && prefersInLine(ahead, nextRow)) return ahead.index;
  if (nextRow) return nextRow.index;

  const farthestBehind = findFirst(inLine, isNearer);
  const farthestRow = findFirst(otherRows, isEarlierRow);
  if (farthestBehind && farthestBehind.distance !== 0 && prefersInLine(farthestBehind, farthestRow))
    return farthestBehind.index;
  return farthestRow?.index ?? -1;
}

export type Side = 'top' | 'bottom' | 'left' | 'right';

export interface ElementDistance {
  distance: number;
  side: Side;
  inside: boolean;
}

/** Returns how far `value` is outside of the range: negative before it, 0 within it, positive after it. */
const outside = (value: number, from: number, to: number): number =>
  value < from ? value - from : Math.max(value - to, 0);

/**
 * Returns the distance from a point of the page to the nearest side of an element. If `sides` are given, the other
 * sides are ignored.
 */
export function calcElementDistance(
  element: Element,
  { x, y }: { x: number; y: number },
  sides: readonly Side[] = [],
): ElementDistance {
  const box = element.getBoundingClientRect();
  const left = box.left + window.pageXOffset;
  const top = box.top + window.pageYOffset;
  const right = left + box.width;
  const bottom = top + box.height;
  const dx = outside(x, left, right);
  const dy = outside(y, top, bottom);

  const distances: [Side, number][] = [
    ['top', Math.hypot(dx, y - top)],
    ['bottom', Math.hypot(dx, y - bottom)],
    ['left', Math.hypot(x - left, dy)],
    ['right', Math.hypot(x - right, dy)],
  ];
  const [side, distance] = distances
    .filter(([side]) => sides.length === 0 || sides.includes(side))
    .reduce((nearest, next) => (next[1] < nearest[1] ? next : nearest));
  return { distance, side, inside: left <= x && x < right && top <= y && y < bottom };
}

export interface Point {
  x: number;
  y: number;
}

/** Returns the area for an element's content, inside border and padding, in coordinates of the window. */
export function getContentBox(element: Element): {
  left: number;
  top: number;
  width: number;
  height: number;
} {
  const { left, top } = element.getBoundingClientRect();
  const style = getComputedStyle(element);
  const [paddingLeft, paddingTop, paddingRight, paddingBottom] = [
    style.paddingLeft,
    style.paddingTop,
    style.paddingRight,
    style.paddingBottom,
  ].map(Number.parseFloat);
  return {
    left: left + element.clientLeft + paddingLeft,
    top: top + element.clientTop + paddingTop,
    width: element.clientWidth - paddingLeft - paddingRight,
    height: element.clientHeight - paddingTop - paddingBottom,
  };
}

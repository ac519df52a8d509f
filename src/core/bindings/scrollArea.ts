/** The upper and the lower edge of something on the screen, such as an entry of a list. */
export interface Span {
  top: number;
  bottom: number;
}

const getPageScroller = (): Element => document.scrollingElement ?? document.documentElement;

export function getScrollableParent(element: Element): Element {
  const { position } = getComputedStyle(element);
  if (position === 'fixed') return getPageScroller();
  for (let parent: Element | null = element; parent; parent = parent.parentElement) {
    // The browser applies the overflow of these two elements to the whole page.
    if (parent === document.body || parent === document.documentElement) break;
    const style = getComputedStyle(parent);
    if (position === 'absolute' && parent !== element && style.position === 'static') continue;
    if (/auto|scroll|hidden/.test(`${style.overflow} ${style.overflowY}`)) return parent;
  }
  return getPageScroller();
}

/** Returns the edges of the area in which the element shows its content, inside border, scroll bar and padding. */
export function getClientInnerRect(element: Element): Span {
  // The rectangle of the page is as high as its whole content, so the height of the window is used instead.
  if (element === getPageScroller()) return { top: 0, bottom: window.innerHeight };
  const { paddingTop, paddingBottom } = getComputedStyle(element);
  const top = element.getBoundingClientRect().top + element.clientTop;
  return {
    top: top + Number.parseFloat(paddingTop),
    bottom: top + element.clientHeight - Number.parseFloat(paddingBottom),
  };
}

/** Returns the target of an element's scroll events. For the page itself, that is the document. */
export const getScrollTarget = (element: Element): EventTarget =>
  element === getPageScroller() ? document : element;

/** The part of the screen, from its upper to its lower edge, in which a list scrolls. */
export interface Span {
  top: number;
  bottom: number;
}

const getPageScroller = (): Element => document.scrollingElement ?? document.documentElement;

export function getScrollableParent(element: Element): Element {
  const { position } = getComputedStyle(element);
  if (position === 'fixed') return getPageScroller();
  for (let parent: Element | null = element; parent; parent = parent.parentElement) {
    // What these two have, the browser gives to the page.
    if (parent === document.body || parent === document.documentElement) break;
    const style = getComputedStyle(parent);
    if (position === 'absolute' && parent !== element && style.position === 'static') continue;
    if (/auto|scroll|hidden/.test(`${style.overflow} ${style.overflowY}`)) return parent;
  }
  return getPageScroller();
}

/** Where the element shows its content: within border, scroll bar and padding. */
export function getClientInnerRect(element: Element): Span {
  // The rectangle of the whole page is as long as all that it holds.
  if (element === getPageScroller()) return { top: 0, bottom: window.innerHeight };
  const { paddingTop, paddingBottom } = getComputedStyle(element);
  const top = element.getBoundingClientRect().top + element.clientTop;
  return {
    top: top + Number.parseFloat(paddingTop),
    bottom: top + element.clientHeight - Number.parseFloat(paddingBottom),
  };
}

/** Scroll events of the page itself reach only the document. */
export const getScrollTarget = (element: Element): EventTarget =>
  element === getPageScroller() ? document : element;

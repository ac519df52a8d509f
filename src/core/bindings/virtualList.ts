import { type BindingContext, tasks } from 'knockout';
import { ItemContext } from './itemContext';
import { getClientInnerRect, getScrollableParent, getScrollTarget, type Span } from './scrollArea';

/** Milliseconds between the checks whether a hidden list is shown. */
const HIDDEN_LIST_INTERVAL = 1000;
/** Milliseconds until the list scrolls to another entry. */
const FOCUS_DELAY = 750;
/** How far entries are rendered above and below the visible ones, in heights of the viewport. */
const MARGIN = 2;

const heightOf = ({ top, bottom }: Span): number => bottom - top;
const overlap = (one: Span, other: Span): boolean => one.top < other.bottom && one.bottom > other.top;

/** The entries that must be rendered, by their indexes. Further entries are rendered around them. */
interface Anchor {
  first: number;
  last: number;
  /** If the anchor is a single entry: the side of it on which other entries have to fill the viewport. */
  fill?: 'above' | 'below';
  /** Returns how far the list has to scroll, so that an entry keeps its place or comes into view. */
  getShift?: () => number;
}

/** Shows a long list, but keeps only those entries in the document that are near the visible ones. */
export class VirtualList {
  readonly scrollElement: HTMLElement;
  private items: ItemContext[] = [];
  private renderFirst = -1;
  private renderLast = -1;
  private newData?: readonly unknown[];
  private focus?: unknown;
  private scheduled = false;
  private destroyed = false;
  private invisibleInterval?: ReturnType<typeof setInterval>;
  private focusTimeout?: ReturnType<typeof setTimeout>;

  /** @param template contains the nodes of one entry */
  constructor(
    private readonly element: Element,
    private readonly bindingContext: BindingContext,
    private readonly template: Node,
  ) {
    this.scrollElement = getScrollableParent(element) as HTMLElement;
  }

  init(list: readonly unknown[], focus?: unknown): void {
    // The list itself keeps the visible entries in their place. If the browser did so too, fast scrolling would run
    // backwards.
    this.scrollElement.style.setProperty('overflow-anchor', 'none');
    getScrollTarget(this.scrollElement).addEventListener('scroll', this.requestUpdate);
    this.newData = list;
    this.focus = focus;
    this.update();
  }

  setData(list: readonly unknown[]): void {
    this.newData = list;
    this.requestUpdate();
  }

  setFocus(entry: unknown): void {
    clearTimeout(this.focusTimeout);
    this.focus = undefined;
    if (entry === undefined || entry === null) return;
    this.focusTimeout = setTimeout(() => {
      this.focus = entry;
      this.requestUpdate();
    }, FOCUS_DELAY);
  }

  destroy(): void {
    this.destroyed = true;
    getScrollTarget(this.scrollElement).removeEventListener('scroll', this.requestUpdate);
    clearInterval(this.invisibleInterval);
    clearTimeout(this.focusTimeout);
  }

  readonly requestUpdate = (): void => {
    if (this.scheduled || this.destroyed) return;
    this.scheduled = true;
    requestAnimationFrame(() => {
      this.scheduled = false;
      this.update();
    });
  };

  /**
   * Renders the entries that are needed now. Repeated in the next frame until nothing changes, because the height of an
   * entry is unknown before it is rendered.
   */
  update(): void {
    if (this.destroyed || this.waitsUntilDisplayed()) return;
    tasks.runEarly();
    const viewport = getClientInnerRect(this.scrollElement);
    if (heightOf(viewport) <= 0) viewport.bottom = viewport.top + window.innerHeight;

    const rendered = this.items.slice(this.renderFirst, this.renderLast + 1).filter(({ dom }) => dom);
    for (const item of rendered) item.domMeasure();
    const visible = rendered.filter((item) => item.height && overlap(item, viewport));

    const { newData } = this;
    const oldItems = this.items;
    if (newData) {
      this.newData = undefined;
      this.items = this.reuseItems(newData);
    }
    const anchor =
      (newData ? this.keepVisible(oldItems, visible, viewport) : this.findFocus(visible, viewport)) ??
      this.keepPlace(visible, viewport);
    const [first, last] = this.findWindow(anchor, rendered, heightOf(viewport));
    const isChanged = !!newData || first !== this.renderFirst || last !== this.renderLast;
    if (isChanged) {
      this.renderFirst = first;
      this.renderLast = last;
      this.render(rendered, visible);
      tasks.runEarly();
    }
    const shift = anchor.getShift?.();
    if (shift) this.scrollElement.scrollTop += shift;
    if (isChanged || shift) this.requestUpdate();
  }

  private waitsUntilDisplayed(): boolean {
    // Entries that are not displayed have no height, so the list would render more and more of them.
    const isWaiting = this.renderFirst >= 0 && !this.element.getClientRects().length;
    if (isWaiting) this.invisibleInterval ??= setInterval(this.requestUpdate, HIDDEN_LIST_INTERVAL);
    else {
      clearInterval(this.invisibleInterval);
      this.invisibleInterval = undefined;
    }
    return isWaiting;
  }

  /** Returns the entries of a new list. Those that were in the former list keep their nodes and heights. */
  private reuseItems(list: readonly unknown[]): ItemContext[] {
    const known = new Map(this.items.map((item) => [item.data, item]));
    return list.map((data) => {
      const item = known.get(data);
      known.delete(data);
      return item ?? new ItemContext(data);
    });
  }

  /**
   * Called after a change of the list. Keeps the first visible entry that is still in the list in its place. If there
   * is none, the entry that now has the index of the first visible one is shown there.
   */
  private keepVisible(
    oldItems: readonly ItemContext[],
    visible: readonly ItemContext[],
    viewport: Span,
  ): Anchor | undefined {
    if (!visible.length || !this.items.length) return undefined;
    const candidates = new Set(visible);
    const kept = this.items.findIndex((item) => candidates.has(item));
    const index = kept < 0 ? oldItems.indexOf(visible[0]) : kept;
    if (index >= this.items.length) return this.bringIntoView(this.items.length - 1, 'above', viewport);
    const { top } = kept < 0 ? visible[0] : this.items[kept];
    return { first: index, last: index, fill: 'below', getShift: () => this.measure(index).top - top };
  }

  private findFocus(visible: readonly ItemContext[], viewport: Span): Anchor | undefined {
    if (this.focus === undefined || !overlap(this.element.getBoundingClientRect(), viewport))
      return undefined;
    const index = this.items.findIndex(({ data }) => data === this.focus);
    if (index < 0) return undefined;
    this.focus = undefined;
    if (visible.includes(this.items[index])) return undefined;
    const isBelow = visible.length && index > this.items.indexOf(visible[0]);
    return this.bringIntoView(index, isBelow ? 'above' : 'below', viewport);
  }

  private bringIntoView(index: number, fill: 'above' | 'below', viewport: Span): Anchor {
    const edge = fill === 'above' ? 'bottom' : 'top';
    return { first: index, last: index, fill, getShift: () => this.measure(index)[edge] - viewport[edge] };
  }

  private keepPlace(visible: readonly ItemContext[], viewport: Span): Anchor {
    if (visible.length) {
      const [item] = visible;
      const { top } = item;
      const first = this.items.indexOf(item);
      const getShift = () => this.measure(first).top - top;
      return { first, last: first + visible.length - 1, getShift };
    }
    const { bottom } = this.element.getBoundingClientRect();
    // If the list is not above the viewport, it is rendered from its first entry. The pixel is a tolerance for an empty
    // list that is exactly at the upper edge of the viewport.
    if (bottom > viewport.top - 1) return { first: 0, last: 0, fill: 'below' };
    const last = this.items.length - 1;
    const getShift = () => this.element.getBoundingClientRect().bottom - bottom;
    return { first: last, last, fill: 'above', getShift };
  }

  private measure(index: number): ItemContext {
    this.items[index].domMeasure();
    return this.items[index];
  }

  private findWindow(
    { first, last, fill }: Anchor,
    rendered: readonly ItemContext[],
    viewportHeight: number,
  ): [first: number, last: number] {
    if (!this.items.length) return [-1, -1];
    const heights = rendered.map(({ height }) => height as number).filter(Boolean);
    const average = heights.length
      ? heights.reduce((sum, height) => sum + height, 0) / heights.length
      : viewportHeight;
    const go = (start: number, step: 1 | -1, isFilled: boolean): number => {
      let index = start;
      let missing = MARGIN * viewportHeight;
      if (isFilled) missing += viewportHeight - (this.items[start].height ?? average);
      while (missing > 0 && this.items[index + step]) {
        index += step;
        missing -= this.items[index].height ?? average;
      }
      return index;
    };
    return [go(first, -1, fill === 'above'), go(last, 1, fill === 'below')];
  }

  private render(rendered: readonly ItemContext[], visible: readonly ItemContext[]): void {
    const shown = this.items.slice(this.renderFirst, this.renderLast + 1);
    const needed = new Set(shown);
    const spares: ItemContext[] = [];
    const unused = document.createDocumentFragment();
    for (const item of rendered) {
      if (needed.has(item)) continue;
      const { nodes } = item;
      // Removing the focus writes the typed text to this entry, before another one gets its nodes.
      const active = document.activeElement as HTMLElement | null;
      if (nodes.some((node) => node.contains(active))) active?.blur();
      if (visible.includes(item)) item.domRemove();
      else {
        // Takes the nodes out of the list, because they would push the other entries out of their places.
        unused.append(...nodes);
        spares.push(item);
      }
    }
    let next: Node | null = null;
    for (let index = this.renderLast; index >= 0 && index >= this.renderFirst; index--) {
      const item = this.items[index];
      const spare = item.dom ? undefined : spares.shift();
      item.domAdd(this.element, this.bindingContext, this.template, index, next, spare);
      next = item.dom?.first ?? next;
    }
    for (const spare of spares) spare.domRemove();
  }
}

import {
  applyBindings,
  type BindingContext,
  type Observable,
  observable,
  removeNode,
  virtualElements,
} from 'knockout';
import type { Span } from './scrollArea';

interface RenderedItem {
  first: Node;
  last: Node;
  index: Observable<number>;
  data: Observable<unknown>;
}

/** An entry of a virtual list, rendered or not. */
export class ItemContext implements Span {
  /** Missing while the entry is not rendered. */
  dom?: RenderedItem;
  /** The edges of the entry at the last measurement. */
  top = 0;
  bottom = 0;
  /** Undefined until the entry has been measured. */
  height?: number;

  constructor(readonly data: unknown) {}

  /** All nodes of the entry, including those that bindings have added between the nodes of the template. */
  get nodes(): Node[] {
    if (!this.dom) throw new Error('Item does not exist in DOM');
    const nodes = [this.dom.first];
    while (nodes[nodes.length - 1] !== this.dom.last) nodes.push(nodes[nodes.length - 1].nextSibling as Node);
    return nodes;
  }

  /**
   * Puts the entry before the node `next`, or at the end.
   *
   * @param spare an entry that is no longer needed, so that this entry can use its nodes
   */
  domAdd(
    parent: Element,
    bindingContext: BindingContext,
    template: Node,
    index: number,
    next: Node | null,
    spare?: ItemContext,
  ): void {
    if (!this.dom) {
      if (!spare) {
        this.create(parent, bindingContext, template, index, next);
        return;
      }
      if (!spare.dom) throw new Error('reuseItem does not exist in DOM');
      this.dom = spare.dom;
      spare.dom = undefined;
    }
    const { dom } = this;
    if (dom.last.parentNode !== parent || dom.last.nextSibling !== next)
      for (const node of this.nodes) parent.insertBefore(node, next);
    dom.index(index);
    // The observable is only written if the object is another one. Otherwise, it would notify the page, and the text
    // that the driver is typing would be lost.
    if (dom.data.peek() !== this.data) dom.data(this.data);
  }

  domRemove(): void {
    for (const node of this.nodes) removeNode(node);
    this.dom = undefined;
  }

  domMeasure(): void {
    const rects: DOMRect[] = [];
    for (const node of this.nodes)
      if (node instanceof Element) rects.push(...Array.from(node.getClientRects()));
    this.top = Math.min(...rects.map(({ top }) => top));
    this.bottom = Math.max(...rects.map(({ bottom }) => bottom));
    this.height = rects.length ? this.bottom - this.top : 0;
  }

  private create(
    parent: Element,
    bindingContext: BindingContext,
    template: Node,
    itemIndex: number,
    next: Node | null,
  ): void {
    const content = template.cloneNode(true);
    const { firstChild: first, lastChild: last } = content;
    if (!first || !last) return;
    const index = observable(itemIndex);
    const data = observable(this.data);
    this.dom = { first, last, index, data };
    while (content.firstChild) parent.insertBefore(content.firstChild, next);
    const context = bindingContext.createChildContext(() => data(), {
      extend: (own: object) => Object.assign(own, { $index: index }),
    });
    for (let node: Node | null = first; node && node !== next; ) {
      // Bindings may add nodes after this one, which must not be bound again.
      const following: Node | null = virtualElements.nextSibling(node);
      if (node.nodeType === Node.ELEMENT_NODE || node.nodeType === Node.COMMENT_NODE)
        applyBindings(context, node);
      node = following;
    }
  }
}

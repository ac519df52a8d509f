import { calcElementDistance, type Side } from '../elementDistance';
import type { AttributeDescriptions } from './attributes';
import type { Component, ContainerComponent } from './components/component';
import { type Attributes, copyTemplate, type Point, type TemplateNode } from './template';

/** Functions that a slot adds to each component in it. */
export interface ChildHooks {
  getAttributeDescription(this: Component): AttributeDescriptions;
  /** Corrects the template after an edit. `values` are all attributes, including defaults. */
  setAttributes(this: Component, values: Attributes): void;
  /** Returns the element that replaces the component's own one. */
  renderElement(this: Component, element: HTMLElement): HTMLElement;
}

/**
 * Changes the children of a slot in the template of its container. The container makes sure that slot and child exist.
 */
export interface SlotHandler {
  addChildAtPoint(
    this: ContainerComponent,
    slotName: string,
    node: TemplateNode,
    slotElement: HTMLElement,
    point: Point,
    grabOffset?: Point,
  ): number;
  addChildrenAfterIndex(
    this: ContainerComponent,
    slotName: string,
    nodes: TemplateNode[],
    index: number,
  ): number[];
  removeChild(this: ContainerComponent, slotName: string, index: number): TemplateNode;
  /** Moves a child. If this function is missing, the child is removed and added again. */
  moveChild?(
    this: ContainerComponent,
    slotName: string,
    index: number,
    slotElement: HTMLElement,
    point: Point,
  ): number;
  copyChildren(this: ContainerComponent, slotName: string, indexes: readonly number[]): TemplateNode[];
  /** Returns false if the child must not be in this slot. */
  acceptsChild?(slotName: string, node: TemplateNode): boolean;
  childHooks?: ChildHooks;
}

/** The slots of a container, in their order. */
export type SlotDescription = Record<string, { handler: SlotHandler }>;

export const getNodes = (container: ContainerComponent, slotName: string): TemplateNode[] =>
  container.template.slots?.[slotName] ?? [];

/** Inserts nodes and returns their indexes. */
export function insertNodes(into: TemplateNode[], nodes: TemplateNode[], index: number): number[] {
  into.splice(index, 0, ...nodes);
  return nodes.map((_, position) => index + position);
}

/** The elements of a slot's components. */
export const getRenderedChildren = (slotElement: HTMLElement): HTMLElement[] =>
  ([...slotElement.children] as HTMLElement[]).filter((child) =>
    child.hasAttribute('data-mox-template-component'),
  );

/** The index of the component that an element shows, within its slot. */
export const getRenderedIndex = (element: Element): number =>
  Number(element.getAttribute('data-mox-template-component')?.split('/').pop());

/**
 * Returns the index for a new child. It comes before or after the nearest child, depending on which side of that child
 * is nearer.
 */
function findIndexAtPoint(slotElement: HTMLElement, point: Point, sides?: readonly Side[]): number {
  let index = 0;
  let shortest = Number.POSITIVE_INFINITY;
  for (const child of getRenderedChildren(slotElement)) {
    const { distance, side } = calcElementDistance(child, point, sides);
    if (distance >= shortest) continue;
    shortest = distance;
    index = getRenderedIndex(child) + (side === 'bottom' || side === 'right' ? 1 : 0);
  }
  return index;
}

/**
 * Returns the handler of a slot whose children simply follow one another.
 *
 * @param sides the sides of a child that count for its distance; all if missing
 */
export function createDefaultSlotHandler(sides?: readonly Side[]): SlotHandler {
  return {
    addChildAtPoint(slotName, node, slotElement, point) {
      const index = findIndexAtPoint(slotElement, point, sides);
      return insertNodes(getNodes(this, slotName), [node], index)[0];
    },

    addChildrenAfterIndex(slotName, nodes, index) {
      return insertNodes(getNodes(this, slotName), nodes, index + 1);
    },

    removeChild(slotName, index) {
      return getNodes(this, slotName).splice(index, 1)[0];
    },

    moveChild(slotName, index, slotElement, point) {
      const nodes = getNodes(this, slotName);
      const target = findIndexAtPoint(slotElement, point, sides);
      const moved = nodes.splice(index, 1);
      return insertNodes(nodes, moved, index < target ? target - 1 : target)[0];
    },

    copyChildren(slotName, indexes) {
      return indexes.map((index) => copyTemplate(getNodes(this, slotName)[index]));
    },
  };
}

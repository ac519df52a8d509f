import { calcElementDistance } from '../../core/elementDistance';
import type { Point } from '../../core/templateEngine/template';
import { getSlotPath } from './paths';

export const COMPONENT = 'data-mox-template-component';
export const SLOT = 'data-mox-template-slot';
export const TEMPLATE_NAME = 'data-mox-template-name';

/** A slot and its component, with the elements that show them. */
export interface ShownSlot {
  path: string;
  element: HTMLElement;
  componentPath: string;
  componentElement: Element;
}

/** Returns the element and the elements around it, from the inside to the outside. */
export function getElementTree(element: Element | null): Element[] {
  const tree: Element[] = [];
  for (let next = element; next; next = next.parentElement) tree.push(next);
  return tree;
}

/**
 * Whether the element belongs to the template itself. Included templates have components and slots with the same paths.
 */
export const isOfTemplate = (element: Element, templateName: string): boolean =>
  element.closest(`[${TEMPLATE_NAME}]`)?.getAttribute(TEMPLATE_NAME) === templateName;

/**
 * Returns the elements of a template at a point of the page, the innermost first. Elements of included templates are
 * left out.
 */
export function getTemplateTreeFromPoint({ x, y }: Point, templateName: string): Element[] {
  const target = document.elementFromPoint(x - window.pageXOffset, y - window.pageYOffset);
  let tree: Element[] = [];
  for (const element of getElementTree(target)) {
    const name = element.getAttribute(TEMPLATE_NAME);
    if (name !== null && name !== templateName) {
      tree = [];
      continue;
    }
    tree.push(element);
    if (name === templateName) return tree;
  }
  return [];
}

/**
 * Returns the slots that the elements belong to, the innermost first. If a component was hit outside its slots, its
 * default slot is used.
 */
export function findSlots(tree: readonly Element[], templateName: string): ShownSlot[] {
  const found: ShownSlot[] = [];
  let slot: Pick<ShownSlot, 'path' | 'element'> | undefined;
  let component: Pick<ShownSlot, 'componentPath' | 'componentElement'> | undefined;
  for (const element of tree) {
    const path = element.getAttribute(SLOT);
    if (path !== null) {
      slot = { path, element: element as HTMLElement };
      component = undefined;
    }
    const componentPath = element.getAttribute(COMPONENT);
    if (componentPath !== null) component = { componentPath, componentElement: element };
    if (!component) continue;
    if (slot) {
      found.push({ ...slot, ...component });
      slot = undefined;
    }
    const { componentElement } = component;
    const defaultPath = getSlotPath({ parent: component.componentPath, slotName: 'default' });
    const defaultSlot = [
      ...componentElement.querySelectorAll<HTMLElement>(`[${SLOT}="${defaultPath}"]`),
    ].find((candidate) => isOfTemplate(candidate, templateName));
    if (!defaultSlot) continue;
    found.push({ path: defaultPath, element: defaultSlot, ...component });
    component = undefined;
  }
  return found;
}

/**
 * Returns the first slot that contains the point. A slot beside the point is accepted, too, if it is nearer to the
 * point than the edge of its component.
 */
export const findBestSlot = (slots: readonly ShownSlot[], point: Point): ShownSlot | undefined =>
  slots.find(({ element, componentElement }) => {
    const { inside, distance } = calcElementDistance(element, point);
    return inside || distance < calcElementDistance(componentElement, point).distance;
  });

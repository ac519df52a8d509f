/*
 * Finds what lies under the pointer and turns it into edits of the template. The methods run with
 * a TemplateEditor as `this`, which supplies the nodes, the containers and finishEdit. Hovering
 * and dropping both choose their slot through getSlotFromPointForComponent, so the marked slot
 * follows the same rules as the one that receives the component. New components and copies share
 * _placeCopy, while a move takes the node out of its container first. Each successful change ends
 * in finishEdit and returns the new path.
 */
import type { ContainerComponent } from '../../core/templateEngine/components/component';
import { copyTemplate, type Point, type TemplateNode } from '../../core/templateEngine/template';
import { getPathAfterRemoval, getPlace, getSlotPath, isWithin, joinPath } from './paths';
import type { ComponentRef, Draggable, DraggedRef, DraggedTemplate } from './records';
import type { TemplateEditor } from './templateEditor';
import {
  COMPONENT,
  findBestSlot,
  findSlots,
  getTemplateTreeFromPoint,
  type ShownSlot,
} from './templateElements';

/**
 * The preview styles use the same class name in their selectors, so both must change together.
 */
const HOVER = 'mox-liveconfig-hover';

/**
 * For example, "slots/main/0/slots/left" gives "left".
 */
const nameOf = (slotPath: string): string => slotPath.slice(slotPath.lastIndexOf('/') + 1);

/** Finds, marks and places components at the pointer. Points are in page coordinates. */
export const placing = {
  findBestSlot,

  getTemplateTreeFromPoint(point: Point): Element[] {
    return getTemplateTreeFromPoint(point, this.templateName);
  },

  /**
   * Marks the element that a click would select, or into which a component would be dropped. Returns false if there is
   * none.
   */
  handleMouseMove(point: Point, draggable?: Draggable): boolean {
    // Clears the old mark first, so that it also disappears when nothing is found at the new
    // point.
    for (const element of document.querySelectorAll(`.${HOVER}`)) element.classList.remove(HOVER);
    const ref = draggable?.type === 'ref' ? draggable.ref : undefined;
    // A dragged reference holds just a path, so its node is looked up again. If there is no node
    // at that path, nothing is marked and the result is false.
    const node = draggable?.type === 'template' ? draggable.template : ref && this.findNode(ref.path);
    const target = draggable
      ? node && this.getSlotFromPointForComponent(point, node, ref)?.element
      : this.getComponentFromPoint(point)?.element;
    target?.classList.add(HOVER);
    return !!target;
  },

  // Takes the first element of the tree at the point that carries a component path, and requires
  // that the engine knows the type of its node.
  getComponentFromPoint(point: Point): { draggable: DraggedRef; element: Element } | undefined {
    const element = this.getTemplateTreeFromPoint(point).find((part) => part.hasAttribute(COMPONENT));
    // The fallback is also the path of the root, so the check for a missing element below is
    // needed: without it, a point outside of all components could count as the root.
    const path = element?.getAttribute(COMPONENT) ?? '';
    const type = this.findNode(path)?.type;
    if (!element || !type || !this.templateEngine.getComponentDescription(type)) return undefined;
    const { left, top, width, height } = element.getBoundingClientRect();
    // The rectangle is in window coordinates but the point is in page coordinates, so the scroll
    // position is subtracted. With left 100, width 200 and a page scrolled by 50, a point at x 200
    // gives (200 - 50 - 100) / 200 = 0.25.
    const offset = {
      x: (point.x - window.pageXOffset - left) / width,
      y: (point.y - window.pageYOffset - top) / height,
    };
    return { draggable: { type: 'ref', ref: { path }, offset }, element };
  },

  createComponentAtPoint(
    { template }: DraggedTemplate,
    point: Point,
    select = false,
  ): ComponentRef | undefined {
    return this._placeCopy(template, point, select);
  },

  // Passes the reference on, so that a copy cannot land inside its own original either.
  copyComponentToPoint({ ref, offset }: DraggedRef, point: Point, select = false): ComponentRef | undefined {
    const node = this.findNode(ref.path);
    return node && this._placeCopy(node, point, select, ref, offset);
  },

  // Looks up the slot and both containers before anything changes, because removing the component
  // can shift the paths that these lookups use.
  moveComponentToPoint({ ref, offset }: DraggedRef, point: Point, select = false): ComponentRef | undefined {
    const node = this.findNode(ref.path);
    const slot = node && this.getSlotFromPointForComponent(point, node, ref);
    const place = getPlace(ref.path);
    const target = slot && this.findContainer(slot.componentPath);
    const source = place && this.findContainer(place.parent);
    if (!slot || !place || !target || !source) return undefined;

    let slotPath = slot.path;
    let index: number | undefined;
    if (slotPath === getSlotPath(place))
      index = source.moveChild(place.slotName, place.index, slot.element, point, offset);
    else {
      // Removing the component moves its later siblings forward. If "slots/main/0" goes into
      // "slots/main/2/slots/left", that slot is at "slots/main/1/slots/left" afterwards, and the
      // returned path must say so.
      const moved = source.removeChild(place.slotName, place.index);
      index = moved && target.addChildAtPoint(nameOf(slotPath), moved, slot.element, point, offset);
      slotPath = getPathAfterRemoval(slotPath, ref.path) ?? slotPath;
    }
    if (index === undefined) return undefined;
    const moved = { path: joinPath(slotPath, index) };
    // The second argument is false if the component ended up at its old path.
    this.finishEdit(select ? [moved] : [], moved.path !== ref.path);
    return moved;
  },

  /** @param ref the component, if it is already on the page: it cannot be put into itself */
  getSlotFromPointForComponent(point: Point, node: TemplateNode, ref?: ComponentRef): ShownSlot | undefined {
    const slots = findSlots(this.getTemplateTreeFromPoint(point), this.templateName).filter((slot) => {
      const container = this.findContainer(slot.componentPath);
      // The root has an empty path and contains every slot, so no slot remains for it.
      const isItself = ref && isWithin(slot.path, ref.path);
      return container && !isItself && this.checkTemplateFitsSlot(container, nameOf(slot.path), node);
    });
    return findBestSlot(slots, point);
  },

  // Both sides can refuse: the slot's handler and the component's own description. Just an
  // explicit false refuses, so a missing check counts as consent. An unknown type or a slot
  // without a handler does not fit.
  checkTemplateFitsSlot(container: ContainerComponent, slotName: string, node: TemplateNode): boolean {
    const kind = this.templateEngine.getComponentDescription(node.type);
    const handler = container.getSlotDescription()[slotName]?.handler;
    if (!kind || !handler) return false;
    return (
      handler.acceptsChild?.(slotName, node) !== false && kind.acceptsParent?.(container, slotName) !== false
    );
  },

  _placeCopy(
    node: TemplateNode,
    point: Point,
    select: boolean,
    ref?: ComponentRef,
    grabOffset?: Point,
  ): ComponentRef | undefined {
    const slot = this.getSlotFromPointForComponent(point, node, ref);
    const container = slot && this.findContainer(slot.componentPath);
    if (!slot || !container) return undefined;
    const copy = copyTemplate(node);
    // Throws if the component cannot be shown, so that it is not saved.
    this.templateEngine.createComponent(copy);
    // The container picks the index from the point. Without an index nothing was placed, and the
    // edit is not finished.
    const index = container.addChildAtPoint(nameOf(slot.path), copy, slot.element, point, grabOffset);
    if (index === undefined) return undefined;
    const placed = { path: joinPath(slot.path, index) };
    this.finishEdit(select ? [placed] : []);
    return placed;
  },
} satisfies ThisType<TemplateEditor>;

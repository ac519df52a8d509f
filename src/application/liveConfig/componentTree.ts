/*
 * Converts a component and everything in its slots into nested nodes, by calling `toTreeNode`
 * again for each child.
 */
import { type Component, ContainerComponent } from '../../core/templateEngine/components/component';
import type { Caption, ComponentRef } from './records';

/** A component in the tree of the host page. */
export interface TreeNode {
  /** The path of the component. */
  id: string;
  caption: Caption;
  data: ComponentRef;
  /** A group for each slot. */
  groups?: { id: string; caption: Caption; nodes: TreeNode[] }[];
}

export const captionOfKind = (type: string): Caption => [`templateEditor.components.${type}`, type];

export function toTreeNode(component: Component): TreeNode {
  const { type } = component.template;
  const path = component.templatePath.join('/');
  const node: TreeNode = { id: path, caption: captionOfKind(type), data: { path } };
  // Other components are leaves and have no `groups` at all.
  if (!(component instanceof ContainerComponent)) return node;
  const slots = component.getSlots();
  // The groups follow the slot description, so an empty slot still appears, with no nodes. The
  // slot `content` of `a/b` has the id `a/b/slots/content`.
  const groups = Object.keys(component.getSlotDescription()).map((name) => ({
    id: `${path}/slots/${name}`,
    caption: [`templateEditor.slots.${type}.${name}`, `templateEditor.slots.*.${name}`, name],
    nodes: slots[name].map(toTreeNode),
  }));
  return { ...node, groups };
}

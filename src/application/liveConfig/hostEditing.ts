/*
 * Forwards calls of the host page to the active editor. The methods are mixed into the prototype
 * of `LiveConfigInterface`, so `this` is that object, and `activeEditor` is undefined unless a
 * template is being edited. Data from the host page goes through `copyFromHost` before it is used
 * or kept. `LiveConfigInterface` also wraps each method named here to log its calls.
 */
import type { HostAttribute, HostAttributeGroup } from './attributeList';
import type { TreeNode } from './componentTree';
import { copyFromHost } from './copyFromHost';
import type { Drawer } from './drawer';
import type { LiveConfigInterface } from './liveConfigInterface';
import type { ComponentRef, Draggable } from './records';

type HostNode = Pick<TreeNode, 'data'>;

const toRefs = (nodes: readonly HostNode[]): ComponentRef[] => copyFromHost(nodes).map(({ data }) => data);

/**
 * The operations of the host page on the template that is being edited. Without such a template, they change nothing
 * and return empty values.
 */
export const hostEditing = {
  getDrawer(): Drawer {
    return this.activeEditor?.getDrawer() ?? { tabs: [] };
  },

  getTree(): { nodes: TreeNode[]; selectedNodes: string[] } {
    return this.activeEditor?.getTree() ?? { nodes: [], selectedNodes: [] };
  },

  getAttributeGroups(): HostAttributeGroup[] {
    return this.activeEditor?.getAttributeGroups() ?? [];
  },

  getAttributes(): HostAttribute[] {
    return this.activeEditor?.getAttributes() ?? [];
  },

  selectTreeNodes(nodes: readonly HostNode[]): void {
    this.activeEditor?.select(toRefs(nodes));
  },

  removeTreeNodes(nodes: readonly HostNode[]): void {
    this.activeEditor?.remove(toRefs(nodes));
  },

  duplicateTreeNodes(nodes: readonly HostNode[]): void {
    this.activeEditor?.duplicate(toRefs(nodes), true);
  },

  setAttributes(attributes: readonly HostAttribute[]): void {
    this.activeEditor?.setAttributes(copyFromHost(attributes));
  },

  // Called without data, this clears what was dragged before. It works without an active editor,
  // too.
  setDragData(data?: Draggable): void {
    this.dragData = copyFromHost(data);
  },

  getDragData(): Draggable | undefined {
    return this.dragData;
  },

  /** Removes a component that was dragged out of the preview. */
  removeDragData(draggable: Draggable): void {
    // Only a `ref` stands for a component that is already in the template. A new one from the
    // drawer has the type `template`, so there is nothing to remove.
    if (draggable.type === 'ref') this.activeEditor?.remove([copyFromHost(draggable.ref)]);
  },

  canUndo(): boolean {
    return this.activeEditor?.canUndo() ?? false;
  },

  canRedo(): boolean {
    // The argument `true` makes the editor's undo functions work in the other direction, here and
    // in `redo`.
    return this.activeEditor?.canUndo(true) ?? false;
  },

  undo(): void {
    this.activeEditor?.undo();
  },

  redo(): void {
    this.activeEditor?.undo(true);
  },

  remove(): void {
    const editor = this.activeEditor;
    // Without an editor the argument is not evaluated either, so reading the selection cannot
    // fail.
    editor?.remove(editor.selectedComponents);
  },
} satisfies ThisType<LiveConfigInterface>;

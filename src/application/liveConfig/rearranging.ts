/*
 * Carries out the edits that work on given paths or on the selection instead of a point. Copy, cut
 * and duplicate get their nodes from copyTemplatesFromRefs, which returns an empty list if the
 * components cannot be copied together; the user is then warned. Duplicate and paste both insert
 * through _insert, and paste first searches for a slot that takes all nodes. Changes to the
 * template end in finishEdit, which receives the components to select.
 */
import { ContainerComponent } from '../../core/templateEngine/components/component';
import { copyTemplate, type TemplateNode } from '../../core/templateEngine/template';
import { getPathAfterRemoval, getPlace, getSlotPath, joinPath, type Place, simplifyRefs } from './paths';
import type { ComponentRef } from './records';
import type { TemplateEditor } from './templateEditor';

/** Removes, copies and inserts components without the pointer. */
export const rearranging = {
  simplifyRefs,

  remove(refs: readonly ComponentRef[]): void {
    if (refs.length === 0) return;
    // Each removal shifts later siblings, so the waiting paths are adjusted after it. Of
    // "slots/main/0" and "slots/main/2", the second becomes "slots/main/1" once the first is gone.
    // Duplicates and components inside the removed one drop out.
    let paths = refs.map(({ path }) => path);
    for (let removed = paths.shift(); removed !== undefined; removed = paths.shift()) {
      const place = getPlace(removed);
      const container = place && this.findContainer(place.parent);
      // The root has no place, so it is skipped.
      if (!container?.removeChild(place!.slotName, place!.index)) continue;
      this.renewComponents();
      const last = removed;
      paths = paths
        .map((path) => getPathAfterRemoval(path, last))
        .filter((path): path is string => path !== undefined);
    }
    this.finishEdit([]);
  },

  /** Inserts copies after the last of the components. */
  duplicate(refs: readonly ComponentRef[], select = false): void {
    const originals = simplifyRefs(refs);
    if (originals.length === 0) return;
    const copies = this.copyTemplatesFromRefs(originals);
    // Taken from the last entry in the order of the list, not from the highest index. The root has
    // no place, so duplicating it does nothing.
    const place = getPlace(originals[originals.length - 1].path);
    if (copies.length === 0) this.warn('duplicateFailed', 'selectNeighbors');
    else if (place) this._insert(copies, place, select);
  },

  copy(refs: readonly ComponentRef[], failure = 'copyFailed'): TemplateNode[] {
    const copies = this.copyTemplatesFromRefs(refs);
    if (copies.length === 0) this.warn(failure, 'selectNeighbors');
    return copies;
  },

  cut(refs: readonly ComponentRef[]): TemplateNode[] {
    const copies = this.copy(refs, 'cutFailed');
    // Removes the components just if they were copied, so that a failed cut loses nothing.
    if (copies.length > 0) this.remove(refs);
    return copies;
  },

  /** Inserts components into the selected one or after it. If none is selected, they go into the page. */
  paste(nodes: readonly TemplateNode[], select = false): void {
    // With several components selected, there is no single place to insert at.
    if (this.selectedComponents.length > 1) {
      this.warn('pasteFailed', 'selectOne');
      return;
    }
    const copies = copyTemplate([...nodes]);
    // A single page node is not inserted anywhere: it replaces the whole content of the template.
    const isPage = copies.length === 1 && copies[0].type === 'mox-page';
    const place = isPage ? undefined : this._findPlaceFor(copies);
    if (!isPage && !place) {
      this.warn('pasteFailed', 'selectValid');
      return;
    }
    // Throws if a component cannot be shown, so that it is not saved.
    for (const node of copies) this.templateEngine.createComponent(node);
    if (place) this._insert(copies, place, select);
    else {
      this.template.content = copies[0];
      this.finishEdit([{ path: '' }]);
    }
  },

  /** Returns copies of the components, or an empty list unless they are neighbours in one slot. */
  copyTemplatesFromRefs(refs: readonly ComponentRef[]): TemplateNode[] {
    const places = simplifyRefs(refs).map(({ path }) => getPlace(path));
    const [first] = places;
    // Must come before the check of the first place, which is undefined for an empty list as well
    // as for the root.
    if (places.length === 0) return [];
    // The root contains all other components, so simplifyRefs leaves it as the sole entry, and the
    // whole template is copied.
    if (!first) return [copyTemplate(this.template.content)];
    // Indexes mean something just within one slot, so components from different slots give an
    // empty list.
    if (places.some((place) => !place || getSlotPath(place) !== getSlotPath(first))) return [];
    const indexes = places.map((place) => (place as Place).index);
    return this.findContainer(first.parent)?.copyChildren(first.slotName, indexes) ?? [];
  },

  /**
   * Returns the place for new nodes: a slot that accepts all of them, and the index of the child after which they are
   * inserted.
   */
  _findPlaceFor(nodes: readonly TemplateNode[]): Place | undefined {
    const parent = this.selectedComponents[0]?.path ?? '';
    const target = this.findComponent(parent);
    const takesAll = (container: ContainerComponent | undefined, slotName: string) =>
      !!container && nodes.every((node) => this.checkTemplateFitsSlot(container, slotName, node));
    // A component that is no container cannot take children, so the nodes go after it into its own
    // slot, if that accepts them.
    if (!(target instanceof ContainerComponent)) {
      const place = getPlace(parent);
      return place && takesAll(this.findContainer(place.parent), place.slotName) ? place : undefined;
    }
    const fitting = Object.keys(target.getSlotDescription()).filter((name) => takesAll(target, name));
    // Prefers the slot "default", otherwise takes the last one that fits. If none fits, the name
    // is undefined and so is the result.
    const slotName = fitting.includes('default') ? 'default' : fitting[fitting.length - 1];
    // Points at the last child, so that the nodes are appended. An empty slot gives -1, which
    // stands for the position before the first child.
    return slotName ? { parent, slotName, index: target.getSlots()[slotName].length - 1 } : undefined;
  },

  _insert(nodes: TemplateNode[], place: Place, select: boolean): void {
    const { parent, slotName, index } = place;
    const indexes = this.findContainer(parent)?.addChildrenAfterIndex(slotName, nodes, index);
    // Nothing was inserted, so there is no edit to finish.
    if (!indexes?.length) return;
    const refs = indexes.map((position) => ({ path: joinPath(getSlotPath(place), position) }));
    this.finishEdit(select ? refs : []);
  },
} satisfies ThisType<TemplateEditor>;

import type { TaskId } from '../task/baseTask';
import type { Relation } from '../task/relation';
import { Collection } from './collection';
import { removeElements } from './removeElements';

/** Finds relations by the id of their parent, or by the id of their child. */
class RelationIndex {
  private readonly relations = new Map<string, Set<Relation>>();

  constructor(private readonly idName: '_parentId' | '_childId') {}

  of(id: TaskId | undefined): ReadonlySet<Relation> {
    return this.relations.get(String(id)) ?? NONE;
  }

  add(relation: Relation): void {
    const id = String(relation[this.idName]);
    const held = this.relations.get(id);
    if (held) held.add(relation);
    else this.relations.set(id, new Set([relation]));
  }

  clear(): void {
    this.relations.clear();
  }

  remove(relation: Relation): void {
    const id = String(relation[this.idName]);
    const held = this.relations.get(id);
    if (held?.delete(relation) && held.size === 0) this.relations.delete(id);
  }
}

const NONE: ReadonlySet<Relation> = new Set();

/** The relations between two levels in their order. They can be found by the ids at both ends. */
export class RelationList {
  readonly relations = new Collection<Relation>();
  private readonly parents = new RelationIndex('_parentId');
  private readonly children = new RelationIndex('_childId');

  ofParent(id: TaskId): ReadonlySet<Relation> {
    return this.parents.of(id);
  }

  ofChild(id: TaskId): ReadonlySet<Relation> {
    return this.children.of(id);
  }

  /** Returns the relations between these two ids. There can be several relations while tasks share an id. */
  ofPair(parentId: TaskId | undefined, childId: TaskId | undefined): Relation[] {
    const [ofParent, ofChild] = [this.parents.of(parentId), this.children.of(childId)];
    return ofParent.size < ofChild.size
      ? Array.from(ofParent).filter((relation) => ofChild.has(relation))
      : Array.from(ofChild).filter((relation) => ofParent.has(relation));
  }

  add(relation: Relation): void {
    this.relations.push(relation);
    this.addToIndexes(relation);
  }

  remove(gone: ReadonlySet<Relation>): void {
    if (gone.size === 0) return;
    removeElements(this.relations, gone);
    for (const relation of gone) this.removeFromIndexes(relation);
  }

  /**
   * Changes the id at one end of a relation. The relation keeps its position in the list. If the relation was already
   * removed from the list, the indexes stay as they are.
   */
  rename(relation: Relation, end: '_parentId' | '_childId', id: TaskId): void {
    const isHeld = this.parents.of(relation._parentId).has(relation);
    const ends = end === '_parentId' ? this.parents : this.children;
    if (isHeld) ends.remove(relation);
    relation[end] = id;
    if (isHeld) ends.add(relation);
  }

  /**
   * Updates the indexes, so that relations are found by their present ids. Must be called after ids were changed
   * without `rename`.
   */
  rebuildIndexes(): void {
    this.parents.clear();
    this.children.clear();
    for (const relation of this.relations) this.addToIndexes(relation);
  }

  private addToIndexes(relation: Relation): void {
    this.parents.add(relation);
    this.children.add(relation);
  }

  private removeFromIndexes(relation: Relation): void {
    this.parents.remove(relation);
    this.children.remove(relation);
  }
}

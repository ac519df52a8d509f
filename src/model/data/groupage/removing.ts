import { getChildLevel, getParentLevel, isLevel } from '../../utils/groupage';
import type { Process } from '../task/process';
import type { Relation } from '../task/relation';
import type { Transaction } from '../task/transaction';
import type { Unit } from '../task/unit';
import { taskLevels } from '../taskLevel';
import type { GroupageSet } from './groupageSet';
import { removeElements, removeObservedElements } from './removeElements';
import type { ChildTask, ParentLevel, ParentTask, Task } from './taskTypes';

const isParent = (task: Task): task is ParentTask => getChildLevel(task.getLevel()) !== undefined;
const isChild = (task: Task): task is ChildTask => getParentLevel(task.getLevel()) !== undefined;

export const parentsOf = (task: Task): readonly ParentTask[] => (isChild(task) ? task.parent.peek() : []);
const childrenOf = (task: Task): readonly ChildTask[] => (isParent(task) ? task.child.peek() : []);

/** Returns the tasks and everything below them. */
export function withDescendants(tasks: Iterable<Task>): Set<Task> {
  const found = new Set(tasks);
  // The loop also visits the tasks that it adds.
  for (const task of found) for (const child of childrenOf(task)) found.add(child);
  return found;
}

/** Returns the tasks and everything above them. */
export function withAncestors(tasks: Iterable<Task>): Set<Task> {
  const found = new Set(tasks);
  for (const task of found) for (const parent of parentsOf(task)) found.add(parent);
  return found;
}

const parentLevels = ['pro', 'tra', 'job'] as const;

const makeRelationSets = () => ({
  pro: new Set<Relation>(),
  tra: new Set<Relation>(),
  job: new Set<Relation>(),
});

/**
 * Returns the level of the relation's parent. If the relation has no tasks, this level is unknown, and all levels are
 * returned.
 */
function levelsOf({ parent, child }: Relation): readonly ParentLevel[] {
  const level = parent?.getLevel() ?? getParentLevel(child?.getLevel());
  return level ? [level as ParentLevel] : parentLevels;
}

/** Removes tasks and relations from a set. Each list is searched only once, even for many tasks. */
export const removing = {
  /** Removes the task, but not its relatives. */
  removeItem(task: Task): void {
    this.removeItems([task]);
  },

  removeItems(tasks: Iterable<Task>): void {
    const gone = new Set(tasks);
    for (const level of taskLevels) {
      const ofLevel = new Set(Array.from(gone).filter((task) => task.getLevel() === level));
      if (ofLevel.size === 0) continue;
      removeObservedElements(this[level], ofLevel);
      const held = this._idMap[level] as Record<string, Task>;
      for (const task of ofLevel) if (held[task.getId()] === task) delete held[task.getId()];
      if (level === 'pro') for (const tour of ofLevel as Set<Process>) tour.traMatchCon.removeAll();
      if (level === 'tra') this._removeStopsFromContainers(ofLevel as Set<Transaction>);
      if (level === 'uni') this._removeUnitsFromContainers(ofLevel as Set<Unit>);
    }
    this._detachFromParents(gone);
    this._detachFromChildren(gone);
  },

  _removeStopsFromContainers(gone: ReadonlySet<Transaction>): void {
    const tours = new Set<Process>();
    for (const stop of gone) {
      for (const tour of stop.process.peek()) tours.add(tour);
      this.removeTransactionFromGroupContainer(stop);
      stop.changedEvent.remove(this.onTransactionChanged, this);
    }
    for (const { traMatchCon } of [this, ...tours]) this._removeMatches(traMatchCon, gone);
  },

  /** Removes the tasks from the lists of their parents, and the relations to these parents from the set. */
  _detachFromParents(gone: ReadonlySet<Task>): void {
    const parents = new Set<ParentTask>();
    const ended = makeRelationSets();
    for (const task of gone) {
      for (const parent of parentsOf(task)) parents.add(parent);
      for (const relation of task.parentRelation ?? []) {
        if (relation.parent) parents.add(relation.parent as ParentTask);
        relation.parent = undefined;
        ended[getParentLevel(task.getLevel()) as ParentLevel].add(relation);
      }
      if (isChild(task)) task.parent.removeAll();
    }
    for (const parent of parents) {
      removeObservedElements(parent.child, gone);
      removeElements(parent.childRelation, ended[parent.getLevel()]);
    }
    for (const level of parentLevels) this._relations[level].remove(ended[level]);
  },

  /**
   * Removes the tasks from the lists of their children. The relations stay in the set, in case the parent is added
   * again.
   */
  _detachFromChildren(gone: ReadonlySet<Task>): void {
    for (const task of gone) {
      if (!isParent(task)) continue;
      for (const child of childrenOf(task)) removeObservedElements(child.parent, gone);
      task.child.removeAll();
      for (const relation of task.childRelation) relation.parent = undefined;
      task.childRelation.length = 0;
    }
  },

  /** Removes a relation. The set must use `taskRefId` as the id of its tasks. */
  removeRel(relation: Relation): void {
    this.removeRels([relation]);
  },

  removeRels(relations: Iterable<Relation>): void {
    /** The relations and children that each parent loses. */
    const losses = new Map<ParentTask, Set<unknown>>();
    const ended = makeRelationSets();
    for (const relation of relations) {
      for (const level of levelsOf(relation)) {
        const { parent, child } = this._findEnds(relation, level);
        const lost = (parent && losses.get(parent)) ?? new Set();
        for (const each of this._relations[level].ofPair(relation._parentId, relation._childId)) {
          ended[level].add(each);
          lost.add(each);
        }
        if (parent) losses.set(parent, lost);
        if (!child) continue;
        const { parentRelation } = child;
        removeElements(parentRelation, new Set(parentRelation.filter((each) => each.equals(relation))));
        lost.add(child);
        if (parent) removeObservedElements(child.parent, new Set([parent]));
      }
    }
    for (const [parent, lost] of losses) {
      removeElements(parent.childRelation, lost);
      removeObservedElements(parent.child, lost);
    }
    for (const level of parentLevels) this._relations[level].remove(ended[level]);
  },

  _findEnds(relation: Relation, level: ParentLevel): { parent?: ParentTask; child?: ChildTask } {
    const { parent, child, _parentId, _childId } = relation;
    const [parents, children] = [this._idMap[level], this._idMap[getChildLevel(level)!]];
    return {
      parent: parents[String(parent ? parent.taskRefId : _parentId)],
      child: children[String(child ? child.taskRefId : _childId)] as ChildTask | undefined,
    };
  },

  removeItemIncludingChilds(task: Task): void {
    this.removeItems(withDescendants([task]));
  },

  /**
   * Removes the task. If its first parent has no other children, the parent is removed in the same way, up to the given
   * level.
   */
  removeItemIncludingParents(task: Task, upToLevel = 'pro'): void {
    const [parent] = parentsOf(task);
    this.removeItem(task);
    if (!parent || childrenOf(parent).length > 0) return;
    if (taskLevels.indexOf(parent.getLevel()) >= taskLevels.indexOf(upToLevel as 'pro'))
      this.removeItemIncludingParents(parent, upToLevel);
  },

  /**
   * Removes the given task. If no task is given, removes all tasks whose order state is lower than `orderState`. Does
   * nothing if the level has only one task.
   */
  removeSplittedItems(level: string, orderState: number, task?: Task | null): boolean {
    const tasks: readonly Task[] = isLevel(level) ? this[level].peek() : [];
    if (tasks.length <= 1) return false;
    const gone = task ? [task] : tasks.filter(({ currentStatus }) => currentStatus.orderState < orderState);
    this.removeItems(withDescendants(gone));
    return true;
  },

  removeInvisibleItems(level?: string | null): void {
    for (const name of isLevel(level) ? [level] : taskLevels) this.removeInvisibleItemsForLevel(name);
  },

  /**
   * Removes the tasks that the level's checks in `checkRemoval` find. Tasks with unsaved entries stay, and so do all
   * tasks above them.
   */
  removeInvisibleItemsForLevel(level: string): void {
    if (!isLevel(level)) return;
    for (const { func, params } of Object.values(this.checkRemoval[level] ?? {})) {
      const hidden = (this[level].peek() as Task[]).filter((task) => func(task, params));
      if (hidden.length === 0) continue;
      const unsaved = this._findUnsaved();
      this.removeItems(withDescendants(hidden.filter((task) => !unsaved.has(task))));
    }
  },

  /** Returns the tasks with unsaved entries, and everything above them. */
  _findUnsaved(): Set<Task> {
    const changed: Task[] = [];
    this.forEachItem((task) => {
      if (task.changed) changed.push(task);
    });
    return withAncestors(changed);
  },
} satisfies ThisType<GroupageSet>;

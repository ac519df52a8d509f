import { getChildLevel, getParentLevel, isTask } from '../../utils/groupage';
import type { BaseTask } from '../task/baseTask';
import type { Job } from '../task/job';
import type { Process } from '../task/process';
import type { Relation } from '../task/relation';
import type { Transaction } from '../task/transaction';
import type { Unit } from '../task/unit';
import { type TaskLevel, taskLevels } from '../taskLevel';
import type { GroupageSet } from './groupageSet';
import type { ChildTask, ParentLevel, ParentTask, Task } from './taskTypes';

const isParentLevel = (level: unknown): level is ParentLevel => getChildLevel(level) !== undefined;

/**
 * Adds the child to the parent's list of children, and the parent to the child's list of parents, unless they are there
 * already. Only the list of parents is searched, because it is the shorter one.
 */
function linkTasks(parent: ParentTask, child: ChildTask): void {
  const parents = child.parent as unknown as { peek(): unknown[]; push(task: ParentTask): void };
  if (parents.peek().includes(parent)) return;
  (parent.child as unknown as { push(task: ChildTask): void }).push(child);
  parents.push(parent);
}

/**
 * Sets a task as the parent or child of a relation, and adds the relation to the task's list. The list is only searched
 * if the relation already had this task, because otherwise it cannot contain the relation.
 */
function linkRelation(relation: Relation, end: 'parent' | 'child', task: BaseTask): void {
  const list = end === 'parent' ? task.childRelation : task.parentRelation;
  if (relation[end] !== task || !list!.includes(relation)) list!.push(relation);
  relation[end] = task;
}

/**
 * Adds tasks and relations to a set, in any order; `asClone` adds copies. After the last task or relation,
 * `finalizeInsert` must be called, because it groups the stops.
 */
export const adding = {
  /** Adds a task, unless the set already has a task with the same id. Returns the task that is in the set. */
  addItem<Added extends BaseTask>(task: Added, asClone = false): Added {
    if (!isTask(task)) throw new Error('Unknown task type');
    const held = this._idMap[task.getLevel()][task.getId()] as unknown as Added | undefined;
    return held ?? this._insert(asClone ? task.clone() : task);
  },

  addProcess(process: Process, asClone = false): Process {
    return this.addItem(process, asClone);
  },

  addTransaction(transaction: Transaction, asClone = false): Transaction {
    return this.addItem(transaction, asClone);
  },

  addJob(job: Job, asClone = false): Job {
    return this.addItem(job, asClone);
  },

  addUnit(unit: Unit, asClone = false): Unit {
    return this.addItem(unit, asClone);
  },

  /**
   * Adds a relation, unless the two tasks are already related. If only one of the two levels is given, the other one
   * follows from it.
   */
  addRel(
    relation: Relation,
    parentLevel?: string | null,
    childLevel?: string | null,
    asClone = false,
  ): Relation {
    if (!parentLevel && !childLevel) throw new Error('No child or parent level given');
    const upper = parentLevel || getParentLevel(childLevel);
    const lower = childLevel || getChildLevel(parentLevel);
    if (!lower) throw new Error('Illegal parent level');
    if (!upper) throw new Error('Illegal child level');
    if (!isParentLevel(upper) || getChildLevel(upper) !== lower)
      throw new Error('Illegal parent and child level combination');
    return this._addRelation(upper, relation, null, null, asClone);
  },

  addRelProTra(
    relation: Relation,
    process?: Process | null,
    transaction?: Transaction | null,
    asClone = false,
  ): Relation {
    return this._addRelation('pro', relation, process, transaction, asClone);
  },

  addRelTraJob(
    relation: Relation,
    transaction?: Transaction | null,
    job?: Job | null,
    asClone = false,
  ): Relation {
    return this._addRelation('tra', relation, transaction, job, asClone);
  },

  addRelJobUni(relation: Relation, job?: Job | null, unit?: Unit | null, asClone = false): Relation {
    return this._addRelation('job', relation, job, unit, asClone);
  },

  _addRelation(
    level: ParentLevel,
    relation: Relation,
    givenParent: ParentTask | null | undefined,
    givenChild: ChildTask | null | undefined,
    asClone: boolean,
  ): Relation {
    const find = (at: TaskLevel, id: Relation['_childId']) => this._idMap[at][String(id)] as Task | undefined;
    const parent = givenParent ? this.addItem(givenParent, asClone) : find(level, relation._parentId);
    const child = givenChild
      ? this.addItem(givenChild, asClone)
      : find(getChildLevel(level)!, relation._childId);
    if (this._relations[level].ofPair(relation._parentId, relation._childId).length > 0) return relation;
    return this._insertRelation(level, asClone ? relation.clone() : relation, parent, child);
  },

  _insert<Added extends BaseTask>(task: Added): Added {
    const level = task.getLevel();
    this.beforeChangeEvent.dispatch({ type: 'add', itemType: task.getType(), item: task });
    const added = task as unknown as Task;
    (this[level] as unknown as { push(task: Task): void }).push(added);
    (this._idMap[level] as Record<string, Task>)[task.getId()] = added;
    this._linkStoredRelations(added);
    if (level === 'tra') (added as Transaction).changedEvent.add(this.onTransactionChanged, this);
    return task;
  },

  /** Links the task to relations that were added before it. */
  _linkStoredRelations(task: Task): void {
    const level = task.getLevel();
    const [above, id] = [getParentLevel(level) as ParentLevel | undefined, task.getId()];
    for (const relation of above ? this._relations[above].ofChild(id) : []) {
      linkRelation(relation, 'child', task);
      if (relation.parent) linkTasks(relation.parent as ParentTask, task as ChildTask);
    }
    for (const relation of isParentLevel(level) ? this._relations[level].ofParent(id) : []) {
      linkRelation(relation, 'parent', task);
      if (relation.child) linkTasks(task as ParentTask, relation.child as ChildTask);
    }
  },

  _insertRelation(level: ParentLevel, relation: Relation, parent?: BaseTask, child?: BaseTask): Relation {
    this._relations[level].add(relation);
    if (parent) linkRelation(relation, 'parent', parent);
    if (child) {
      linkRelation(relation, 'child', child);
      if (relation.parent) linkTasks(relation.parent as ParentTask, child as ChildTask);
    }
    return relation;
  },

  /**
   * Copies the relations of another set.
   *
   * @param copies the tasks of this set, by the tasks of `source` from which they were copied
   */
  _copyRelations(source: GroupageSet, copies: ReadonlyMap<unknown, Task>): void {
    for (const level of taskLevels.filter(isParentLevel)) {
      for (const relation of source._relations[level].relations)
        this._insertRelation(
          level,
          relation.clone(),
          copies.get(relation.parent),
          copies.get(relation.child),
        );
    }
  },
} satisfies ThisType<GroupageSet>;

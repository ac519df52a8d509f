import type { BaseTask } from './baseTask';

/** Links a task with a task of the next lower level. A set of tasks sets `parent` and `child` if it has these tasks. */
export class Relation {
  dbId = 0;
  _parentId?: string | number;
  _childId?: string | number;
  parent?: BaseTask;
  child?: BaseTask;

  constructor(parentId?: string | number, childId?: string | number) {
    this._parentId = parentId;
    this._childId = childId;
  }

  equals(other: Relation): boolean {
    return this._parentId === other._parentId && this._childId === other._childId;
  }

  /** @param withLinks whether the copy refers to the same tasks */
  clone(withLinks = false): Relation {
    const copy = new Relation(this._parentId, this._childId);
    copy.dbId = this.dbId;
    if (withLinks) Object.assign(copy, { parent: this.parent, child: this.child });
    return copy;
  }
}

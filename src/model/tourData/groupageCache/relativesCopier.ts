import type { GroupageSet } from '../../data/groupage/groupageSet';
import type { Task } from '../../data/groupage/taskTypes';
import { Unit } from '../../data/task/unit';

const subUnitsOf = (task: Task): readonly Unit[] =>
  Unit.isUnit(task) && task.hasSubUnits() ? task.subUnit.peek() : [];

/** Copies tasks of the cache with their relatives into another set. Tasks that the set already has are not replaced. */
export class RelativesCopier {
  /** Tasks whose relatives were already copied, downwards and upwards. */
  private readonly walkedDown = new Set<Task>();
  private readonly walkedUp = new Set<Task>();

  /**
   * @param levels the levels of the relatives that are copied
   * @param passes returns whether to copy a relative. If not, the relatives beyond it are not copied either.
   */
  constructor(
    private readonly target: GroupageSet,
    private readonly levels: ReadonlySet<string>,
    private readonly passes: (task: Task) => boolean,
  ) {}

  copy(task: Task): void {
    this.target.addItem(task, true);
    const subUnits = new Set(subUnitsOf(task));
    this.copyDescendants(task, subUnits);
    this.copyAncestors(task);
    if (this.levels.has('uni')) this.copySubUnits(subUnits);
  }

  private copyDescendants(start: Task, subUnits: Set<Unit>): void {
    const found = [start];
    // The loop also visits the tasks that it adds.
    for (const parent of found) {
      if (this.walkedDown.has(parent)) continue;
      this.walkedDown.add(parent);
      for (const relation of parent.childRelation ?? []) {
        const child = relation.child as Task | undefined;
        if (!relation.parent || !child || !this.passes(child)) continue;
        const level = child.getLevel();
        if (level !== 'uni') found.push(child);
        if (!this.levels.has(level)) continue;
        this.target.addItem(child, true);
        this.target.addRel(relation, parent.getLevel(), level, true);
        for (const unit of subUnitsOf(child)) subUnits.add(unit);
      }
    }
  }

  private copyAncestors(start: Task): void {
    const found = [start];
    for (const child of found) {
      if (this.walkedUp.has(child)) continue;
      this.walkedUp.add(child);
      for (const relation of child.parentRelation ?? []) {
        const parent = relation.parent as Task | undefined;
        if (!parent || !relation.child) continue;
        if (this.passes(parent)) {
          found.push(parent);
          if (this.levels.has(parent.getLevel())) this.target.addItem(parent, true);
        }
        if (this.levels.has(child.getLevel()))
          this.target.addRel(relation, parent.getLevel(), child.getLevel(), true);
      }
    }
  }

  /** Copies the packages that other packages represent, if the set has their consignments. */
  private copySubUnits(units: Iterable<Unit>): void {
    const jobs = this.target.getIdMap().job;
    for (const unit of units) {
      const hasJob = unit.jobRelation.some(({ _parentId }) => jobs[String(_parentId)]);
      if (this.levels.has('job') && !hasJob) continue;
      this.target.addItem(unit, true);
      for (const relation of unit.jobRelation) this.target.addRel(relation, 'job', 'uni', true);
    }
  }
}

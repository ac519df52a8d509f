/*
 * Models the lowest level of the task tree. A package holds its consignments directly and computes
 * its stops from them, and its tours from those stops. Members that few packages need are made
 * lazily, on their first read. Like the other levels, it lists itself under its own level's name.
 */
import {
  type Observable,
  type ObservableArray,
  observable,
  observableArray,
  type PureComputed,
} from 'knockout';
import type { DateTime } from '../../../core/date';
import { Collection } from '../groupage/collection';
import { JobCollection } from '../groupage/jobCollection';
import { ProcessCollection, TransactionCollection, UnitCollection } from '../groupage/taskCollections';
import { isInitialized, lazy } from '../lazy';
import { UnitStatus } from '../status/unitStatus';
import { BaseTask } from './baseTask';
import type { Relation } from './relation';
import { gather, relatives, withTask } from './relatives';

/** A package of a consignment. */
export class Unit extends BaseTask<UnitStatus> {
  /** The packages that this package represents, if it has the label of their group. */
  @lazy(() => observableArray(new UnitCollection())) readonly subUnit!: ObservableArray<Unit>;
  /**
   * Reading this member makes the observable, with false as its first value.
   */
  @lazy(() => observable(false)) readonly singleCustomer!: Observable<boolean>;
  readonly jobRelation = new Collection<Relation>();
  readonly job = observableArray(new JobCollection());

  static isUnit = (task: { getLevel(): string }): task is Unit => task.getLevel() === 'uni';

  getType(): string {
    return 'unit';
  }

  getLevel(): 'uni' {
    return 'uni';
  }

  createStatus(datetime?: DateTime | null, value?: string, orderState?: number): UnitStatus {
    return new UnitStatus(datetime, value, orderState, this);
  }

  /**
   * `childRelation` is not overridden and stays undefined, so a walk down the relations ends here.
   * `subUnit` is a separate list without relations.
   */
  override get parentRelation(): Collection<Relation> {
    return this.jobRelation;
  }

  /**
   * Whether the package represents other packages. Does not make the list `subUnit`, because most packages never need
   * it.
   */
  hasSubUnits(): boolean {
    // The check must come first, because reading `subUnit` would make the list. `peek` registers
    // no dependency, so a computed that calls this method is not rerun when packages are added
    // later.
    return isInitialized(this, 'subUnit') && this.subUnit.peek().length > 0;
  }

  get parent(): this['job'] {
    return this.job;
  }

  get transaction(): PureComputed<TransactionCollection> {
    return relatives(this, 'transaction', () =>
      gather(new TransactionCollection(), this.job(), (job) => job.transaction()),
    );
  }

  get tra(): PureComputed<TransactionCollection> {
    return this.transaction;
  }

  /**
   * Builds on the computed stops. A package whose consignment has two stops in one tour gives two
   * stops but a single tour.
   */
  get process(): PureComputed<ProcessCollection> {
    return relatives(this, 'process', () =>
      gather(new ProcessCollection(), this.transaction(), (stop) => stop.process()),
    );
  }

  get pro(): PureComputed<ProcessCollection> {
    return this.process;
  }

  get unit(): PureComputed<UnitCollection> {
    return relatives(this, 'unit', () => withTask(new UnitCollection(), this));
  }

  get uni(): PureComputed<UnitCollection> {
    return this.unit;
  }

  /**
   * The clone has no consignments, and its `subUnit` list is not made until it is read, so
   * `hasSubUnits()` is false for a fresh clone, even if the original represents other packages.
   */
  clone(): this {
    const copy = new Unit() as this;
    this.copy(copy);
    return copy;
  }
}

/*
 * Models the level between stops and packages. Stops and packages are held directly in observable
 * arrays, while the tours are computed through the stops. Separate relation collections hold the
 * links by id. The short names are aliases, so that code can walk up or down from a task without
 * knowing its level.
 */
import { observableArray, type PureComputed } from 'knockout';
import type { DateTime } from '../../../core/date';
import { Collection } from '../groupage/collection';
import { JobCollection } from '../groupage/jobCollection';
import { ProcessCollection, TransactionCollection, UnitCollection } from '../groupage/taskCollections';
import { JobStatus } from '../status/jobStatus';
import { BaseTask } from './baseTask';
import type { Relation } from './relation';
import { gather, relatives, withTask } from './relatives';

/** A consignment. */
export class Job extends BaseTask<JobStatus> {
  /** Whether the driver was reminded of the appointment. */
  appointmentShown = false;
  /**
   * Nothing in this class keeps the relations and the observable arrays in step: filling one does
   * not fill the other.
   */
  readonly transactionRelation = new Collection<Relation>();
  readonly transaction = observableArray(new TransactionCollection());
  readonly unitRelation = new Collection<Relation>();
  readonly unit = observableArray(new UnitCollection());

  static isJob = (task: { getLevel(): string }): task is Job => task.getLevel() === 'job';

  getType(): string {
    return 'job';
  }

  getLevel(): 'job' {
    return 'job';
  }

  createStatus(datetime?: DateTime | null, value?: string, orderState?: number): JobStatus {
    return new JobStatus(datetime, value, orderState, this);
  }

  override get parentRelation(): Collection<Relation> {
    return this.transactionRelation;
  }

  override get childRelation(): Collection<Relation> {
    return this.unitRelation;
  }

  get tra(): this['transaction'] {
    return this.transaction;
  }

  /**
   * `copyToSend` climbs from a task to its tour through the first element of `parent`, so the
   * order of the stops decides which ids are sent.
   */
  get parent(): this['transaction'] {
    return this.transaction;
  }

  get uni(): this['unit'] {
    return this.unit;
  }

  get child(): this['unit'] {
    return this.unit;
  }

  /**
   * Depends on the list of stops and on each stop's list of tours. If two stops belong to the same
   * tour, `gather` adds the tour once.
   */
  get process(): PureComputed<ProcessCollection> {
    return relatives(this, 'process', () =>
      gather(new ProcessCollection(), this.transaction(), (stop) => stop.process()),
    );
  }

  get pro(): PureComputed<ProcessCollection> {
    return this.process;
  }

  get job(): PureComputed<JobCollection> {
    return relatives(this, 'job', () => withTask(new JobCollection(), this));
  }

  /**
   * The copy starts without stops, packages and relations, because `copy` takes over only the
   * task's own values.
   */
  clone(): this {
    const copy = new Job() as this;
    this.copy(copy);
    return copy;
  }
}

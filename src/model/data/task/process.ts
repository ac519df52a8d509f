/*
 * Models the top level of the task tree. A tour holds its stops directly and computes the lower
 * levels step by step: consignments from the stops, then packages from the consignments. These
 * computed lists are made on first use and kept per tour by `relatives`. A clone gets the tour's
 * own values but none of its relatives.
 */
import { observableArray, type PureComputed } from 'knockout';
import type { DateTime } from '../../../core/date';
import { Collection } from '../groupage/collection';
import { JobCollection } from '../groupage/jobCollection';
import { ProcessCollection, TransactionCollection, UnitCollection } from '../groupage/taskCollections';
import type { TransactionMatch } from '../groupage/transactionMatch';
import { ProcessStatus } from '../status/processStatus';
import { BaseTask } from './baseTask';
import type { Relation } from './relation';
import { gather, relatives, withTask } from './relatives';

/** A tour. */
export class Process extends BaseTask<ProcessStatus> {
  /** Position of the tour in the order of all tours. */
  positionNo: number | null = null;
  /** Whether the back-end has opened a processing for the tour. */
  serverProcessingOpened: boolean | null = null;
  activeForTransfer: boolean | null = null;
  readonly transactionRelation = new Collection<Relation>();
  readonly transaction = observableArray(new TransactionCollection());
  /** The stops of the tour, grouped into containers. The driver sees the stops of one container as one stop. */
  readonly traMatchCon = observableArray<TransactionMatch>();

  static isProcess = (task: { getLevel(): string }): task is Process => task.getLevel() === 'pro';

  getType(): string {
    return 'process';
  }

  getLevel(): 'pro' {
    return 'pro';
  }

  createStatus(datetime?: DateTime | null, value?: string, orderState?: number): ProcessStatus {
    return new ProcessStatus(datetime, value, orderState, this);
  }

  /**
   * There is no override of `parentRelation` and no member `parent`, which ends every climb at the
   * tour. `copyToSend` therefore finds neither parent nor tour ids for a tour itself.
   */
  override get childRelation(): Collection<Relation> {
    return this.transactionRelation;
  }

  get tra(): this['transaction'] {
    return this.transaction;
  }

  get child(): this['transaction'] {
    return this.transaction;
  }

  /**
   * A consignment that is loaded at one stop and unloaded at another is in the lists of both, but
   * appears here once, at the place where it is found first.
   */
  get job(): PureComputed<JobCollection> {
    return relatives(this, 'job', () =>
      gather(new JobCollection(), this.transaction(), (stop) => stop.job()),
    );
  }

  /**
   * Reads the computed `job` list rather than the stops, so a change to a stop's consignments
   * reaches the packages as well.
   */
  get unit(): PureComputed<UnitCollection> {
    return relatives(this, 'unit', () => gather(new UnitCollection(), this.job(), (job) => job.unit()));
  }

  get uni(): PureComputed<UnitCollection> {
    return this.unit;
  }

  /**
   * Holds just this tour, so code can read `process()` on a task of any level without a special
   * case.
   */
  get process(): PureComputed<ProcessCollection> {
    return relatives(this, 'process', () => withTask(new ProcessCollection(), this));
  }

  get pro(): PureComputed<ProcessCollection> {
    return this.process;
  }

  clone(): this {
    const copy = new Process() as this;
    this.copy(copy);
    // `copy` knows only the members that all levels share. A new plain field of the tour has to be
    // added here, or clones lose it.
    const { positionNo, serverProcessingOpened, activeForTransfer } = this;
    return Object.assign(copy, { positionNo, serverProcessingOpened, activeForTransfer });
  }
}

/*
 * Models a stop, the level between tours and consignments. Tours and consignments are held
 * directly, and packages are computed through the consignments. Besides the observable status that
 * all tasks have, a stop has a signal that reports changes to listeners outside of Knockout. Both
 * ways of changing a stop, the `changed` setter and `cloneChanges`, have to dispatch it.
 */
import { observable, observableArray, type PureComputed } from 'knockout';
import type { DateTime } from '../../../core/date';
import { Signal } from '../../../core/signal';
import { appointmentTimeOfStop, compareTimes } from '../groupage/appointments';
import { Collection } from '../groupage/collection';
import { JobCollection } from '../groupage/jobCollection';
import { ProcessCollection, TransactionCollection, UnitCollection } from '../groupage/taskCollections';
import { TransactionStatus } from '../status/transactionStatus';
import { BaseTask } from './baseTask';
import type { Relation } from './relation';
import { gather, relatives, withTask } from './relatives';

/** When the vehicle is expected at a stop. Unknown times are unset. */
export interface EtaData {
  eta?: DateTime | null;
  etaMin?: DateTime | null;
  etaMax?: DateTime | null;
  arrivalType?: string;
  distance?: number | null;
  firstEta?: DateTime | null;
  firstEtaMin?: DateTime | null;
  firstEtaMax?: DateTime | null;
}

/** A stop of a tour. */
export class Transaction extends BaseTask<TransactionStatus> {
  positionNo: number | null = null;
  readonly palletsStorageRoomActive = observable<boolean | undefined>();
  etaData: EtaData | null = null;
  /** Whether the driver was reminded of the expected arrival. */
  etaShown = false;
  readonly sorted = observable<boolean | undefined>();
  /** Dispatched when the stop is marked as changed, or gets the status of another copy. */
  readonly changedEvent = new Signal<[stop: Transaction]>();
  readonly processRelation = new Collection<Relation>();
  readonly process = observableArray(new ProcessCollection());
  readonly jobRelation = new Collection<Relation>();
  readonly job = observableArray(new JobCollection());

  static isTransaction = (task: { getLevel(): string }): task is Transaction => task.getLevel() === 'tra';

  getType(): string {
    return 'transaction';
  }

  getLevel(): 'tra' {
    return 'tra';
  }

  createStatus(datetime?: DateTime | null, value?: string, orderState?: number): TransactionStatus {
    return new TransactionStatus(datetime, value, orderState, this);
  }

  /**
   * Needed although it only calls the base class: an accessor that is overridden with a setter
   * alone has no getter, and `changed` would read as undefined.
   */
  override get changed(): boolean {
    return super.changed;
  }

  override set changed(value: boolean) {
    if (value) {
      // Set before the dispatch, so that listeners already read `changed` as true. The base setter
      // comes last and notifies the subscribers of the current status, which therefore run after
      // the signal's listeners.
      this._changed = true;
      this.changedEvent.dispatch(this);
    }
    super.changed = value;
  }

  override get parentRelation(): Collection<Relation> {
    return this.processRelation;
  }

  override get childRelation(): Collection<Relation> {
    return this.jobRelation;
  }

  get pro(): this['process'] {
    return this.process;
  }

  get parent(): this['process'] {
    return this.process;
  }

  get child(): this['job'] {
    return this.job;
  }

  /**
   * A package that belongs to several consignments of the stop is listed once.
   */
  get unit(): PureComputed<UnitCollection> {
    return relatives(this, 'unit', () => gather(new UnitCollection(), this.job(), (job) => job.unit()));
  }

  get uni(): PureComputed<UnitCollection> {
    return this.unit;
  }

  get transaction(): PureComputed<TransactionCollection> {
    return relatives(this, 'transaction', () => withTask(new TransactionCollection(), this));
  }

  get tra(): PureComputed<TransactionCollection> {
    return this.transaction;
  }

  /**
   * Compares two stops by the time of `appointmentTimeOfStop`. Returns a positive number if the time of this stop is
   * earlier. A stop without such a time counts as the latest.
   */
  appointmentCompare(other: Transaction): number {
    return compareTimes(appointmentTimeOfStop(this), appointmentTimeOfStop(other));
  }

  override cloneChanges(source: Transaction): void {
    super.cloneChanges(source);
    // The base method writes `_changed` directly and so bypasses the setter above, which would
    // dispatch. Dispatching afterwards lets listeners see the new status and `changed` as false.
    this.changedEvent.dispatch(this);
  }

  /**
   * Does not dispatch `changedEvent`, and the copy has a signal of its own, so listeners of the
   * original hear nothing from the copy.
   */
  clone(): this {
    const copy = new Transaction() as this;
    this.copy(copy);
    // The values are passed on, not the observables, so that a later change to one stop leaves the
    // other alone.
    copy.palletsStorageRoomActive(this.palletsStorageRoomActive());
    copy.sorted(this.sorted());
    // `etaData` is copied by reference. Editing its members in place would change the original and
    // the clone; assigning a new object changes just one of them.
    const { positionNo, etaData, etaShown } = this;
    return Object.assign(copy, { positionNo, etaData, etaShown });
  }
}

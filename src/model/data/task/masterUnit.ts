import { observable, observableArray } from 'knockout';
import { UnitCollection } from '../groupage/taskCollections';
import { UnitStatus } from '../status/unitStatus';

/** A group of packages, which have the same master label (`masterRefIdLabel`). */
export class MasterUnit {
  _id = 0;
  /** The master label. Empty if the packages have none. */
  refId = '';
  readonly _currentStatus = observable(new UnitStatus());
  readonly unit = observableArray(new UnitCollection());
  // biome-ignore lint/suspicious/noExplicitAny: view models keep the display state in it
  meta?: any;

  getId(): number {
    return this._id;
  }

  equals(other: { _id: unknown }): boolean {
    return this._id === other._id;
  }

  getType(): string {
    return 'master';
  }

  getLevel(): 'master' {
    return 'master';
  }

  get currentStatus(): UnitStatus {
    return this._currentStatus();
  }

  set currentStatus(status: UnitStatus) {
    this._currentStatus(status);
  }

  get uni(): this['unit'] {
    return this.unit;
  }

  /** Clones the entry without its packages. */
  clone(): MasterUnit {
    const copy = Object.assign(new MasterUnit(), { _id: this._id, refId: this.refId });
    copy.currentStatus = this.currentStatus.clone();
    return copy;
  }
}

import type { Observable } from 'knockout';
import type { Meta, Status } from '../../masterData/checkCatalogue';
import type { CheckStatus } from '../../model/data/checkStatus';
import type { AnyCheck, CheckVm } from '../checkVm';
import { entriesOf, metaOf } from './checkTree';

type Flag = { [Name in keyof Meta]: Meta[Name] extends Observable<boolean> ? Name : never }[keyof Meta];

/** The result that the driver is filling in, and the entries of the check list that they have opened. */
export const activeEntry = {
  setData(result: AnyCheck, status?: CheckStatus): true {
    if (result !== this.data()) {
      this.activeData(undefined);
      this.data(result);
    }
    if (status) this.currentStatus(status);
    return true;
  },

  /**
   * Returns the entry with this name from a list of the result, or false. `list` is the name of the list. Lists in
   * observables are not searched.
   */
  getData(list?: string, name?: string): unknown {
    const entries = list && (this.data() as unknown as Record<string, unknown>)[list];
    return (Array.isArray(entries) && entries.find((entry) => entry.name === name)) || false;
  },

  setActiveEntry(entry: Status): true {
    const previous = this.activeData();
    this.previousActiveData(previous ?? entry);
    previous?.meta?.active(false);
    entry.meta?.active(true);
    this.activeData(entry);
    this.activeDataStack.push(entry);
    return true;
  },

  setParentData(entry: Status, marks?: boolean): void {
    this.parentData(entry);
    if (marks) entry.meta?.checked(true);
  },

  getCheckedItems(entry: Status, flag: Flag): Status[] {
    return entriesOf(entry).filter((item) => metaOf(item)[flag]());
  },

  getLastActiveData(): Status | undefined {
    return this.activeDataStack.pop();
  },

  setLastActiveData(entry: Status): void {
    this.activeDataStack.push(entry);
  },

  getFirstActiveData(keeps?: boolean): Status | undefined {
    return keeps ? this.activeDataStack[0] : this.activeDataStack.shift();
  },

  resetData(): void {
    this._current.putBack();
    this.activeDataStack = [];
    this.previousActiveData(undefined);
    this.activeData(undefined);
    this.currentStatus(undefined);
  },
} satisfies ThisType<CheckVm>;

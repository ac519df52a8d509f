import { applyMixin } from '../../core/applyMixin';
import { Container, Inject, Service } from '../../core/dependencyInjection';
import { Signal } from '../../core/signal';
import { MdSettings } from '../../masterData/mdSettings';
import { GroupageSet } from '../data/groupage/groupageSet';
import type { ChangedMap, Task } from '../data/groupage/taskTypes';
import type { TaskLevel } from '../data/taskLevel';
import { deleting } from './groupageCache/deleting';
import { ids } from './groupageCache/ids';
import { merging } from './groupageCache/merging';
import { queries } from './groupageCache/queries';
import { statusMoves } from './groupageCache/statusMoves';
import { values } from './groupageCache/values';

const operations = {
  ...deleting,
  ...ids,
  ...merging,
  ...statusMoves,
  ...queries,
  ...values,
};
type Operations = typeof operations;

export interface GroupageCache extends Operations {}

/**
 * All tours of the device in memory. Tasks are found by their `taskRefId`, and queries return copies. Screens subscribe
 * the sets that they work on: a status that is saved in one set is copied to the cache and to all other sets.
 */
@Service()
export class GroupageCache {
  @Inject(() => MdSettings) readonly mdSettings!: MdSettings;

  _data: GroupageSet;
  /**
   * Resolves when the stored tours are in memory. Changes that concern both memory and database wait for this promise.
   */
  reading?: Promise<unknown>;
  readonly _subscribedDataSets: GroupageSet[] = [];
  readonly _dataUpdateEvent = new Signal();
  readonly registerForDataUpdate = this._dataUpdateEvent.add;
  readonly unregisterForDataUpdate = this._dataUpdateEvent.remove;

  constructor() {
    Container.fillInjectionsOf(this);
    this._data = this._makeSet();
    this.mdSettings.addListener(() => {
      this._data.setTraMatchRule(this._getRule('transactionMatchRule.default'));
      this._data.setTraGroupRule(this._getRule('transactionGroupRule'));
    });
  }

  /** Replaces all tours. The set then belongs to the cache. */
  initialize(set: GroupageSet): void {
    set.changeAllIds('taskRefId');
    this._data = set;
    this.dispatchDataUpdate();
  }

  dispatchDataUpdate(): void {
    this._dataUpdateEvent.dispatch();
  }

  subscribeForChanges(set: GroupageSet): void {
    if (!this._subscribedDataSets.includes(set)) this._subscribedDataSets.push(set);
  }

  unsubscribeForChanges(set: GroupageSet): void {
    const index = this._subscribedDataSets.indexOf(set);
    if (index >= 0) this._subscribedDataSets.splice(index, 1);
  }

  getSubscribedDataSets(): GroupageSet[] {
    return this._subscribedDataSets;
  }

  /**
   * Copies the current statuses to the cache and to all subscribed sets, except for `sender`, which already has them.
   */
  cloneChanges(changed: ChangedMap, sender?: GroupageSet | null): void {
    for (const set of [this._data, ...this._subscribedDataSets])
      if (set !== sender) set.cloneChanges(changed);
  }

  /** Makes an empty set with the rules of the settings. */
  _makeSet(): GroupageSet {
    return new GroupageSet(
      this._getRule('transactionMatchRule.default'),
      this._getRule('transactionGroupRule'),
    );
  }

  /** Returns the task in the cache and its copies in the subscribed sets. */
  _findCopies(level: TaskLevel, taskRefId: string): Task[] {
    const found: Task[] = [];
    for (const set of [this._data, ...this._subscribedDataSets]) {
      const task = set.getIdMap()[level][taskRefId];
      if (task) found.push(task);
    }
    return found;
  }

  private _getRule(name: 'transactionMatchRule.default' | 'transactionGroupRule'): string {
    return this.mdSettings.getSettings(`core.groupage.${name}`);
  }
}

applyMixin(GroupageCache.prototype, operations);

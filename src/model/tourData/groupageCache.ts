import { Container, Inject, Service } from '../../core/dependencyInjection';
import { joinMembers } from '../../core/joinMembers';
import { Signal } from '../../core/signal';
import { MdSettings } from '../../masterData/mdSettings';
import { GroupageSet } from '../data/groupage/groupageSet';
import type { ChangedMap, Task } from '../data/groupage/tasks';
import type { TaskLevel } from '../data/taskLevel';
import { deleting } from './groupageCache/deleting';
import { ids } from './groupageCache/ids';
import { merging } from './groupageCache/merging';
import { processings } from './groupageCache/processings';
import { queries } from './groupageCache/queries';
import { values } from './groupageCache/values';

const operations = {
  ...deleting,
  ...ids,
  ...merging,
  ...processings,
  ...queries,
  ...values,
};
type Operations = typeof operations;

export interface GroupageCache extends Operations {}

/**
 * All tours of the device, keyed by `taskRefId`. Who asks gets copies. Screens subscribe the sets that they work on:
 * what is saved on one of them reaches the cache and all the others.
 */
@Service()
export class GroupageCache {
  @Inject(() => MdSettings) readonly mdSettings!: MdSettings;

  _data: GroupageSet;
  /** Ends when the stored tours are here. What changes both waits for that. */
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

  /** The set becomes the cache's own. */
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

  /** The cache and all subscribed sets but the sender take over the current statuses. */
  cloneChanges(changed: ChangedMap, sender?: GroupageSet | null): void {
    for (const set of [this._data, ...this._subscribedDataSets])
      if (set !== sender) set.cloneChanges(changed);
  }

  /** An empty set with the rules that are in effect. */
  _makeSet(): GroupageSet {
    return new GroupageSet(
      this._getRule('transactionMatchRule.default'),
      this._getRule('transactionGroupRule'),
    );
  }

  /** The task in the cache and in the subscribed sets, as far as they hold it. */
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

joinMembers(GroupageCache.prototype, operations);

import { observableArray } from 'knockout';
import type { Process } from '../task/process';
import type { Transaction } from '../task/transaction';
import type { GroupageSet } from './groupageSet';
import type { MatchContainers } from './matching';
import { compileRule, matchesRule, type Rule } from './rule';
import { ProcessCollection, TransactionCollection } from './taskCollections';
import { makeList, type TaskList } from './taskTypes';
import type { TransactionMatch } from './transactionMatch';

/**
 * A group of stops, with the tours of these stops. It may contain several containers, which are the stops that the
 * driver sees as one stop.
 */
export interface TransactionGroup {
  pro: TaskList<ProcessCollection>;
  tra: TaskList<TransactionCollection>;
  traMatchCon: MatchContainers;
}

const firstTour = (stop: Transaction): Process | undefined => stop.process.peek()[0];

function join({ pro, tra }: TransactionGroup, stop: Transaction): void {
  const tour = firstTour(stop);
  if (tour && !pro.peek().includes(tour)) pro.push(tour);
  tra.push(stop);
}

const makeGroup = (): TransactionGroup => ({
  pro: makeList(new ProcessCollection()),
  tra: makeList(new TransactionCollection()),
  traMatchCon: observableArray<TransactionMatch>(),
});

/**
 * Puts stops into groups. A stop joins the first group whose first stop it matches. Without a rule, there are no
 * groups.
 */
export const grouping = {
  /**
   * @param rule a function, or an expression in which `traA` is the stop for which a group is searched, and `traB` is
   * the first stop of a group
   */
  setTraGroupRule(rule?: Rule): void {
    this.traGroupRule = compileRule(rule, ['traA', 'traB'], this.errorHandler);
    this.recreateTransactionGroups();
  },

  recreateTransactionGroups(): void {
    const groups: TransactionGroup[] = [];
    for (const stop of this.traGroupRule ? this.transaction.peek() : []) {
      let group = this._findGroup(groups, stop);
      if (!group) {
        group = makeGroup();
        groups.push(group);
      }
      join(group, stop);
    }
    for (const group of groups) {
      group.traMatchCon(this._placeAll([], group.tra.peek()));
      this._announceGroup(group);
    }
    if (groups.length > 0 || this.traGroups.peek().length > 0) this.traGroups(groups);
  },

  addTransactionToGroupContainer(transaction: Transaction): void {
    if (!this.traGroupRule) return;
    const found = this._findGroup(this.traGroups.peek(), transaction);
    const group = found ?? makeGroup();
    join(group, transaction);
    this.addTransactionToMatchContainer(group.traMatchCon, transaction);
    if (!found) {
      this._announceGroup(group);
      this.traGroups.push(group);
    }
    if (this.sortCriterias?.sortLevel === 'tra') this.sortTraGroups();
  },

  removeTransactionFromGroupContainer(transaction: Transaction): void {
    const group = this._groupOf(transaction);
    if (!group) return;
    if (group.tra.peek().length === 1) {
      this.traGroups.remove(group);
      return;
    }
    group.tra.remove(transaction);
    this.removeTransactionFromMatchContainer(group.traMatchCon, transaction);
    const tour = firstTour(transaction);
    if (tour && !group.tra.peek().some((stop) => firstTour(stop) === tour)) group.pro.remove(tour);
  },

  /** Moves a stop to the group that it matches now. */
  checkTransactionGroup(transaction: Transaction, addIfMissing = false): void {
    if (!this.traGroupRule) return;
    const group = this._groupOf(transaction);
    if (!group) {
      if (addIfMissing) this.addTransactionToGroupContainer(transaction);
      return;
    }
    const [first, second] = group.tra.peek();
    const other = first === transaction ? second : first;
    const isInPlace = other
      ? matchesRule(this.traGroupRule, transaction, other, this.errorHandler)
      : !this._findGroup(this.traGroups.peek(), transaction, group);
    if (isInPlace) return;
    this.removeTransactionFromGroupContainer(transaction);
    this.addTransactionToGroupContainer(transaction);
  },

  _announceGroup(group: TransactionGroup): void {
    this.beforeChangeEvent.dispatch({ type: 'add', itemType: 'transactionGroup', item: group });
  },

  _groupOf(transaction: Transaction): TransactionGroup | undefined {
    return this.traGroups.peek().find(({ tra }) => tra.peek().includes(transaction));
  },

  _findGroup(
    groups: readonly TransactionGroup[],
    transaction: Transaction,
    skipped?: TransactionGroup,
  ): TransactionGroup | undefined {
    const isMatch = (group: TransactionGroup) =>
      matchesRule(this.traGroupRule, transaction, group.tra.peek()[0], this.errorHandler);
    return groups.find((group) => group !== skipped && isMatch(group));
  },
} satisfies ThisType<GroupageSet>;

import type { ObservableArray } from 'knockout';
import type { Transaction } from '../task/transaction';
import type { GroupageSet } from './groupageSet';
import { compileRule, matchesRule, type Rule } from './rule';
import { TransactionMatch } from './transactionMatch';

export type MatchContainers = ObservableArray<TransactionMatch>;

/** Milliseconds without further changes after which changed stops are put into containers and groups again. */
const QUIET_TIME = 1000;

export interface FoundMatch {
  match: TransactionMatch;
  matchIndex: number;
}

/**
 * Returns a new container with the given stops and the display state of the old one. A container that may be on a
 * screen is replaced in this way instead of changed.
 */
function renew({ meta }: TransactionMatch, stops: Iterable<Transaction>): TransactionMatch {
  const container = new TransactionMatch();
  for (const stop of stops) container.push(stop);
  if (meta !== undefined) container.meta = meta;
  return container;
}

const isSame = (a: readonly unknown[], b: readonly unknown[]): boolean =>
  a.length === b.length && a.every((element, index) => element === b[index]);

/** Returns the containers without the stops that `isKept` rejects. A container that loses no stop is not replaced. */
function keepStops(
  containers: readonly TransactionMatch[],
  isKept: (stop: Transaction) => boolean,
): TransactionMatch[] {
  const kept: TransactionMatch[] = [];
  for (const match of containers) {
    const stops = match.filter(isKept);
    if (stops.length > 0) kept.push(stops.length === match.length ? match : renew(match, stops));
  }
  return kept;
}

/** Replaces the containers of a list. Listeners are only notified if there is a difference. */
function replaceAll(containers: MatchContainers, next: TransactionMatch[]): void {
  if (!isSame(containers.peek(), next)) containers(next);
}

/**
 * Puts stops that the driver sees as one stop into the same container. The whole set has containers, and so does each
 * tour. A stop joins the first container whose first stop it matches.
 */
export const matching = {
  /**
   * @param rule a function, or an expression in which `item` is the stop for which a container is searched, and
   * `matchTo` is the first stop of a container
   */
  setTraMatchRule(rule?: Rule): void {
    this.traMatchRule = compileRule(rule, ['item', 'matchTo'], this.errorHandler);
    this.recreateTransactionMatch();
  },

  matchesTransaction(item: Transaction, matchTo: Transaction): boolean {
    return matchesRule(this.traMatchRule, item, matchTo, this.errorHandler);
  },

  findTransactionMatch(
    containers: MatchContainers,
    transaction: Transaction,
    skippedIndex = -1,
  ): FoundMatch | undefined {
    return this._findMatch(containers.peek(), transaction, skippedIndex);
  },

  findTransactionInMatchContainer(
    containers: MatchContainers,
    transaction: Transaction,
  ): (FoundMatch & { itemIndex: number }) | undefined {
    for (const [matchIndex, match] of containers.peek().entries()) {
      const itemIndex = match.indexOf(transaction);
      if (itemIndex >= 0) return { match, matchIndex, itemIndex };
    }
    return undefined;
  },

  /** @param index where a new container is inserted if the stop matches no existing one; by default at the end */
  addTransactionToMatchContainer(
    containers: MatchContainers,
    transaction: Transaction,
    index?: number,
  ): void {
    const found = this.findTransactionMatch(containers, transaction);
    if (found) containers.splice(found.matchIndex, 1, renew(found.match, [...found.match, transaction]));
    else containers.splice(index ?? containers.peek().length, 0, this._makeMatch(transaction));
  },

  removeTransactionFromMatchContainer(containers: MatchContainers, transaction: Transaction): void {
    this._removeMatches(containers, new Set([transaction]));
  },

  /** Moves a changed stop to the container that it matches now. */
  checkTransactionMatch(containers: MatchContainers, transaction: Transaction): void {
    const found = this.traMatchRule && this.findTransactionInMatchContainer(containers, transaction);
    if (!found) return;
    const { match, matchIndex } = found;
    if (match.length > 1) {
      if (this.matchesTransaction(transaction, match[match[0] === transaction ? 1 : 0]!)) return;
      this.removeTransactionFromMatchContainer(containers, transaction);
      this.addTransactionToMatchContainer(containers, transaction, matchIndex + 1);
      return;
    }
    const other = this.findTransactionMatch(containers, transaction, matchIndex);
    if (!other) return;
    containers.splice(other.matchIndex, 1, renew(other.match, [...other.match, transaction]));
    containers.splice(matchIndex, 1);
  },

  /** Puts all stops into containers again. Containers that have the same stops as before are not replaced. */
  recreateTransactionMatch(): void {
    const ofTours = new Map<unknown, Transaction[]>();
    const stops = this.transaction.peek();
    for (const stop of stops) {
      const [tour] = stop.process.peek();
      if (!tour) continue;
      const ofTour = ofTours.get(tour);
      if (ofTour) ofTour.push(stop);
      else ofTours.set(tour, [stop]);
    }
    this._rebuildContainers(this.traMatchCon, stops);
    for (const tour of this.process.peek())
      this._rebuildContainers(tour.traMatchCon, ofTours.get(tour) ?? []);
  },

  /**
   * Puts new stops into containers, and removes stops that have left the set. All other stops stay in their containers.
   */
  updateTransactionMatch(): void {
    this._updateContainers(this.traMatchCon, this.transaction.peek());
    for (const tour of this.process.peek()) this._updateContainers(tour.traMatchCon, tour.transaction.peek());
  },

  onTransactionChanged(transaction: Transaction): void {
    this.changedTransactionQueue.push(transaction);
    this._recheckChangesLater();
  },

  _recheckChangesLater(): void {
    clearTimeout(this._recheckTimer);
    this._recheckTimer = setTimeout(() => this.processChangedTransactions(), QUIET_TIME);
  },

  processChangedTransactions(): void {
    const isRematching = this.traMatchRule && !this._isFastMatching();
    const checks = Object.values(this.checkRemoval.tra ?? {});
    const unsaved = checks.length > 0 ? this._findUnsaved() : new Set();
    for (const transaction of new Set(this.changedTransactionQueue.splice(0))) {
      if (checks.some(({ func, params }) => func(transaction, params))) {
        // The stop is removed later, when everything that the driver has entered there is saved.
        if (unsaved.has(transaction)) this.changedTransactionQueue.push(transaction);
        else this.removeItemIncludingChilds(transaction);
      }
      if (isRematching) {
        const [tour] = transaction.process.peek();
        for (const containers of [this.traMatchCon, tour?.traMatchCon])
          if (containers) this.checkTransactionMatch(containers, transaction);
      }
      this.checkTransactionGroup(transaction);
    }
  },

  /** Groups the stops and packages of the set. Must be called after all tasks have been added. */
  finalizeInsert(): void {
    if (!this.traMatchRule || this._isFastMatching()) this.updateTransactionMatch();
    else this.recreateTransactionMatch();
    this.recreateMasterRefCon();
    for (const transaction of this.transaction.peek()) this.checkTransactionGroup(transaction, true);
  },

  _isFastMatching(): boolean {
    return this.mdSettings.getSettings('core.groupage.transactionMatchRule.fastMatching');
  },

  _findMatch(
    containers: readonly TransactionMatch[],
    transaction: Transaction,
    skippedIndex = -1,
  ): FoundMatch | undefined {
    if (!this.traMatchRule) return undefined;
    const matchIndex = containers.findIndex(
      (match, index) => index !== skippedIndex && this.matchesTransaction(transaction, match[0]!),
    );
    return matchIndex < 0 ? undefined : { match: containers[matchIndex]!, matchIndex };
  },

  _makeMatch(transaction: Transaction): TransactionMatch {
    const match = new TransactionMatch();
    match.push(transaction);
    this.beforeChangeEvent.dispatch({ type: 'add', itemType: 'traMatch', item: match });
    return match;
  },

  /** Puts stops into the containers. Containers in `seen` may be on a screen, so they are replaced, not changed. */
  _placeAll(
    containers: TransactionMatch[],
    transactions: Iterable<Transaction>,
    seen: ReadonlySet<TransactionMatch> = new Set(),
  ): TransactionMatch[] {
    for (const transaction of transactions) {
      const found = this._findMatch(containers, transaction);
      if (!found) containers.push(this._makeMatch(transaction));
      else if (seen.has(found.match))
        containers[found.matchIndex] = renew(found.match, [...found.match, transaction]);
      else found.match.push(transaction);
    }
    return containers;
  },

  _removeMatches(containers: MatchContainers, gone: ReadonlySet<unknown>): void {
    replaceAll(
      containers,
      keepStops(containers.peek(), (stop) => !gone.has(stop)),
    );
  },

  _rebuildContainers(containers: MatchContainers, transactions: readonly Transaction[]): void {
    const current = new Map(containers.peek().map((match) => [match[0], match]));
    const next = this._placeAll([], transactions).map((match) => {
      const held = current.get(match[0]);
      return held && isSame(held, match) ? held : match;
    });
    replaceAll(containers, next);
  },

  _updateContainers(containers: MatchContainers, transactions: readonly Transaction[]): void {
    const missing = new Set(transactions);
    const seen = new Set(containers.peek());
    const kept = keepStops(containers.peek(), (stop) => missing.delete(stop));
    replaceAll(containers, this._placeAll(kept, missing, seen));
    if (this.sortCriterias?.sortLevel === 'tra') this.sortTraMatchCon(containers);
  },
} satisfies ThisType<GroupageSet>;

import { TransactionCollection } from './taskCollections';

/** Stops that are shown as one; the first stands for all. */
export class TransactionMatch extends TransactionCollection {
  // biome-ignore lint/suspicious/noExplicitAny: view models keep the display state in it
  meta?: any;

  static isTransactionMatch = (item: { getType(): string }): item is TransactionMatch =>
    item.getType() === 'traMatch';

  getType(): string {
    return 'traMatch';
  }
}

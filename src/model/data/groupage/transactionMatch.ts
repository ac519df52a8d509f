import { TransactionCollection } from './taskCollections';

/** A container with the stops that the driver sees as one stop. The first of them represents all. */
export class TransactionMatch extends TransactionCollection {
  // biome-ignore lint/suspicious/noExplicitAny: view models keep the display state in it
  meta?: any;

  static isTransactionMatch = (item: { getType(): string }): item is TransactionMatch =>
    item.getType() === 'traMatch';

  getType(): string {
    return 'traMatch';
  }
}

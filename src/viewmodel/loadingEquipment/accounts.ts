import { moment } from '../../core/date';
import { evaluateSetting } from '../../core/settingsExpression';
import type { PackingAccountTransactionHost } from '../../model/data/packingAccountTransactionHost';
import type { LoadingEquipmentVm } from '../loadingEquipmentVm';

/** The numbers of load carriers of one kind that the branch has received and given away. */
export interface TransactionCounter {
  incoming: number;
  outgoing: number;
  supplier: string;
}

interface BookedPacking {
  packingNo: string;
  amount: number;
}

/** The settings that determine which bookings are shown, and how. */
interface AccountRequest {
  filterFunctionForAccountData: string;
  /** Whether bookings with the same `uniqueJobsCriteria` are shown as one. */
  buildUniqueJobs?: boolean;
  uniqueJobsCriteria?: string;
  removeNegativeAmountData?: boolean;
}

const packingOf = ({ packingNo, amount }: PackingAccountTransactionHost): BookedPacking => ({
  packingNo,
  amount,
});

/** Former bookings. */
export const accounts = {
  /** Shows the bookings that this device has made today. */
  async getTransactionForDevice(): Promise<void> {
    const now = moment();
    const today = now.clone().startOf('day');
    this._showDone(await this.model.requestPackingAccountTransactionsFromDevice(today, now));
  },

  async getAccountTransaction(filter: object): Promise<void> {
    this._showDone(await this.model.requestPackingAccountTransactions(filter));
  },

  _showDone(transactions: PackingAccountTransactionHost[]): void {
    this.doneTransactions(transactions);
    this.countDoneTransactions();
  },

  countDoneTransactions(): void {
    const counters: Record<string, TransactionCounter> = {};
    for (const { packingNo, amount, destinationAccount } of this.doneTransactions()) {
      counters[packingNo] ??= { incoming: 0, outgoing: 0, supplier: '' };
      counters[packingNo][destinationAccount.branch ? 'incoming' : 'outgoing'] += amount;
    }
    this.counterTransactions(counters);
  },

  prepareAccountData({ request }: { request: AccountRequest }): PackingAccountTransactionHost[] {
    const { filterFunctionForAccountData, uniqueJobsCriteria, buildUniqueJobs, removeNegativeAmountData } =
      request;
    const evaluate = (name: keyof AccountRequest, text: string, inputs: object, fallback: unknown) => {
      const reader = {
        tags: ['application'],
        module: 'viewmodel/loadingEquipmentVm',
        functionName: 'prepareAccountData',
        fault: `request.${name} Syntax: `,
      };
      return evaluateSetting(text, { self: this, ...inputs }, reader, fallback);
    };
    let items: PackingAccountTransactionHost[] = [];
    for (const item of this.doneTransactions())
      if (evaluate('filterFunctionForAccountData', filterFunctionForAccountData, { item, items }, false))
        items.push(item);

    if (buildUniqueJobs) {
      const keyOf = (booking: PackingAccountTransactionHost): string =>
        uniqueJobsCriteria ? evaluate('uniqueJobsCriteria', uniqueJobsCriteria, { booking }, '') : '';
      const groups = groupBookings(items, keyOf);
      if (groups.length > 0) items = groups;
    } else for (const item of items) item.packing = [packingOf(item)];
    return removeNegativeAmountData ? items.filter(({ amount }) => amount > 0) : items;
  },
} satisfies ThisType<LoadingEquipmentVm>;

/**
 * Combines the bookings of each group: returns the first one, with the packing of all. Groups whose key is a number
 * come first, because JavaScript lists such members of an object first.
 */
function groupBookings(
  bookings: readonly PackingAccountTransactionHost[],
  keyOf: (booking: PackingAccountTransactionHost) => string,
): PackingAccountTransactionHost[] {
  const groups: Record<string, PackingAccountTransactionHost> = Object.create(null);
  for (const booking of bookings) {
    const key = keyOf(booking);
    if (!key) continue;
    if (!groups[key]) {
      groups[key] = booking;
      booking.packing = [];
    }
    const packing = groups[key].packing as BookedPacking[];
    const sum = packing.find(({ packingNo }) => packingNo === booking.packingNo);
    if (sum) sum.amount += booking.amount;
    else packing.push(packingOf(booking));
  }
  return Object.values(groups);
}

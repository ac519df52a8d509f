import { formatPayment, switchSign } from '../../core/numbers';
import type { GroupageModule } from './groupageEx';
import type { Item } from './items';

/** What is used of the payments of a module. */
interface PaymentSums {
  readonly paymentCount: Record<string, unknown>;
  getPaymentForJobs(source: 'currentStatus' | 'target', task: Item): unknown;
  showPaymentInformation(recType: string, task: Item): boolean;
}

const paymentOf = (self: GroupageModule) => self.payment as unknown as PaymentSums;

/** What is to be paid, and the lists that pages offer for load carriers. */
export const payments = {
  getDifferenceReasonCodes(): unknown[] {
    return this.groupage.getDifferenceReasonCodes();
  },

  getPackingStatusList(): unknown[] {
    return this.groupage.getPackingStatusList();
  },

  /** Sums up by currency. */
  getPaymentForJobs(source: 'currentStatus' | 'target', task: Item): true {
    const payment = paymentOf(this);
    payment.getPaymentForJobs(source, task);
    this.paymentCount = { ...payment.paymentCount };
    return true;
  },

  showPaymentInformation(recType: string, task: Item): boolean {
    return paymentOf(this).showPaymentInformation(recType, task);
  },

  parsePayment: (amount: number | string): number => formatPayment(amount),

  switchSign(value: unknown): void {
    switchSign(value);
  },
} satisfies ThisType<GroupageModule>;

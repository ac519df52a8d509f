import { formatPayment, switchSign } from '../../core/numbers';
import type { GroupageModule } from './groupageEx';
import type { Item } from './items';

/** Payments, and the lists that pages offer for load carriers. */
export const payments = {
  getDifferenceReasonCodes(): unknown[] {
    return this.groupage.getDifferenceReasonCodes();
  },

  getPackingStatusList(): unknown[] {
    return this.groupage.getPackingStatusList();
  },

  /** Sums up the payments by currency. */
  getPaymentForJobs(source: 'currentStatus' | 'target', task: Item): true {
    const { payment } = this;
    payment.getPaymentForJobs(source, task);
    this.paymentCount = { ...payment.paymentCount };
    return true;
  },

  showPaymentInformation(recType: string, task: Item): boolean {
    return this.payment.showPaymentInformation(recType, task);
  },

  parsePayment: (amount: number | string): number => formatPayment(amount),

  switchSign(value: unknown): void {
    switchSign(value);
  },
} satisfies ThisType<GroupageModule>;

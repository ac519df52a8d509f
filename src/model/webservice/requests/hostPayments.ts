import { writtenValue } from '../../../core/defineProps';
import { isTruthy, keep } from '../../../core/fields';
import type { HostRecord } from '../../../core/objectSerializer';
import type { Payment } from '../../data/payment';

/** Returns payments. Unknown times are sent as null. */
export const hostPayments = (payments?: readonly Payment[] | null): HostRecord[] =>
  (payments ?? []).map((payment) => ({
    RecType: payment.recType,
    Value: payment.value,
    Currency: payment.currency,
    ...keep(isTruthy, { ReceiptNo: payment.receiptNo, InvoiceNo: payment.invoiceNo, Method: payment.method }),
    InvoiceDate: payment.invoiceDate?.toISOString(),
    DateTime: writtenValue(payment, 'datetime')?.toISOString() ?? null,
  }));

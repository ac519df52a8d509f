import { type Observable, observableArray } from 'knockout';
import type { DateTime } from '../core/date';
import { formatPayment } from '../core/numbers';
import { evaluateSetting } from '../core/settingsExpression';
import type { ParentTask } from '../model/data/groupage/taskTypes';
import { Payment } from '../model/data/payment';
import type { JobStatus } from '../model/data/status/jobStatus';
import type { PaymentSignature } from '../model/data/status/paymentSignature';
import type { Job } from '../model/data/task/job';
import {
  type PaymentCell,
  type PaymentRow,
  type PaymentTotal,
  pairPayments,
  sumPlanned,
  totalPayments,
} from './payment/paymentRows';

/** The two statuses of a consignment with payments: the planned ones, and those that the driver has entered. */
type PaymentLevel = 'target' | 'currentStatus';

/** A data set, or a task with its relatives. */
interface PaymentSource {
  job(): Iterable<Job>;
}

/** The members of the module's view model that payments use. */
export interface PaymentParent {
  // biome-ignore lint/suspicious/noExplicitAny: the operations know what the settings of their modules hold
  readonly settings: Observable<any>;
  // biome-ignore lint/suspicious/noExplicitAny: the reader knows the setting
  getSettings(path: string): any;
}

/** The money that a driver collects for consignments. Pages and settings use its members by name. */
export class PaymentVm {
  /** The payments of the first consignment, and the row in which the driver enters the total of all. */
  readonly payment = observableArray<PaymentRow>();
  /** The totals by currency. */
  paymentCount: Record<string, PaymentTotal> = {};

  constructor(readonly baseVm: PaymentParent) {}

  destroy(): void {}

  /** Shows the payments of the first consignment, and the totals of all. */
  getPaymentFromJob(level: PaymentLevel, data: PaymentSource): boolean {
    const [first, ...others] = data.job();
    const { editPayment, prefilledTotal } = this.baseVm.settings() ?? {};
    const read = ({ target, currentStatus }: Job) =>
      pairPayments(target.payment, currentStatus.payment, !!editPayment);
    this.payment(read(first!));
    if (!this.isEachSaved()) this.addEditPayment(others, read);
    this.getPaymentForJobs(level, data);
    if (prefilledTotal && editPayment) this.inheritPayment();
    return true;
  }

  getPaymentForJobs(level: PaymentLevel, data: PaymentSource): boolean {
    const isEntered = level === 'currentStatus';
    const recTypes = isEntered && this.isEdited() ? ['TOTAL'] : this.getUseRecTypesFromSettings();
    const statuses = Array.from(data.job(), (job) => job[level]);
    const payments: Payment[] = [];
    for (const recType of recTypes)
      for (const status of statuses) {
        const payment = status.getPayment(recType);
        if (payment) payments.push(payment);
      }
    const totals = totalPayments(payments);
    if (isEntered && Object.keys(totals).length === 0) return this.getPaymentForJobs('target', data);
    this.paymentCount = totals;
    return true;
  }

  /** Returns the types of payment that are collected. */
  getUseRecTypesFromSettings(): string[] {
    return this.readList('useRecType', 'getUseRecTypeFromSettings');
  }

  /** Returns the types of payment that the driver enters. */
  getEditRecTypesFromSettings(): string[] {
    return this.readList('editRecType', 'getEditRecTypesFromSettings');
  }

  /** Whether each payment is saved separately, instead of the total. */
  generateSinglePosition(): boolean {
    return this.evaluate('generateSinglePositions', 'generateSinglePosition', false);
  }

  getPaymentByRecType(recType: string): PaymentRow | false;
  getPaymentByRecType(recType: string, column: number): PaymentCell | false;
  getPaymentByRecType(recType: string, column?: number): PaymentRow | PaymentCell | false {
    return this.getUseRecTypesFromSettings().includes(recType) && this.findPayment([recType], column);
  }

  /** Returns the row, or a cell of the row, in which the driver enters an amount. Returns false if there is none. */
  getEditPayment(): PaymentRow | false;
  getEditPayment(column: number): PaymentCell | false;
  getEditPayment(column?: number): PaymentRow | PaymentCell | false {
    return this.findPayment(this.getEditRecTypesFromSettings(), column);
  }

  /**
   * Returns the amount that is going to be reported, in the currency of the row to edit. A card terminal is asked for
   * this amount.
   */
  getEditPaymentValue(): number {
    const row = this.getEditPayment();
    return this.isEachSaved()
      ? sumPlanned(this.findCollected())
      : this.getCollectedAmount(row ? row[0].currency() : '');
  }

  /** Whether the driver has entered enough to continue. */
  checkPaymentNext(): boolean {
    const { editPayment, editOnlyExactValueAllowed } = this.baseVm.settings() ?? {};
    if (!editPayment) return true;
    const entered = this.getEditPayment(1);
    if (!entered) return false;
    const value = formatPayment(entered.value());
    if (!editOnlyExactValueAllowed && value > 0) return true;
    return value === this.paymentCount[entered.currency()]?.value;
  }

  savePaymentToJob(
    job: Job,
    recType: string,
    method: string,
    currency: string,
    receiptNo: string,
    datetime: DateTime,
    immediatePayer?: PaymentSignature | null,
  ): boolean {
    const make = (recType: string, value: number) =>
      Object.assign(new Payment(), { recType, value, method, currency, receiptNo, datetime });
    const status: JobStatus = job.currentStatus;
    if (this.isEachSaved())
      status.payment = this.findCollected().map(([planned]) =>
        make(planned.recType, formatPayment(planned.value())),
      );
    else {
      if (!this.isEdited()) this.inheritPayment();
      status.payment = [make(recType, this.getCollectedAmount(currency))];
    }
    if (immediatePayer) status.immediatePayer = immediatePayer;
    job.changed = true;
    return true;
  }

  /** Enters the total as the amount to collect. Returns false if there is none. */
  inheritPayment(): number | false {
    const row = this.getEditPayment();
    const total = row && this.paymentCount[row[0].currency()];
    if (!total) return false;
    row[1].value(total.value);
    return total.value;
  }

  showPaymentInformation(recType: string, item: ParentTask): boolean {
    return !!(item.target as JobStatus).getPayment?.(recType);
  }

  formatPayment(value: unknown, toText = false): number | string {
    return formatPayment(value, toText);
  }

  private isEdited(): boolean {
    return !!this.baseVm.getSettings('jobPayment.editPayment');
  }

  /** Whether the payments of each consignment are saved, instead of the total of all. */
  private isEachSaved(): boolean {
    return !this.isEdited() && this.generateSinglePosition() && this.getUseRecTypesFromSettings().length > 0;
  }

  /**
   * Adds the row in which the driver enters the total, unless the first consignment already has such a row. The row
   * then comes from one of the other consignments.
   */
  private addEditPayment(jobs: readonly Job[], read: (job: Job) => PaymentRow[]): void {
    if (this.getEditPayment()) return;
    const recTypes = this.getEditRecTypesFromSettings();
    const rows = ([] as PaymentRow[]).concat(...jobs.map(read));
    const row = rows.find(([planned]) => recTypes.includes(planned.recType));
    if (row) this.payment.push(row);
  }

  private getCollectedAmount(currency: string): number {
    const entered = this.isEdited() && this.getEditPayment(1);
    if (entered) return formatPayment(entered.value()) || 0;
    const row = this.getEditPayment();
    const total = (row && this.paymentCount[row[0].currency()]) || this.paymentCount[currency];
    return total?.value ?? 0;
  }

  private findPayment(recTypes: string[], column?: number): PaymentRow | PaymentCell | false {
    const row = this.payment().find((row) => recTypes.includes(row[column ?? 0]!.recType));
    return (row && (column === undefined ? row : row[column])) ?? false;
  }

  private findCollected(): PaymentRow[] {
    const recTypes = this.getUseRecTypesFromSettings();
    return this.payment().filter(([planned]) => recTypes.includes(planned.recType));
  }

  private readList(name: string, functionName: string): string[] {
    const list = this.evaluate(name, functionName, []);
    return Array.isArray(list) ? list : [];
  }

  private evaluate(name: string, functionName: string, fallback: unknown) {
    const text = this.baseVm.getSettings(`jobPayment.${name}`);
    const reader = {
      tags: 'application',
      module: 'viewmodel/paymentVm',
      functionName,
      fault: `${name} Syntax: `,
    };
    return text ? evaluateSetting(text, { self: this.baseVm }, reader, fallback) : fallback;
  }
}

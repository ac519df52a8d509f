/*
 * Gives the task lists of three levels their own element types; their methods come from
 * `TaskCollection`, and only the unit list adds one, which reads custom references from its units.
 */
import type { Process } from '../task/process';
import type { Transaction } from '../task/transaction';
import type { Unit } from '../task/unit';
import { customReferences } from './customReferences';
import { TaskCollection } from './taskCollection';

export class ProcessCollection extends TaskCollection<Process> {}

export class TransactionCollection extends TaskCollection<Transaction> {}

export class UnitCollection extends TaskCollection<Unit> {
  getCustomReferenceByRecType(recType: string, scannedOnly?: boolean): string[] {
    return customReferences(this, recType, scannedOnly);
  }
}

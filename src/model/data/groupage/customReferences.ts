import { gather } from '../task/relatives';

interface Referred {
  target: { getCustomerRefId(recType: string, scannedOnly?: boolean): string[] };
}

/** Returns the customer references of this kind from the targets of all tasks, each once. */
export const customReferences = (
  tasks: readonly Referred[],
  recType: string,
  scannedOnly?: boolean,
): string[] => gather([], tasks, (task) => task.target.getCustomerRefId(recType, scannedOnly));

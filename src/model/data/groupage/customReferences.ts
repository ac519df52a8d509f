import { gather } from '../task/relatives';

interface Referred {
  target: { getCustomerRefId(recType: string, scannedOnly?: boolean): string[] };
}

/** The references that the back-end gave, each once. */
export const customReferences = (
  tasks: readonly Referred[],
  recType: string,
  scannedOnly?: boolean,
): string[] => gather([], tasks, (task) => task.target.getCustomerRefId(recType, scannedOnly));

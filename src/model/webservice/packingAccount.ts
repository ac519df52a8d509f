import { getObjectValue, setObjectValue } from '../../core/objectPath';
import type { HostRecord } from '../../core/objectSerializer';
import type { PackingAccount } from '../data/packing';

/**
 * Where the back-end's record of an account contains the id, by the type of the account. Each type has a member of its
 * own, so the first of these members that the record contains determines the type.
 */
const idPaths: Record<string, string> = {
  customer: 'Customer.CustomerNumber',
  branch: 'Branch',
  driver: 'Driver.No',
  supplier: 'Supplier.Id',
  subcontractor: 'Subcontractor.Id',
  principal: 'Principal.Id',
};

const ORDER_CODE = 'Principal.OrderCode';

export function readPackingAccount(host?: HostRecord | null): PackingAccount | null {
  for (const [type, path] of Object.entries(idPaths)) {
    if (!getObjectValue(host, path.split('.')[0])) continue;
    const account: PackingAccount = { type, id: getObjectValue(host, path) };
    if (type === 'principal') account.orderCode = getObjectValue(host, ORDER_CODE);
    return account;
  }
  return null;
}

/** Returns an account in the form of the back-end, or null if the account has no owner. */
export function hostPackingAccount(account?: PackingAccount | null): HostRecord | null {
  const path = account && (account.id || account.orderCode) && idPaths[account.type];
  if (!path) return null;
  const host: HostRecord = {};
  setObjectValue(host, path, account.id);
  if (account.type === 'principal') setObjectValue(host, ORDER_CODE, account.orderCode);
  return host;
}

import { isNotEmpty, isTruthy, keep } from '../../../core/fields';
import type { HostRecord } from '../../../core/objectSerializer';
import type { ItemHolder, ItemManagementTransaction } from '../../data/itemManagementTransaction';
import type { HostAccount, PackingAccountTransactionHost } from '../../data/packingAccountTransactionHost';
import type { Registration } from '../../data/registrationRecord';
import { hostOrigin } from './hostOrigin';
import type { RequestContext } from './requestContext';

type AddInfo = NonNullable<PackingAccountTransactionHost['addInfo']>;

/** Returns signers. Their signatures already have the form of the back-end. */
const hostSigners = (signers: AddInfo['signers']): HostRecord[] =>
  (signers ?? []).map(({ name, type, signature }) => ({
    Name: name,
    Type: type,
    ...(signature && { Signature: { Data: signature.data, Type: signature.type } }),
  }));

const hostAddInfo = (
  addInfo: AddInfo | null | undefined,
  registration: Registration,
  context: RequestContext,
): HostRecord => ({
  ...keep(isNotEmpty, {
    CustomReferences: addInfo?.customReferences?.map(({ type, value }) => ({ Type: type, Value: value })),
    Signers: hostSigners(addInfo?.signers),
  }),
  Origin: hostOrigin(registration, context),
});

/** Returns the driver who has an item. If there is none, returns the branch. */
function hostHolder(holder: ItemHolder | null): HostRecord | null {
  const { driver, branch } = holder ?? {};
  if (driver && 'no' in driver && driver.no) return { Driver: { No: driver.no } };
  return branch?.no ? { Branch: { No: branch.no } } : null;
}

/** Returns a request with items that were handed over. */
export const itemTransactionRequest = (
  transactions: readonly ItemManagementTransaction[],
  registration: Registration,
  context: RequestContext,
) => ({
  Reqdata: {
    Transactions: transactions.map(({ timestamp, addInfo, destination, item, source }) => ({
      Timestamp: timestamp.toISOString(),
      AddInfo: hostAddInfo(addInfo as AddInfo | null, registration, context),
      ...keep(isTruthy, {
        Destination: hostHolder(destination),
        Item: item && { No: item.no, Type: item.type },
        Source: hostHolder(source),
      }),
    })),
  },
});

/**
 * Kinds of accounts, with their names at the back-end and the member that identifies the owner there. If an account
 * contains several kinds, the first one in this list is used.
 */
const accounts: [kind: string, hostKind: string, hostKey: string, key: 'id' | 'no'][] = [
  ['supplier', 'Supplier', 'AddrId', 'id'],
  ['principal', 'Principal', 'AddrId', 'id'],
  ['customer', 'Customer', 'CustomerNo', 'id'],
  ['branch', 'Branch', 'No', 'no'],
];

function hostAccount(account: HostAccount, packingNo: string): HostRecord {
  const [kind, hostKind, hostKey, key] = accounts.find(([kind]) => account[kind]) ?? [];
  const owner = account[kind ?? ''] as { id?: string; no?: string } | undefined;
  return {
    ...(owner && hostKind && hostKey && key && { [hostKind]: { [hostKey]: owner[key] } }),
    PackingNo: packingNo,
  };
}

/** Returns a request with packings that were booked from one account to another. */
export const packingTransactionRequest = (
  transactions: readonly PackingAccountTransactionHost[],
  registration: Registration,
  context: RequestContext,
) => ({
  Reqdata: {
    Transactions: transactions.map((transaction) => ({
      AddInfo: hostAddInfo(transaction.addInfo, registration, context),
      Amount: transaction.amount,
      Timestamp: transaction.timestamp.toISOString(),
      DestinationAccount: hostAccount(transaction.destinationAccount, transaction.packingNo),
      SourceAccount: hostAccount(transaction.sourceAccount, transaction.packingNo),
    })),
  },
});

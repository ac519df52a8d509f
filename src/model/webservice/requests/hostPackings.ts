/*
 * Converts packings, their accounts and account transactions into records for the back-end. Full
 * and short lists both run through splitByStatus, so a packing counted by status yields several
 * entries in each of them. Field maps describe the members that are copied under another name, and
 * the accounts are added separately.
 */
import { writtenValue } from '../../../core/defineProps';
import { hasEntries, isTruthy, keep } from '../../../core/fields';
import type { HostRecord } from '../../../core/objectSerializer';
import type { Packing } from '../../data/packing';
import type { PackingAccountTransaction } from '../../data/packingAccountTransaction';
import type { PackingDifference } from '../../data/packingDifference';
import type { PackingStatus } from '../../data/packingStatus';
import type { UnitPacking } from '../../data/unitPacking';
import { hostFields, toHost } from '../hostFields';
import { hostPackingAccount } from '../packingAccount';

/** Returns the back-end's text for the reason of a difference. */
export type ReasonText = (code: string, ownText: string) => string;

type Accounts = Pick<Packing, 'destinationAccount' | 'sourceAccount'>;

const hostAccounts = ({ destinationAccount, sourceAccount }: Accounts) =>
  keep(isTruthy, {
    TransactionDestinationAccount: hostPackingAccount(destinationAccount),
    TransactionSourceAccount: hostPackingAccount(sourceAccount),
  });

/** Returns the packing of a unit, or null if there is none. */
export function hostPackageInformation(packing?: UnitPacking | null): HostRecord | null {
  if (!packing) return null;
  // Accounts alone are enough for a record; a packing with neither name, number nor accounts
  // counts as none.
  const host = { ...keep(isTruthy, { Name: packing.name, No: packing.no }), ...hostAccounts(packing) };
  return hasEntries(host) ? host : null;
}

/**
 * The counts of one entry to send, with the status they belong to if the packing was counted by
 * status.
 */
interface CountedPacking {
  counts: Pick<Packing, 'deliver' | 'return' | 'deliverWithGoods' | 'returnWithGoods'>;
  status?: PackingStatus;
}

/**
 * Base for entries by status, so that the counts of the other directions are sent as 0 instead of
 * the packing's totals.
 */
const noCounts = { deliver: 0, return: 0, deliverWithGoods: 0, returnWithGoods: 0 };

/** Returns one entry for each status if the packing was counted by status, otherwise a single entry. */
function splitByStatus(packing: Packing): CountedPacking[] {
  if (!packing.statusList?.length) return [{ counts: packing }];
  // The statuses carry only a count, so the direction comes from the packing, and returning takes
  // precedence over delivering. A return of 5 with status counts of 3 and 2 gives two entries,
  // returning 3 and 2.
  const direction = packing.return > 0 ? 'return' : packing.deliver > 0 ? 'deliver' : null;
  // With neither a return nor a delivery count, a packing with statuses yields no entry in either
  // list.
  if (!direction) return [];
  return packing.statusList.map((status) => ({
    counts: { ...noCounts, [direction]: status.countOfStatus },
    status,
  }));
}

/**
 * The text is looked up only if the difference has one of its own, which is handed over along with
 * the code.
 */
const hostDifference = (
  { numberOfDifferences, reasonCode, reasonText }: PackingDifference,
  textOf: ReasonText,
): HostRecord => ({
  NumberOfDifferences: numberOfDifferences,
  Reason: { Code: reasonCode, ...(reasonText && { Text: textOf(reasonCode, reasonText) }) },
});

const packingFields = {
  Id: 'packingId',
  ...hostFields<Packing>('exchange', 'externalId', 'text', 'maxQuantityOfPacking', 'valueOfPacking'),
  ...hostFields<Packing>('valueOfPackingCurrency'),
} as const;

/**
 * Kept apart from packingFields because the counts may come from a single status instead of the
 * packing.
 */
const countFields = hostFields<typeof noCounts>('deliver', 'return', 'deliverWithGoods', 'returnWithGoods');

/**
 * Accounts, differences and the other fields of a packing are repeated in each of its status
 * entries; only the counts and the status vary. Missing packings give an empty list.
 */
export function hostPackings(
  packings: readonly Packing[] | null | undefined,
  textOf: ReasonText,
): HostRecord[] {
  const list: HostRecord[] = [];
  for (const packing of packings ?? [])
    for (const { counts, status } of splitByStatus(packing))
      list.push({
        ...toHost(packing, packingFields),
        ...toHost(counts, countFields),
        ...hostAccounts(packing),
        ...(status?.statusCode && {
          Status: {
            Value: status.statusCode,
            DateTime: writtenValue(status, 'datetime')?.toISOString() ?? null,
          },
        }),
        ...(packing.differenceList && {
          DifferenceList: packing.differenceList.map((difference) => hostDifference(difference, textOf)),
        }),
      });
  return list;
}

/** Returns packings in a short form, which only contains the number of returned pieces of each packing. */
export function hostReturnedPackings(packings?: readonly Packing[] | null): HostRecord[] {
  // Entries by status stay separate here as well, so the same Id can occur more than once, and
  // packings without returns are listed with their count of 0.
  const list: HostRecord[] = [];
  for (const packing of packings ?? [])
    for (const { counts } of splitByStatus(packing))
      list.push({ Id: packing.packingId, Return: counts.return });
  return list;
}

/**
 * Missing transactions give an empty list, but each transaction must have a packingList.
 */
export const hostPackingTransactions = (
  transactions?: readonly PackingAccountTransaction[] | null,
): HostRecord[] =>
  (transactions ?? []).map(({ accountNo, type, packingList }) => ({
    AccountNo: accountNo,
    Type: type,
    PackingList: packingList.map(({ id, numberOfPacking }) => ({ Id: id, NumberOfPacking: numberOfPacking })),
  }));

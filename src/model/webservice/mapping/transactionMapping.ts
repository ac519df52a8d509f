/*
 * Maps the back-end's packing account bookings and item moves to the app's objects. Each mapping
 * names plain fields to copy, and its final function builds what needs a choice or a nested shape.
 * For bookings, final reads both accounts with readAccount and leaves signers, references and
 * differences to readBookingInfo; for items, it reads both holders with readHolder. The final
 * functions change the object they are given and return nothing.
 */
import { type MappingTable, toRecord } from '../../../core/objectMapper';
import type { Address } from '../../data/address';
import type { ItemHolder, ItemManagementTransaction } from '../../data/itemManagementTransaction';
import type { HostAccount, PackingAccountTransactionHost } from '../../data/packingAccountTransactionHost';
import { createMapped } from './createMapped';

interface HostPackingAccount {
  Branch?: { Id: string; No: string; Name: string };
  Supplier?: object;
  PackingNo?: string;
}

/**
 * Sets only the parts that the host sends, so an account without branch and supplier becomes {}.
 * The caller passes toAddress, because factory and mapper are known only inside final.
 */
function readAccount(
  { Branch, Supplier }: HostPackingAccount,
  toAddress: (host: object) => Address,
): HostAccount {
  const account: HostAccount = {};
  if (Branch) account.branch = { id: Branch.Id, no: Branch.No, name: Branch.Name };
  if (Supplier) account.supplier = toAddress(Supplier);
  return account;
}

interface HostBookingInfo {
  Signers?: { Name: string; Type: string; Signature?: { Data: string; Type: string } }[];
  CustomReferences?: { Type: string; Value: string }[];
  Differences?: { NumberOfDifferences: number; Reason?: { Code: string; Text: string } }[];
}

function readBookingInfo(booking: PackingAccountTransactionHost, info: HostBookingInfo): void {
  const { Signers, CustomReferences, Differences } = info;
  // An empty list is treated like a missing one: the booking's field is then left as it is.
  if (Signers?.length)
    booking.signers = Signers.map(({ Name, Type, Signature }) => ({
      name: Name,
      type: Type,
      ...(Signature && { signature: { data: Signature.Data, type: Signature.Type } }),
    }));
  if (CustomReferences?.length)
    booking.customReferences = CustomReferences.map(({ Type, Value }) => ({ type: Type, value: Value }));
  // The reason has both texts in any case, so a difference without Reason gets an empty code and
  // an empty text.
  if (Differences?.length)
    booking.differences = Differences.map(({ NumberOfDifferences, Reason }) => ({
      count: NumberOfDifferences,
      reason: { code: Reason?.Code ?? '', text: Reason?.Text ?? '' },
    }));
  // Skips references whose value is empty: if a Job with '' is followed by a Job with '7', the
  // result is '7'. Without a match it is '', not undefined.
  const findReference = (type: string) =>
    CustomReferences?.find(({ Type, Value }) => Type === type && Value)?.Value ?? '';
  // A label that is already set, as from AddInfo.TourNo, wins over the reference.
  booking.proRefIdLabel = booking.proRefIdLabel || findReference('Process');
  booking.jobRefIdLabel = booking.jobRefIdLabel || findReference('Job');
}

interface HostItemHolder {
  Branch?: { No: string };
  Driver?: { No: string };
}

const readHolder = (holder?: HostItemHolder | null): ItemHolder => ({
  ...(holder?.Branch && { branch: { no: holder.Branch.No } }),
  ...(holder?.Driver && { driver: { driverId: holder.Driver.No } }),
});

export const transactionMappings: MappingTable = {
  packingAccountTransactionHost: {
    setValues: toRecord({
      Amount: 'amount',
      Timestamp: 'timestamp',
      'AddInfo.Checkpoint': 'checkpoint',
      'AddInfo.OrderNo': 'jobRefIdLabel',
      'AddInfo.TourNo': 'proRefIdLabel',
    }),
    subMapping: [
      { source: 'AddInfo.Consignor', dest: 'root.dispatcher', map: 'address' },
      { source: 'AddInfo.Addressee', dest: 'root.addressee', map: 'address' },
      { source: 'AddInfo.Origin', dest: 'root.origin', map: 'registration' },
    ],
    final(booking: PackingAccountTransactionHost, _context, source, factory, mapper) {
      const toAddress = (host: object): Address => createMapped(host, 'Address', 'address', factory, mapper);
      const from: HostPackingAccount = source.SourceAccount ?? {};
      const to: HostPackingAccount = source.DestinationAccount ?? {};
      booking.sourceAccount = readAccount(from, toAddress);
      booking.destinationAccount = readAccount(to, toAddress);
      // The destination's packing number wins over the source's. Empty texts are skipped too, so
      // '' and 'EP' give 'EP'.
      booking.packingNo = to.PackingNo || from.PackingNo || booking.packingNo;
      readBookingInfo(booking, source.AddInfo ?? {});
    },
  },
  /** An item with its last move. */
  itemManagementTransaction: {
    setValues: { Timestamp: 'root.timestamp' },
    final(move: ItemManagementTransaction, _context, { Transactions, Type, No }) {
      // Reads only the first transaction. Without one, source still becomes {}, but destination is
      // left untouched.
      const last: { Source?: HostItemHolder; Destination?: HostItemHolder } | undefined = Transactions?.[0];
      move.source = readHolder(last?.Source);
      if (last) move.destination = readHolder(last.Destination);
      if (Type && No) move.item = { no: No, type: Type };
    },
  },
};

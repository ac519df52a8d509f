/** Loading units, keys and pallets of the branch, including what drivers have recorded about them. */
import { hostAddress } from './hostTours';
import type { BackendState, Operation } from './operation';
import { customers, dayTour, depot } from './tours';

const { branch, no: tourNo } = dayTour;

/**
 * Calculated once when the module is loaded, so it does not move on while the process runs.
 */
const yesterday = new Date(Date.now() - 86_400_000).toISOString();

interface HostUnit {
  No: string;
  Type: string;
  StatusElement: {
    Value: string;
    DateTime: string;
    Checkpoint: string;
    AddInfo: { Position?: string; [name: string]: unknown };
  };
}

interface HostItemStatus {
  Item: { MiscItem: { Ident: string } };
  AddInfo: { KeyValuePairs?: object };
}

/**
 * Has the same form as a recorded unit, so that findUnits can replace one with the other.
 */
const parked = (No: string): HostUnit => ({
  No,
  Type: 'SWAP_BODY',
  StatusElement: {
    Value: 'PARKED',
    DateTime: yesterday,
    Checkpoint: 'INVENTORY_HUB',
    AddInfo: { Location: { Address: hostAddress(depot), ParkingPosition: '2' } },
  },
});

/**
 * The records are stored under the name of the operation that received them. The cast does not
 * check their form.
 */
const notedUnits = ({ entries }: BackendState) =>
  (entries['LoadingUnit/json/SetLoadingStatusUnit'] ?? []) as HostUnit[];

/** Converts a recorded loading unit into the form of an answer. */
const toAnswer = ({ StatusElement, ...unit }: HostUnit) => ({
  ...unit,
  Active: true,
  StatusElement: { ...StatusElement, Position: StatusElement.AddInfo.Position },
});

/** Returns the loading units in their current state. */
function findUnits(state: BackendState) {
  const units = new Map([parked('WB1'), parked('WB2')].map((unit) => [unit.No, unit]));
  // A record replaces the unit with the same number, and the last one wins. The map keeps the
  // first position: records for WB2, WB3 and WB2 give WB1, WB2, WB3.
  for (const unit of notedUnits(state)) units.set(unit.No, unit);
  return [...units.values()].map(toAnswer);
}

const key = { Ident: 'S1', Label: 'Hallenschlüssel', Type: 'KEY', Branch: branch, State: 1, IsActive: true };

const booking = {
  Amount: 8,
  Timestamp: yesterday,
  SourceAccount: { Branch: { Id: branch, No: branch, Name: depot.city }, PackingNo: 'EP' },
  DestinationAccount: { Supplier: hostAddress(customers[0]), PackingNo: 'EP' },
  AddInfo: { TourNo: tourNo, Checkpoint: 'GROUPAGE_SERVICE_DELIVERY' },
};

/**
 * The fixed booking comes first, then the recorded ones in their stored order. The request is not
 * evaluated, so both operations that use this give the same answer.
 */
const findBookings: Operation = (_request, { entries }) => ({
  Response: { Transactions: [booking, ...(entries['PackingAccount/json/DoTransaction'] ?? [])] },
});

export const equipment: Record<string, Operation> = {
  'LoadingUnit/json/GetLoadingUnitByBranches': (_request, state) => ({ Result: findUnits(state) }),
  'LoadingUnit/json/GetLoadingUnitsByStatusValue': ({ parameters }, state) => {
    const wanted: { Value: string }[] = parameters.ReqData.StatusValues ?? [];
    // Without any requested values, every recorded unit matches.
    const isWanted = ({ StatusElement }: HostUnit) =>
      wanted.length === 0 || wanted.some(({ Value }) => Value === StatusElement.Value);
    // Starts from the records and not from findUnits, so WB1 and WB2 are only included once
    // something was recorded for them.
    return { Result: notedUnits(state).filter(isWanted).map(toAnswer) };
  },
  'MasterData/json/GetMiscItems': (_request, { entries }) => {
    const noted = (entries['ItemStatus/json/SetMiscItemStatusList'] ?? []) as HostItemStatus[];
    // Only the latest record for this key counts. Without one, KeyValuePairs is undefined and is
    // left out when the answer is written as JSON.
    const last = noted.filter(({ Item }) => Item.MiscItem.Ident === key.Ident).at(-1);
    return { Result: [{ ...key, KeyValuePairs: last?.AddInfo.KeyValuePairs }] };
  },
  'PackingAccount/json/GetTransactionsDoneByDevice': findBookings,
  'PackingAccount/json/GetTransactions': findBookings,
};

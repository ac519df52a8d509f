/** Some master data: vehicles, people, places and goods. */
import { hostAddress } from './hostTours';
import type { Operation } from './operation';
import { customers, dayTour, depot } from './tours';

/**
 * The branch and the vehicle number come from the planned tour, so a change there carries over to
 * the master data below.
 */
const { branch, vehicleNo } = dayTour;

/**
 * The list is built once, when the module loads. The type depends on identity: the object `depot`
 * itself becomes DEPOT, whereas a copy with the same values would become SUPPLIER. The members
 * after the spread replace members of the same name from `hostAddress`.
 */
const addresses = [depot, ...customers].map((place) => ({
  ...hostAddress(place),
  AddrId: place.id,
  AddrType: place === depot ? 'DEPOT' : 'SUPPLIER',
  PostCode: place.postcode,
  Branch: branch,
}));

const vehicle = { BranchNo: branch, Activated: true };
/**
 * The truck has the number of the planned tour, but the number of the trailer is fixed. Both are
 * in the branch of the tour.
 */
const vehicles = [
  { ...vehicle, No: vehicleNo, RegistrationNo: 'KS-DA 815', Group: 'TRUCK', Type: 'TRUCK' },
  { ...vehicle, No: '816', RegistrationNo: 'KS-DA 816', Group: 'TRAILER', Type: 'TRAILER' },
];

/**
 * Two operations below return this same object, so their answers cannot differ.
 */
const templates = { RepOrders: [{ Id: 1, Description: 'Depottour' }] };

/**
 * Each member is optional, and a missing one does not narrow the address list. The type is not
 * checked at runtime, because the parameters of a request are untyped.
 */
interface Filter {
  LastRequestTime?: string;
  /**
   * Requests carry the time either directly or inside this nested filter, and both places have the
   * same effect.
   */
  Filter?: { LastRequestTime?: string };
  /** Only for addresses. */
  AddressType?: string;
  /**
   * An empty list differs from a missing one: `[]` matches no address, while a missing list
   * matches them all. `['DEPOT']` leaves only the depot.
   */
  AddressTypes?: string[];
  BranchNo?: string;
  /** Only for anonymous data. */
  Key?: string;
}

/** The `Result` of each operation, or a function that returns it. */
const stock: Record<string, object | ((filter: Filter) => object | undefined)> = {
  'MasterData/json/GetVehicleMasterData': { VehicleMasterDataList: vehicles },
  'MasterData/json/GetVehicleTypeMasterData': [
    { Value: 'TRUCK', CompatibleLoadingUnits: ['SWAP_BODY'] },
    { Value: 'TRAILER', CompatibleLoadingUnits: ['SWAP_BODY'] },
  ],
  'MasterData/json/GetDriverMasterData': {
    DriverMasterDataList: [{ No: '1001', Name: 'Jana Wolf', Branch: branch, Activated: true }],
  },
  'MasterData/json/GetUsers': [{ UserName: 'jwolf', NfcUid: '04A1B2C3' }],
  'MasterData/json/GetSubcontractors': [{ No: '70', Name: 'Spedition Adler', Branch: branch }],
  'MasterData/json/GetBranches': [{ No: branch, Name: depot.name }],
  'MasterData/json/GetContacts': [{ Name: 'Disposition', PhoneNo: depot.phoneNo, BranchNo: branch }],
  'MasterData/json/GetQorPackingMasterData': {
    Packings: [
      { No: 'EP', Text: 'Europalette', SortId: 1, Exchange: true, UseInRetoure: true, UseAsUnitType: true },
      { No: 'H1', Text: 'Hygienepalette', SortId: 2, UseInPickupEmpties: true, UseAsUnitType: true },
    ],
    DifferenceReasons: [
      { No: 'DAMAGED', SortId: 1 },
      { No: 'MISSING', SortId: 2 },
    ],
    StatusList: [{ Value: 'CLEAN' }, { Value: 'DIRTY' }],
  },
  'MasterData/json/GetStockLocationProperties': {
    ComObject: { Branch: branch, Label: depot.name },
    RelatedComObjects: [{ Branch: branch, StorageArea: '1', Label: 'Halle 1' }],
  },
  'MasterData/json/GetStoragePoints': [
    { Id: '1', Type: 'GATE', Name: 'Tor 1', BranchNo: branch },
    { Id: '2', Type: 'PITCH', Name: 'Stellplatz 2', BranchNo: branch },
  ],
  'MasterData/json/GetAddressesByBranchAndType': ({ AddressType, AddressTypes, BranchNo }) => ({
    Adresses: addresses.filter(
      ({ AddrType, Branch }) =>
        (!AddressType || AddressType === AddrType) &&
        (!AddressTypes || AddressTypes.includes(AddrType)) &&
        (!BranchNo || BranchNo === Branch),
    ),
  }),
  'MasterData/json/GetCustomerMasterData': customers.map((place) => ({
    ...hostAddress(place),
    CustomerNumber: place.id,
    ZipCode: place.postcode,
    Phone: place.phoneNo,
    Branch: branch,
  })),
  'MasterData/json/GetAnonymousMasterData': ({ Key }) =>
    Key === 'KESSAN_PRINCIPAL'
      ? { DataKessan: { PrincipalMasterData: [{ No: 'P1', Name: 'Nordhandel' }] } }
      : undefined,
  'LoadingUnit/json/GetMasterData': {
    TypeList: [{ Type: 'SWAP_BODY', Positions: [{ id: '1', name: 'vorn' }] }],
    StatusList: [{ Value: 'PARKED', OrderState: 1090, Checkpoint: 'INVENTORY_HUB' }],
  },
  'MasterData/json/GetGroupageServiceDirectHostEndpoints': [{ Id: '1', Provider: 'Spedition Adler' }],
  'OrderData/json/GetRepOrders': templates,
  'OrderManagementProcessing/json/GetRepOrders': templates,
};

/** The operations that return master data. Requests for changes get an empty answer, because the data never changes. */
export const masterData: Record<string, Operation> = Object.fromEntries(
  Object.entries(stock).map(([name, found]): [string, Operation] => [
    name,
    ({ parameters }) => {
      // A request without `Reqdata` counts as an empty filter, so it gets the full data.
      const filter: Filter = parameters.Reqdata ?? {};
      // The time is not compared with anything. Its presence shows that the device has asked
      // before, and the answer without a `Result` tells it that nothing is new.
      if (filter.LastRequestTime || filter.Filter?.LastRequestTime) return {};
      // Functions run anew for each request, but plain objects are shared between all answers, so
      // whoever receives one must not modify it. For an unknown `Key` the function returns
      // undefined, and the `Result` is then undefined too.
      return { Result: typeof found === 'function' ? found(filter) : found };
    },
  ]),
);

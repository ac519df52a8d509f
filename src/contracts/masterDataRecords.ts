import type { DateTime } from '../core/date';
import type { AddressData } from '../model/data/addressData';
import type { Customer } from '../model/data/customer';

/** ISO 8601; without a time the back-end sends all that it has. */
type LastTime = string | null;

/** Master data that comes record by record: where it is stored, and how the back-end is asked for what is new. */
export interface MasterDataRecords {
  loadAddressMasterData(): Promise<AddressData[]>;
  /** @param completeType all its other addresses go */
  updateAddressMasterData(
    addresses: AddressData[],
    requestTime: DateTime,
    completeType?: string,
  ): Promise<void>;
  loadLastAddressMasterDataUpdateDateTime(type: string): Promise<DateTime | undefined>;
  expireAddressMasterData(type: string): Promise<void>;
  requestAddressUpdate(branchNo: string, types: string[], lastRequestTimes: LastTime[]): Promise<void>;

  loadCustomerMasterData(): Promise<Customer[]>;
  /** @param isComplete all others go */
  updateCustomerMasterData(customers: Customer[], requestTime: DateTime, isComplete?: boolean): Promise<void>;
  loadLastCustomerMasterDataUpdateDateTime(): Promise<DateTime | undefined>;
  expireCustomerMasterData(): Promise<void>;
  requestCustomerUpdate(
    branches: string[],
    lastRequestTime?: LastTime,
    searchOptions?: { includeGeofence: boolean }[],
  ): Promise<void>;

  // biome-ignore lint/suspicious/noExplicitAny: only settings and packages know these types
  loadAnonymousMasterData(): Promise<{ type: string; content: any }[]>;
  /** @param isComplete all others of the type go */
  updateAnonymousMasterData(
    type: string,
    elements: { id: string }[],
    requestTime: DateTime,
    isComplete?: boolean,
  ): Promise<void>;
  loadLastAnonymousMasterDataUpdateDateTime(type: string): Promise<DateTime | undefined>;
  expireAnonymousMasterData(type: string): Promise<void>;
  requestAnonymousUpdate(types: string[], lastRequestTimes: LastTime[]): Promise<void>;
}

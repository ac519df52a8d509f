import type { DateTime } from '../core/date';
import type { AddressData } from '../model/data/addressData';
import type { Customer } from '../model/data/customer';

/** The ISO 8601 time of the last request. If it is null, the back-end sends all records. */
type LastTime = string | null;

/** Stores master data that consists of single records, and asks the back-end for new ones. */
export interface MasterDataRecords {
  loadAddressMasterData(): Promise<AddressData[]>;
  /** @param completeType deletes all other addresses of this type */
  updateAddressMasterData(
    addresses: AddressData[],
    requestTime: DateTime,
    completeType?: string,
  ): Promise<void>;
  loadLastAddressMasterDataUpdateDateTime(type: string): Promise<DateTime | undefined>;
  expireAddressMasterData(type: string): Promise<void>;
  requestAddressUpdate(branchNo: string, types: string[], lastRequestTimes: LastTime[]): Promise<void>;

  loadCustomerMasterData(): Promise<Customer[]>;
  /** @param isComplete deletes all other customers */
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
  /** @param isComplete deletes all other records of the type */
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

/*
 * Passes the queries of a module on to the customer and address master data, and to the model for
 * former signers. The master data queries first await `load()` of the data they need, so callers
 * need no loading step of their own. The query for signers has no such wait and returns the
 * model's result directly.
 */
import type { AddressData } from '../../model/data/addressData';
import type { Customer } from '../../model/data/customer';
import type { Model } from '../../model/model';
import type { GroupageVm } from '../groupageVm';

/** Customers and addresses from the master data. If these are still being read, the functions wait for them. */
export const customers = {
  async getCustomerMasterData(ids?: string | readonly string[] | null): Promise<Customer[]> {
    await this.mdCustomer.load();
    return this.mdCustomer.getCustomerMasterData(ids);
  },

  async getCustomerMasterDataByName(name: string): Promise<Customer[]> {
    await this.mdCustomer.load();
    return this.mdCustomer.getCustomerMasterDataByName(name);
  },

  async getCustomerMasterDataByTourNo(tourNo: string): Promise<Customer[]> {
    await this.mdCustomer.load();
    return this.mdCustomer.getCustomerMasterDataByTourNo(tourNo);
  },

  async getAddressesByBranchAndType(
    types?: string | string[] | null,
    branch?: string,
  ): Promise<AddressData[]> {
    // Waits for the addresses only; the customers are loaded separately.
    await this.mdAddress.load();
    return this.mdAddress.getAddressMasterDataByFilter(types, branch);
  },

  /** Returns the people who have signed at this address before. */
  getLastSignerForAddress(
    address: Parameters<Model['getLastSignerForAddress']>[0],
    searchMode?: string,
  ): ReturnType<Model['getLastSignerForAddress']> {
    // The way orders are processed decides which interface name the model gets for the search.
    const isManaged = this.baseVm.useOrderManagementProcessing();
    const options = { interface: isManaged ? 'OrderManagementProcessing' : 'OrderData' };
    return this.model.getLastSignerForAddress(address, searchMode, options);
  },
} satisfies ThisType<GroupageVm>;

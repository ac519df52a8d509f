import { type DateTime, moment } from '../core/date';
import { Service } from '../core/dependencyInjection';
import type { OneOrMore } from '../core/oneOrMore';
import type { Customer } from '../model/data/customer';
import { MdRecordManager } from './mdRecordManager';
import { sortByName } from './mdRecords';

const CUSTOMER = 'customer';

/** The customers of the company, with the tours that visit them. All lists are sorted by name. */
@Service()
export class MdCustomer extends MdRecordManager<Customer> {
  constructor() {
    super(({ id }) => id);
  }

  /** Returns the customers with these ids, or all customers if there are no ids. */
  getCustomerMasterData(ids?: OneOrMore<string> | null): Customer[] {
    return sortByName(this.records.find(CUSTOMER, ids));
  }

  getCustomerMasterDataByTourNo(tourNo: string): Customer[] {
    return this.getCustomerMasterData().filter(({ tourMasterData }) =>
      tourMasterData.some(({ no }) => no === tourNo),
    );
  }

  getCustomerMasterDataByName(name: string): Customer[] {
    return this.getCustomerMasterData().filter(({ name1 }) => name1 === name);
  }

  /**
   * Asks the back-end for new and changed customers, unless the settings want none.
   *
   * @param full asks for all customers. The stored ones stay until the answer has come.
   */
  async checkForUpdate(branch?: string, full = false): Promise<void> {
    const branches = this.findBranches(branch);
    if (!branches) return;
    if (full) await this.model.expireCustomerMasterData();
    const lastTime = await this.model.loadLastCustomerMasterDataUpdateDateTime();
    const withGeofence = this.getCustomerSetting().includes('Geofence');
    await this.model.requestCustomerUpdate(
      branches,
      lastTime?.toISOString(),
      withGeofence ? [{ includeGeofence: true }] : undefined,
    );
  }

  /** @param isComplete whether the answer contains all customers; stored customers that it lacks are then deleted */
  async updateCustomers(
    { customers, requestTime }: { customers?: Customer[] | null; requestTime?: DateTime },
    isComplete = false,
  ): Promise<void> {
    if (!customers || (customers.length === 0 && !isComplete)) return;
    await this.load();
    await this.model.updateCustomerMasterData(customers, requestTime ?? moment(), isComplete);
    this.records.put(CUSTOMER, customers, isComplete);
  }

  protected async readStored(): Promise<void> {
    this.records.put(CUSTOMER, await this.model.loadCustomerMasterData());
  }

  private getCustomerSetting(): string {
    return this.mdSettings.getSettings('core.masterData.customer') || 'no';
  }

  /**
   * Returns the branches whose customers the settings want. An empty list means all branches, undefined means no
   * customers.
   */
  private findBranches(registered?: string): string[] | undefined {
    const mode = this.getCustomerSetting().replace('IncludeGeofence', '');
    if (mode === 'no') return undefined;
    if (mode === 'registration') return registered ? [registered] : undefined;
    if (mode !== 'configuration') return [];
    const branches = this.mdSettings.getSettings('core.masterData.customerBranches');
    return branches?.length ? branches : undefined;
  }
}

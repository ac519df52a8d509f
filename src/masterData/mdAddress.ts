import { Registration } from '../contracts/registration';
import type { DateTime } from '../core/date';
import { Inject, Service } from '../core/dependencyInjection';
import type { OneOrMore } from '../core/oneOrMore';
import type { AddressData } from '../model/data/addressData';
import { MdRecordManager } from './mdRecordManager';
import { sortByName } from './mdRecords';

/** The answers by address type, or all under "all". */
export type AddressAnswers = Record<string, { addresses: AddressData[]; requestTime: DateTime }>;

/** Addresses of suppliers, depots and others, by their types. All lists are sorted by name. */
@Service()
export class MdAddress extends MdRecordManager<AddressData> {
  @Inject(() => Registration) private readonly registration!: Registration;

  constructor() {
    super(({ addrId }) => addrId);
  }

  /** Without ids or a branch, those of all. Without types, those of every type; an empty list names none. */
  getAddressMasterData(
    ids?: OneOrMore<string> | null,
    types?: OneOrMore<string> | null,
    branch?: string,
  ): AddressData[] {
    const addresses = this.records.find(types, ids);
    return sortByName(branch ? addresses.filter((address) => address.branch === branch) : addresses);
  }

  getAddressMasterDataByFilter(types?: OneOrMore<string> | null, branch?: string): AddressData[] {
    return this.getAddressMasterData(undefined, types, branch);
  }

  /**
   * Asks for what is new.
   *
   * @param full asks for everything. What is there stays until the answer has come.
   */
  async checkForUpdate(types: string[] = [], full = false): Promise<void> {
    const byBranch = this.mdSettings.getSettings('core.masterData.addressData.filterByBranch');
    const branch = byBranch ? this.registration.getBranch() : '';
    if (full) await Promise.all(types.map((type) => this.model.expireAddressMasterData(type)));
    const times = types.map((type) => this.model.loadLastAddressMasterDataUpdateDateTime(type));
    const lastTimes = (await Promise.all(times)).map((time) => time?.toISOString() ?? null);
    await this.model.requestAddressUpdate(branch, types, lastTimes);
  }

  /** @param completeTypes the back-end has no other addresses of these */
  async updateAddresses(answers: AddressAnswers, completeTypes: readonly string[] = []): Promise<void> {
    await this.load();
    for (const [type, { addresses, requestTime }] of Object.entries(answers)) {
      const completeType = completeTypes.includes(type) ? type : undefined;
      await this.model.updateAddressMasterData(addresses, requestTime, completeType);
      if (completeType) this.records.put(completeType, [], true);
      this.keep(addresses);
    }
  }

  protected async readStored(): Promise<void> {
    this.keep(await this.model.loadAddressMasterData());
  }

  private keep(addresses: AddressData[]): void {
    for (const address of addresses) this.records.put(address.addrType, [address]);
  }
}

import { Registration } from '../contracts/registration';
import type { DateTime } from '../core/date';
import { Inject, Service } from '../core/dependencyInjection';
import type { OneOrMore } from '../core/oneOrMore';
import type { AddressData } from '../model/data/addressData';
import { MdRecordManager } from './mdRecordManager';
import { sortByName } from './mdRecords';

/** Answers of the back-end by address type, or a single answer for all types under "all". */
export type AddressAnswers = Record<string, { addresses: AddressData[]; requestTime: DateTime }>;

/** Addresses of suppliers, depots and others, by their types. All lists are sorted by name. */
@Service()
export class MdAddress extends MdRecordManager<AddressData> {
  @Inject(() => Registration) private readonly registration!: Registration;

  constructor() {
    super(({ addrId }) => addrId);
  }

  /**
   * Returns the addresses with these ids, types and branch. Missing arguments and an empty list of ids do not restrict
   * them. An empty list of types finds nothing.
   */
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
   * Asks the back-end for new and changed addresses.
   *
   * @param full asks for all addresses. The stored ones stay until the answer has come.
   */
  async checkForUpdate(types: string[] = [], full = false): Promise<void> {
    const byBranch = this.mdSettings.getSettings('core.masterData.addressData.filterByBranch');
    const branch = byBranch ? this.registration.getBranch() : '';
    if (full) await Promise.all(types.map((type) => this.model.expireAddressMasterData(type)));
    const times = types.map((type) => this.model.loadLastAddressMasterDataUpdateDateTime(type));
    const lastTimes = (await Promise.all(times)).map((time) => time?.toISOString() ?? null);
    await this.model.requestAddressUpdate(branch, types, lastTimes);
  }

  /**
   * @param completeTypes types with complete answers. Stored addresses of these types are deleted if the answer lacks
   * them.
   */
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

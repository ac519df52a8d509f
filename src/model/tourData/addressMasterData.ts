/*
 * Attaches customer, anonymous and address records to the addresses of stops and jobs. `enrich`
 * groups the addresses by id, asks each enabled source once for all ids, and merges what it finds
 * into every address with that id. The records come from the same three stores that `load` loads.
 * Both methods do nothing if `isUsed` finds no use for them in the settings.
 */
import { Container, Inject, Service } from '../../core/dependencyInjection';
import { MdAddress } from '../../masterData/mdAddress';
import { MdAnonymous } from '../../masterData/mdAnonymous';
import { MdCustomer } from '../../masterData/mdCustomer';
import { MdSettings } from '../../masterData/mdSettings';
import type { Address } from '../data/address';
import { isInitialized } from '../data/lazy';
import type { Job } from '../data/task/job';
import type { Transaction } from '../data/task/transaction';

type Found = NonNullable<Address['masterData']>;

const PRINCIPAL = 'KESSAN_PRINCIPAL';

const jobAddresses = [
  'dispatcher',
  'addressee',
  'freightPayer',
  'dispatchPartner',
  'receivingPartner',
  'principalPartner',
  'haulier',
] as const;

/** Adds master data to the addresses of tours. */
@Service()
export class AddressMasterData {
  @Inject(() => MdSettings) private readonly mdSettings!: MdSettings;

  constructor() {
    Container.fillInjectionsOf(this);
  }

  /** Resolves when the stored records are available. They are only read some time after the start of the app. */
  async load(): Promise<void> {
    if (!this.isUsed()) return;
    // All three stores are loaded, whichever of them the settings enable, and one failure rejects
    // the whole promise.
    await Promise.all([
      Container.get(MdCustomer).load(),
      Container.get(MdAnonymous).load(),
      Container.get(MdAddress).load(),
    ]);
  }

  enrich(stops: readonly Transaction[], jobs: readonly Job[]): void {
    if (!this.isUsed()) return;
    const addresses = new Map<string, Address[]>();
    const gather = (address: Address) => {
      // Several objects can share an id: a stop and two jobs at address A give one key with three
      // addresses, and all three get the record. Addresses without an id are left out.
      if (address.id) addresses.set(address.id, [...(addresses.get(address.id) ?? []), address]);
    };
    for (const { target } of stops) gather(target.address);
    // Partners that are not initialized are passed over without being read.
    for (const { target } of jobs)
      for (const name of jobAddresses) if (isInitialized(target, name)) gather(target[name]);
    const ids = Array.from(addresses.keys());
    if (ids.length === 0) return;

    const attach = (id: string, found: Found) => {
      // The spread keeps what an earlier source attached: a customer record stays when an address
      // record follows.
      for (const address of addresses.get(id) ?? []) address.masterData = { ...address.masterData, ...found };
    };
    const { customer, anonymous, addressData } = this.mdSettings.getGroup('core.masterData');
    if (customer !== 'no')
      for (const record of Container.get(MdCustomer).getCustomerMasterData(ids))
        attach(record.id, { customer: record });
    if (anonymous?.includes(PRINCIPAL))
      for (const record of Container.get(MdAnonymous).getAnonymousMasterData(PRINCIPAL, ids))
        attach(record.id, { kessanPrincipal: record });
    if (addressData.enable)
      for (const record of Container.get(MdAddress).getAddressMasterData(ids))
        attach(record.addrId, { address: record });
  }

  private isUsed(): boolean {
    const { customer, anonymous } = this.mdSettings.getGroup('core.masterData');
    return customer !== 'no' || !!anonymous?.includes(PRINCIPAL);
  }
}

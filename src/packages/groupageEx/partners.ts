import type { CollectedSigner } from '../../viewmodel/groupage/signers';
import type { GroupageModule } from './groupageEx';
import { distinct, type Item, type Items, tasksOf, toItems } from './items';

type Kind = 'customer' | 'kessanPrincipal' | 'address';
type Fields = Record<string, unknown>;
interface Block extends Fields {
  tourMasterData?: (Fields & { no?: string })[];
}

const isSide = (side?: string): side is 'dispatcher' | 'addressee' =>
  side === 'dispatcher' || side === 'addressee';

const isGiven = (value: unknown) => value !== undefined && value !== null && value !== '';

/** Whether all of the values are equal to `value`. Without `isAll`, one of them is enough. */
const compare = (values: readonly unknown[], value: unknown, isAll?: boolean) =>
  isAll ? values.every((own) => own === value) : values.some((own) => own === value);

/** Master data of the addresses of stops and consignments. */
export const partners = {
  _getAddressMasterData(kind: Kind = 'customer', side?: string, item?: Item | null): Block | undefined {
    const set = this.groupage.data();
    const task = item ?? tasksOf(set, isSide(side) ? 'job' : 'tra')[0];
    const level: string | undefined = task?.getLevel();
    if (!task || (level !== 'tra' && level !== 'job')) return undefined;
    const name = level === 'tra' ? 'address' : isSide(side) ? side : 'addressee';
    const target = task.target as unknown as Record<string, { masterData?: Record<string, unknown> | null }>;
    return (target[name]?.masterData?.[kind] ?? undefined) as Block | undefined;
  },

  /**
   * Reads a field of a customer's data for the registered tour. If there are no data for this tour, the data of the
   * first tour are used, unless `noFallback` is set. If no tour is found or its data lack the field, the general data
   * of the customer are used.
   */
  _readCustomer(block: Block, field: string, noFallback?: boolean): unknown {
    const tours = block.tourMasterData ?? [];
    const own = tours.find(({ no }) => no === this.registration.tourNo());
    const tour = own ?? (noFallback ? undefined : tours[0]);
    return tour && field in tour ? tour[field] : block[field];
  },

  getBaseDataCustomer(field: string, side?: string, item?: Item | null): unknown {
    const block = this._getAddressMasterData('customer', side, item);
    return (block && this._readCustomer(block, field)) ?? {};
  },

  getBaseDataPrincipal(field: string, side = 'dispatcher', item?: Item | null): unknown {
    return this._getAddressMasterData('kessanPrincipal', side, item)?.[field] ?? {};
  },

  getBaseDataAddress(field: string, side = 'dispatcher', item?: Item | null): unknown {
    return this._getAddressMasterData('address', side, item)?.[field] ?? {};
  },

  compareValueInBaseDataCustomer(
    field: string,
    value: unknown,
    items: Items,
    isAll?: boolean,
    side?: string,
    noFallback?: boolean,
  ): boolean {
    const values: unknown[] = [];
    for (const item of toItems(items)) {
      const block = this._getAddressMasterData('customer', side, item);
      if (block) values.push(this._readCustomer(block, field, noFallback) ?? null);
    }
    return compare(values, value, isAll);
  },

  compareValueInBaseDataCustomerTra(
    field: string,
    value: unknown,
    isAll?: boolean,
    noFallback?: boolean,
  ): boolean {
    const stops = tasksOf(this.groupage.data(), 'tra');
    return this.compareValueInBaseDataCustomer(field, value, stops, isAll, 'address', noFallback);
  },

  compareValueInBaseDataCustomerJob(
    field: string,
    value: unknown,
    isAll?: boolean,
    side?: string,
    noFallback?: boolean,
  ): boolean {
    const jobs = tasksOf(this.groupage.data(), 'job');
    return this.compareValueInBaseDataCustomer(field, value, jobs, isAll, side, noFallback);
  },

  _compareBlocks(
    kind: Kind,
    field: string,
    value: unknown,
    items: Items,
    side = 'dispatcher',
    isAll?: boolean,
  ): boolean {
    const values = toItems(items).map((item) => this._getAddressMasterData(kind, side, item)?.[field]);
    return compare(values.filter(isGiven), value, isAll);
  },

  compareValueInBaseDataPrincipal(
    field: string,
    value: unknown,
    items: Items,
    side?: string,
    isAll?: boolean,
  ): boolean {
    return this._compareBlocks('kessanPrincipal', field, value, items, side, isAll);
  },

  compareValueInBaseDataAddress(
    field: string,
    value: unknown,
    items: Items,
    side?: string,
    isAll?: boolean,
  ): boolean {
    return this._compareBlocks('address', field, value, items, side, isAll);
  },

  compareValueInBaseDataPrincipalTra(field: string, value: unknown, isAll?: boolean): boolean {
    const stops = tasksOf(this.groupage.data(), 'tra');
    return this.compareValueInBaseDataPrincipal(field, value, stops, 'address', isAll);
  },

  compareValueInBaseDataAddressTra(field: string, value: unknown, isAll?: boolean): boolean {
    const stops = tasksOf(this.groupage.data(), 'tra');
    return this.compareValueInBaseDataAddress(field, value, stops, 'address', isAll);
  },

  compareValueInBaseDataPrincipalJob(field: string, value: unknown, isAll?: boolean, side?: string): boolean {
    const jobs = tasksOf(this.groupage.data(), 'job');
    return this.compareValueInBaseDataPrincipal(field, value, jobs, side, isAll);
  },

  compareValueInBaseDataAddressJob(field: string, value: unknown, isAll?: boolean, side?: string): boolean {
    const jobs = tasksOf(this.groupage.data(), 'job');
    return this.compareValueInBaseDataAddress(field, value, jobs, side, isAll);
  },

  getLastSignerForTransactions(): true {
    this.lastSigner = distinct(this._gatherFromStops('lastSignerList'));
    return true;
  },

  getLastEmailForTransactions(): true {
    this.lastEmails = distinct(this._gatherFromStops('lastEmailList'));
    return true;
  },

  _gatherFromStops(name: 'lastSignerList' | 'lastEmailList'): string[] {
    const all: string[] = [];
    for (const { target } of this.groupage.data().tra()) all.push(...target[name]);
    return all;
  },

  setSignature(signers?: CollectedSigner[] | null): boolean {
    if (!signers) return false;
    const { groupage } = this;
    if (groupage.signerList.length > 0) groupage.signerList.push(...signers);
    else groupage.signerList = signers;
    return true;
  },
} satisfies ThisType<GroupageModule>;

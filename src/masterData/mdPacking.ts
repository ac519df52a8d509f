import { type Observable, observable } from 'knockout';
import { Service } from '../core/dependencyInjection';
import { toggle } from '../model/data/listMeta';
import { MdArrayManager } from './mdArrayManager';

/** Whether a packing is selected on the screen. */
export class Meta {
  readonly checked: Observable<boolean> = observable(false);

  switchChecked(): void {
    toggle(this.checked);
  }
}

/** An entry of the list, mostly a kind of packing. Two entries contain the reason codes and the statuses instead. */
export interface PackingEntry {
  id?: string;
  text?: string;
  icon?: string;
  sortId?: number;
  externalId?: string;
  flags?: { useAsUnitType?: boolean } & Record<string, unknown>;
  /** The value of one piece. */
  valueOfPacking?: number;
  valueOfPackingCurrency?: string;
  maxQuantityOfPacking?: number;
  /** The partners and kinds of orders for which the packing is reserved. */
  dispatcherAddrIds?: string[];
  orderCodes?: string[];
  /** The branches that use the packing. */
  filter?: { branch?: string }[];
  differenceReasonCodes?: unknown[];
  statusList?: unknown[];
  meta?: Meta;
}

@Service()
export class MdPacking extends MdArrayManager<PackingEntry> {
  constructor() {
    super('packing', {
      request: (model, parameters) => model.requestPackingMasterData(parameters?.lastRequestTime),
    });
  }

  override setData(data: PackingEntry[]): void {
    super.setData(data);
    this.addMeta();
  }

  addNewMeta(): Meta {
    return new Meta();
  }

  addMeta(): void {
    for (const entry of this.data) entry.meta = this.addNewMeta();
  }

  getPacking(): PackingEntry[] {
    return this.data.filter((entry) => 'id' in entry);
  }

  getUnitPacking(): PackingEntry[] {
    return this.data.filter((entry) => entry.flags?.useAsUnitType === true);
  }

  /** Returns the packing for this branch, including packing that is for all branches. */
  getPackingByBranch(branch: string): PackingEntry[] {
    return this.getPacking().filter((entry) =>
      entry.filter?.some((filter) => !filter.branch || filter.branch === branch),
    );
  }

  /** Returns the flags of all entries of the list. */
  getFlags(): PackingEntry['flags'][] {
    return this.data.map(({ flags }) => flags);
  }

  /** Returns the branches that use a packing. */
  getFilter(id: string): PackingEntry['filter'] {
    return this.data.find((entry) => entry.id === id)?.filter;
  }

  getIds(): (string | undefined)[] {
    return this.data.map((entry) => entry.id);
  }

  getPackingIconById(id: string): string | undefined {
    return this.data.find((entry) => entry.id === id)?.icon;
  }

  getDifferenceReasonCodes(): unknown[] {
    return this.data.find((entry) => entry.differenceReasonCodes)?.differenceReasonCodes ?? [];
  }

  getPackingStatusList(): unknown[] {
    return this.data.find((entry) => entry.statusList)?.statusList ?? [];
  }
}

import { type Observable, observable, observableArray } from 'knockout';
import { applyMixin } from '../core/applyMixin';
import { Container, Inject } from '../core/dependencyInjection';
import { Reporting } from '../device/reporting';
import type { PackingEntry as PackingKind } from '../masterData/mdPacking';
import type { AddressData } from '../model/data/addressData';
import { EditPacking, EditPackingMeta, type PackingRow } from '../model/data/editPacking';
import type { PackingAccountTransactionHost } from '../model/data/packingAccountTransactionHost';
import { Model } from '../model/model';
import { accounts, type TransactionCounter } from './loadingEquipment/accounts';
import { booking } from './loadingEquipment/booking';
import { rows } from './loadingEquipment/equipmentRows';
import type { PackingParent } from './packing/packingParent';
import { steps } from './packing/steps';

const operations = { ...accounts, ...booking, ...rows, ...steps };
type Operations = typeof operations;

/** The members of the module's view model that the exchange uses. */
export interface LoadingEquipmentParent
  extends Pick<PackingParent, 'groupage' | 'settings' | 'i18nTranslate'> {
  readonly registration: { branch(): string };
  viewAllowNext(element: Element): boolean;
}

interface LoadingEquipmentSettings {
  sortByMasterData?: boolean;
  addOnlyNewPackingFromList?: boolean;
  editAddress?: string;
  editVehicleRegNo?: boolean;
  noPackingDiff?: boolean;
  signature?: { enable?: string; signer?: string; coSigner?: string };
}

export interface LoadingEquipmentVm extends Operations {}

/**
 * Pallets and boxes that are exchanged with a partner outside of a tour, and booked to accounts. Pages and settings use
 * its members by name. Each file in `loadingEquipment/` adds the members for one concern.
 */
export class LoadingEquipmentVm {
  @Inject(() => Model) readonly model!: Model;
  @Inject(() => Reporting) readonly reporting!: Reporting;

  /** The settings of the module at the time when it was opened. */
  readonly settings: LoadingEquipmentSettings;
  readonly packingData = observableArray<PackingRow>();
  readonly activePackingData = observable<PackingRow | undefined>();
  /** The kinds of packing for the selected partner. */
  mdPackingList: PackingKind[] = [];
  /** The kinds of packing that the driver can add to the list. */
  readonly mdPackingListForView = observableArray<PackingKind>();

  /** The signature as a picture in a data URL, like `coSignature`. */
  readonly signature = observable('');
  readonly signatureLength = observable(0);
  readonly signerName = observable('');
  readonly coSignature = observable('');
  readonly coSignatureLength = observable(0);
  readonly coSignerName = observable('');
  readonly vehicleRegNo = observable('');

  /** The type of the partner's account: "supplier", "principal", "customer" or "branch". */
  readonly addressType = observable('supplier');
  readonly selectedAddress: Observable<AddressData | undefined> = observable();
  readonly doneTransactions = observableArray<PackingAccountTransactionHost>();
  /** The booked amounts by the kind of packing. */
  readonly counterTransactions = observable<Record<string, TransactionCounter>>({});
  /** Whether the driver enters the delivered amounts, not the returned ones. */
  readonly useConverseView = observable(false);

  /** Only used by pages, like the fields below. */
  readonly packingRemark = observable('');
  readonly remark = observable('');
  readonly signatureAvailable = observable(false);
  readonly firstColumnEdit = observable(false);
  readonly packingAddress = observable();
  packingIds: string[] = [];
  activeIndex = 0;

  constructor(readonly baseVm: LoadingEquipmentParent) {
    Container.fillInjectionsOf(this);
    this.settings = baseVm.settings() ?? {};
  }

  destroy(): void {}

  /** Replaces the list by one new entry. Its member `collection` is a list that contains the entry's data. */
  createNewPackingStructure(): void {
    const entry = this.addMetaDataToItem(new EditPacking());
    const list = this.packingData as unknown as ReturnType<typeof observableArray<object>>;
    list([Object.assign(entry, { collection: observableArray([entry.data()]) })]);
  }

  addMetaDataToItem<T extends object>(item: T): T & { meta: EditPackingMeta } {
    return Object.assign(item, { meta: new EditPackingMeta() });
  }
}

applyMixin(LoadingEquipmentVm.prototype, operations);

import { type Observable, observable, observableArray } from 'knockout';
import { Container, Inject } from '../core/dependencyInjection';
import { joinMembers } from '../core/joinMembers';
import { Reporting } from '../device/reporting';
import type { PackingEntry as PackingKind } from '../masterData/mdPacking';
import type { AddressData } from '../model/data/addressData';
import { EditPacking, EditPackingMeta, type PackingRow } from '../model/data/editPacking';
import type { PackingAccountTransactionHost } from '../model/data/packingAccountTransactionHost';
import { Model } from '../model/model';
import { accounts, type TransactionCounter } from './loadingEquipment/accounts';
import { booking } from './loadingEquipment/booking';
import { rows } from './loadingEquipment/rows';
import type { PackingParent } from './packing/parent';
import { steps } from './packing/steps';

const operations = { ...accounts, ...booking, ...rows, ...steps };
type Operations = typeof operations;

/** What the exchange uses of the module that it belongs to. */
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
 * Pallets and boxes that are exchanged with a partner outside of a tour, and booked to accounts. Pages and settings
 * name its members. Each file in `loadingEquipment/` holds one concern.
 */
export class LoadingEquipmentVm {
  @Inject(() => Model) readonly model!: Model;
  @Inject(() => Reporting) readonly reporting!: Reporting;

  /** Those of the module as it was opened. */
  readonly settings: LoadingEquipmentSettings;
  readonly packingData = observableArray<PackingRow>();
  readonly activePackingData = observable<PackingRow | undefined>();
  /** What the selected partner can have. */
  mdPackingList: PackingKind[] = [];
  /** Those that the driver can add. */
  readonly mdPackingListForView = observableArray<PackingKind>();

  /** Pictures as data URLs. */
  readonly signature = observable('');
  readonly signatureLength = observable(0);
  readonly signerName = observable('');
  readonly coSignature = observable('');
  readonly coSignatureLength = observable(0);
  readonly coSignerName = observable('');
  readonly vehicleRegNo = observable('');

  /** "supplier", "principal" or "customer": whose account it is. */
  readonly addressType = observable('supplier');
  readonly selectedAddress: Observable<AddressData | undefined> = observable();
  readonly doneTransactions = observableArray<PackingAccountTransactionHost>();
  /** By kind. */
  readonly counterTransactions = observable<Record<string, TransactionCounter>>({});
  /** The driver enters what is given, not what comes back. */
  readonly useConverseView = observable(false);

  /** For pages. */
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

  /** Begins with one entry that holds its rows itself. */
  createNewPackingStructure(): void {
    const entry = this.addMetaDataToItem(new EditPacking());
    const list = this.packingData as unknown as ReturnType<typeof observableArray<object>>;
    list([Object.assign(entry, { collection: observableArray([entry.data()]) })]);
  }

  addMetaDataToItem<T extends object>(item: T): T & { meta: EditPackingMeta } {
    return Object.assign(item, { meta: new EditPackingMeta() });
  }
}

joinMembers(LoadingEquipmentVm.prototype, operations);

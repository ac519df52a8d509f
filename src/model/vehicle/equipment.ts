import type { DateTime } from '../../core/date';
import { Container, Inject, Service } from '../../core/dependencyInjection';
import { parseOr } from '../../core/json';
import { whileBusy } from '../../core/whileBusy';
import { ReportingLevel } from '../../device/reporting';
import { ItemManagementTransaction } from '../data/itemManagementTransaction';
import type { LoadingUnit } from '../data/loadingUnit';
import type { LoadingUnitSet } from '../data/loadingUnitSet';
import type { MiscItem } from '../data/miscItem';
import type { PackingAccountTransactionHost } from '../data/packingAccountTransactionHost';
import { WorkTransmission } from '../driverWork/workTransmission';
import { logModel } from '../modelLog';
import { Practice } from '../practice';
import { Registration } from '../registration/registration';
import { Repository } from '../repository/repository';
import { WebserviceQueue } from '../sending/webserviceQueue';
import { StoredTexts } from '../storedTexts';
import { TaskType } from '../webservice/task/wsqTask';
import { DoItemTransactionTask } from '../webservice/task/wsqTaskDoItemTransaction';
import { DoPackingTransactionTask } from '../webservice/task/wsqTaskDoPackingTransaction';
import { SetLoadingUnitStatusTask } from '../webservice/task/wsqTaskSetLoadingUnitStatus';
import { SetMiscItemStatusTask } from '../webservice/task/wsqTaskSetMiscItemStatus';
import { WebService } from '../webservice/webservice';

/** When a list was last brought up to date by the back-end, and for which branch. */
export interface LastRequest {
  /** ISO 8601. */
  timestamp: string;
  branch?: string;
}

/** Loading units, load carriers and other items: what the driver notes, and what the back-end knows. */
@Service()
export class Equipment {
  @Inject(() => StoredTexts) private readonly texts!: StoredTexts;
  @Inject(() => Repository) private readonly repository!: Repository;
  @Inject(() => WorkTransmission) private readonly workTransmission!: WorkTransmission;
  @Inject(() => Registration) private readonly registration!: Registration;
  @Inject(() => WebserviceQueue) private readonly webserviceQueue!: WebserviceQueue;
  @Inject(() => WebService) private readonly webService!: WebService;
  @Inject(() => Practice) private readonly practice!: Practice;

  private lastUpdateLoadingUnitRequestTime: LastRequest | null = null;
  private lastUpdateMiscItemRequestTime: LastRequest | null = null;

  constructor() {
    Container.fillInjectionsOf(this);
    this.texts.follow('lastUpdateLoadingUnitRequestTime', (text) => {
      this.lastUpdateLoadingUnitRequestTime = parseOr<LastRequest | null>(text, null);
    });
    this.practice.practiceEndedEvent.add(() => this.setLastUpdateMiscItemRequestTime(null));
  }

  getLoadingUnitData(...filter: Parameters<Repository['loadLoadingUnits']>): Promise<LoadingUnitSet> {
    return whileBusy(false, () => this.repository.loadLoadingUnits(...filter));
  }

  /** @param isKnown the back-end has it in this state */
  saveLoadingUnit(unit: LoadingUnit, isKnown?: boolean): Promise<void> {
    return whileBusy(false, () => this.repository.saveLoadingUnit(unit, isKnown));
  }

  /** What is found out about the place of a unit is no news of the driver. */
  saveLoadingUnitAddress(unit: LoadingUnit): Promise<void> {
    return whileBusy(false, () => this.repository.saveLoadingUnitAddress(unit));
  }

  /** The next request asks for all of them again. */
  async deleteLoadingUnits(...filter: Parameters<Repository['deleteLoadingUnits']>): Promise<void> {
    try {
      await whileBusy(false, () => this.repository.deleteLoadingUnits(...filter));
    } finally {
      this.setLastUpdateLoadingUnitRequestTime(null);
      await this.texts.save('lastUpdateLoadingUnitRequestTime', null);
    }
  }

  sendUnsentLoadingUnits(): Promise<void> {
    return this.workTransmission.handOver(false, async () => {
      const set = await this.repository.loadUnsentLoadingUnits();
      if (set.loadingUnits().length === 0) return;
      const task = SetLoadingUnitStatusTask.create(set, this.registration.getRegistration());
      await this.webserviceQueue.enqueue(task, this.repository.readinessOfLoadingUnits(set));
    });
  }

  /** Those of the registered branch, or all that the device may know. */
  requestLoadingUnitsByBranches(
    ofBranch: boolean,
    lastRequestTime?: DateTime | string,
    includeDeleted?: boolean,
    onlyAvailable?: boolean,
  ): Promise<LoadingUnit[]> {
    const branches = ofBranch ? [this.registration.getBranch()] : undefined;
    return this.askAfter(TaskType.SetLoadingUnitStatus, () =>
      this.webService.getLoadingUnitsByBranches(branches, lastRequestTime, includeDeleted, onlyAvailable),
    );
  }

  requestLoadingUnitsByStatusValue(
    ...question: Parameters<WebService['getLoadingUnitsByStatusValue']>
  ): Promise<LoadingUnit[]> {
    return this.askAfter(TaskType.SetLoadingUnitStatus, () =>
      this.webService.getLoadingUnitsByStatusValue(...question),
    );
  }

  getLastUpdateLoadingUnitRequestTime(): LastRequest | null {
    return this.lastUpdateLoadingUnitRequestTime;
  }

  setLastUpdateLoadingUnitRequestTime(request: LastRequest | null): void {
    this.lastUpdateLoadingUnitRequestTime = request;
  }

  getMiscItemData(...filter: Parameters<Repository['loadMiscItems']>): Promise<MiscItem[]> {
    return whileBusy(false, () => this.repository.loadMiscItems(...filter));
  }

  /** @param isKnown the back-end has it in this state */
  saveMiscItem(item: MiscItem, isKnown?: boolean): Promise<void> {
    return whileBusy(false, () => this.repository.saveMiscItem(item, isKnown));
  }

  /** The next request asks for all of them again. */
  async deleteMiscItem(...filter: Parameters<Repository['deleteMiscItems']>): Promise<void> {
    try {
      await whileBusy(false, () => this.repository.deleteMiscItems(...filter));
    } finally {
      this.setLastUpdateMiscItemRequestTime(null);
    }
  }

  sendUnsentMiscItems(): Promise<void> {
    return this.workTransmission.handOver(false, async () => {
      const items = await this.repository.loadUnsentMiscItems();
      if (items.length === 0) return;
      const task = SetMiscItemStatusTask.create(items, this.registration.getRegistration());
      await this.webserviceQueue.enqueue(task, this.repository.readinessOfMiscItems(items));
    });
  }

  getLastUpdateMiscItemRequestTime(): LastRequest | null {
    return this.lastUpdateMiscItemRequestTime;
  }

  setLastUpdateMiscItemRequestTime(request: LastRequest | null): void {
    this.lastUpdateMiscItemRequestTime = request;
  }

  requestDoLoadingEquipmentTransaction(
    transactions: readonly PackingAccountTransactionHost[],
  ): Promise<void> {
    const { registration } = this;
    return this.webserviceQueue.enqueue(
      DoPackingTransactionTask.create(transactions, registration.getBranch(), registration.getRegistration()),
    );
  }

  /** What this device has booked. */
  requestPackingAccountTransactionsFromDevice(
    from: DateTime,
    to: DateTime,
  ): Promise<PackingAccountTransactionHost[]> {
    const deviceNo = this.registration.getDeviceId();
    return this.askAfter(TaskType.DoPackingTransaction, () =>
      this.webService.getPackingAccountTransactionsFromDevice(from, to, deviceNo),
    );
  }

  /** @param filter in the form of the back-end */
  requestPackingAccountTransactions(filter: object): Promise<PackingAccountTransactionHost[]> {
    return this.askAfter(TaskType.DoPackingTransaction, () =>
      this.webService.getPackingAccountTransactions(filter),
    );
  }

  requestDoItemTransaction(transactions: readonly ItemManagementTransaction[]): Promise<void> {
    const registration = this.registration.getRegistration();
    return this.webserviceQueue.enqueue(DoItemTransactionTask.create(transactions, registration));
  }

  /** @param key names the stored text that has the items in training mode */
  async requestItemTransactions(driverNo: string, key: string): Promise<ItemManagementTransaction[]> {
    if (!this.practice.isTrainingModeEnabled())
      return this.askAfter(TaskType.DoItemTransaction, () => this.webService.getItemTransactions(driverNo));
    const text = await this.texts.load(key);
    if (!text) return [];
    try {
      const { items }: { items: string[] } = JSON.parse(text);
      return items.map((no) => Object.assign(new ItemManagementTransaction(), { item: { no } }));
    } catch (error) {
      const message = `failed to parse persistant data key${error instanceof Error ? error.message : error}`;
      logModel('requestItemTransactions', message, 'communication', [], ReportingLevel.CRITICAL);
      return [];
    }
  }

  /** What the driver has noted arrives before: the answer would show him how it was. */
  private askAfter<Answer>(reported: TaskType, ask: () => Promise<Answer>): Promise<Answer> {
    return whileBusy(false, async () => {
      await this.webserviceQueue.run(reported);
      return ask();
    });
  }
}

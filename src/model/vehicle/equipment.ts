/*
 * Keeps equipment data in the repository and exchanges it with the back-end through the queue.
 * Changes to loading units and miscellaneous items are first saved locally, and a later call moves
 * the unsent ones into the queue; transactions of packing and items are queued at once. Questions
 * go through askAfter, which first runs the queued tasks of the matching type. Two times of the
 * last update are held in memory, and deleting the data resets them, so that the next request is a
 * full one.
 */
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
import { Registration } from '../registration/registration';
import { Repository } from '../repository/repository';
import { WebserviceQueue } from '../sending/webserviceQueue';
import { StoredTexts } from '../storedTexts';
import { TrainingState } from '../trainingState';
import { TaskType } from '../webservice/task/wsqTask';
import { DoItemTransactionTask } from '../webservice/task/wsqTaskDoItemTransaction';
import { DoPackingTransactionTask } from '../webservice/task/wsqTaskDoPackingTransaction';
import { SetLoadingUnitStatusTask } from '../webservice/task/wsqTaskSetLoadingUnitStatus';
import { SetMiscItemStatusTask } from '../webservice/task/wsqTaskSetMiscItemStatus';
import { WebService } from '../webservice/webservice';

/** When a list was last updated by the back-end, and for which branch. */
export interface LastRequest {
  /** ISO 8601. */
  timestamp: string;
  branch?: string;
}

/**
 * Stores and sends the driver's changes to loading units, packing and miscellaneous items, and requests their data from
 * the back-end.
 */
@Service()
export class Equipment {
  @Inject(() => StoredTexts) private readonly texts!: StoredTexts;
  @Inject(() => Repository) private readonly repository!: Repository;
  @Inject(() => WorkTransmission) private readonly workTransmission!: WorkTransmission;
  @Inject(() => Registration) private readonly registration!: Registration;
  @Inject(() => WebserviceQueue) private readonly webserviceQueue!: WebserviceQueue;
  @Inject(() => WebService) private readonly webService!: WebService;
  @Inject(() => TrainingState) private readonly trainingState!: TrainingState;

  /**
   * Null means that no earlier update counts. This one is also restored from a stored text,
   * whereas this class keeps the time for miscellaneous items in memory only.
   */
  private lastUpdateLoadingUnitRequestTime: LastRequest | null = null;
  private lastUpdateMiscItemRequestTime: LastRequest | null = null;

  constructor() {
    // Has to come first, because the subscriptions below already use the injected fields.
    Container.fillInjectionsOf(this);
    this.texts.subscribe('lastUpdateLoadingUnitRequestTime', (text) => {
      this.lastUpdateLoadingUnitRequestTime = parseOr<LastRequest | null>(text, null);
    });
    // A time that was set during training must not limit the requests after it.
    this.trainingState.practiceEndedEvent.add(() => this.setLastUpdateMiscItemRequestTime(null));
  }

  getLoadingUnitData(...filter: Parameters<Repository['loadLoadingUnits']>): Promise<LoadingUnitSet> {
    return whileBusy(false, () => this.repository.loadLoadingUnits(...filter));
  }

  /** @param isKnown whether the back-end already has this state */
  saveLoadingUnit(unit: LoadingUnit, isKnown?: boolean): Promise<void> {
    return whileBusy(false, () => this.repository.saveLoadingUnit(unit, isKnown));
  }

  /** Stores the place of a unit. It is not sent, because the driver has not changed it. */
  saveLoadingUnitAddress(unit: LoadingUnit): Promise<void> {
    return whileBusy(false, () => this.repository.saveLoadingUnitAddress(unit));
  }

  /** Deletes loading units. The next request asks for all of them again. */
  async deleteLoadingUnits(...filter: Parameters<Repository['deleteLoadingUnits']>): Promise<void> {
    try {
      await whileBusy(false, () => this.repository.deleteLoadingUnits(...filter));
    } finally {
      // Runs even if the deletion fails, since the time must not claim data that may be gone.
      // Memory is cleared before the text is saved, so a failing save cannot leave the old time in
      // use here.
      this.setLastUpdateLoadingUnitRequestTime(null);
      await this.texts.save('lastUpdateLoadingUnitRequestTime', null);
    }
  }

  sendUnsentLoadingUnits(): Promise<void> {
    return this.workTransmission.moveToQueue(false, async () => {
      // The units are read inside the callback, when the move takes place, and not when the method
      // is called. A second call that runs after the first has marked its units therefore finds
      // nothing left to send.
      const set = await this.repository.loadUnsentLoadingUnits();
      // Without this, an empty request would be queued.
      if (set.loadingUnits().length === 0) return;
      const task = SetLoadingUnitStatusTask.create(set, this.registration.getRegistration());
      // The statement that marks the units as sent is handed over together with the task, so that
      // both are stored in one transaction. If they were written separately, an app killed in
      // between could lose the change or send it twice.
      await this.webserviceQueue.enqueue(task, this.repository.markLoadingUnitsSentSql(set));
    });
  }

  /** @param ofBranch requests only units of the registered branch, instead of all that the device may know */
  requestLoadingUnitsByBranches(
    ofBranch: boolean,
    lastRequestTime?: DateTime | string,
    includeDeleted?: boolean,
    onlyAvailable?: boolean,
  ): Promise<LoadingUnit[]> {
    // With branch 12 registered, the request names the list with 12 as its one entry. Undefined
    // sets no limit to a branch.
    const branches = ofBranch ? [this.registration.getBranch()] : undefined;
    // Waits for queued status changes. Units that are saved but not yet queued are not moved by
    // this method, so call sendUnsentLoadingUnits before it if the answer has to include them.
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

  /**
   * Changes the value in memory only. To let it outlast a restart, the caller also has to save it
   * as the stored text lastUpdateLoadingUnitRequestTime.
   */
  setLastUpdateLoadingUnitRequestTime(request: LastRequest | null): void {
    this.lastUpdateLoadingUnitRequestTime = request;
  }

  getMiscItemData(...filter: Parameters<Repository['loadMiscItems']>): Promise<MiscItem[]> {
    return whileBusy(false, () => this.repository.loadMiscItems(...filter));
  }

  /** @param isKnown whether the back-end already has this state */
  saveMiscItem(item: MiscItem, isKnown?: boolean): Promise<void> {
    return whileBusy(false, () => this.repository.saveMiscItem(item, isKnown));
  }

  /** Deletes items. The next request asks for all of them again. */
  async deleteMiscItem(...filter: Parameters<Repository['deleteMiscItems']>): Promise<void> {
    try {
      await whileBusy(false, () => this.repository.deleteMiscItems(...filter));
    } finally {
      // Also runs after a failed deletion. There is no stored text to clear for these items.
      this.setLastUpdateMiscItemRequestTime(null);
    }
  }

  sendUnsentMiscItems(): Promise<void> {
    // Works like sendUnsentLoadingUnits: the items are read inside the callback, an empty list
    // queues nothing, and the marks are stored along with the task.
    return this.workTransmission.moveToQueue(false, async () => {
      const items = await this.repository.loadUnsentMiscItems();
      if (items.length === 0) return;
      const task = SetMiscItemStatusTask.create(items, this.registration.getRegistration());
      await this.webserviceQueue.enqueue(task, this.repository.markMiscItemsSentSql(items));
    });
  }

  getLastUpdateMiscItemRequestTime(): LastRequest | null {
    return this.lastUpdateMiscItemRequestTime;
  }

  setLastUpdateMiscItemRequestTime(request: LastRequest | null): void {
    this.lastUpdateMiscItemRequestTime = request;
  }

  /**
   * Queues the transactions directly, without a copy among the unsent records of the repository.
   * The promise settles with the storing in the queue and does not wait for the back-end's answer.
   */
  requestDoLoadingEquipmentTransaction(
    transactions: readonly PackingAccountTransactionHost[],
  ): Promise<void> {
    const { registration } = this;
    return this.webserviceQueue.enqueue(
      DoPackingTransactionTask.create(transactions, registration.getBranch(), registration.getRegistration()),
    );
  }

  /** Requests the bookings of packing that this device has made. */
  requestPackingAccountTransactionsFromDevice(
    from: DateTime,
    to: DateTime,
  ): Promise<PackingAccountTransactionHost[]> {
    // Read before the wait for the queue, so the question is about the device number at the time
    // of the call.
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

  /**
   * Like the packing transactions, these go directly into the queue, so requestItemTransactions
   * waits for them by their task type.
   */
  requestDoItemTransaction(transactions: readonly ItemManagementTransaction[]): Promise<void> {
    const registration = this.registration.getRegistration();
    return this.webserviceQueue.enqueue(DoItemTransactionTask.create(transactions, registration));
  }

  /** @param key name of the stored text that contains the items in training mode */
  async requestItemTransactions(driverNo: string, key: string): Promise<ItemManagementTransaction[]> {
    // Outside of training the key is not used. In training neither the queue nor the back-end is
    // touched.
    if (!this.trainingState.isTrainingModeEnabled())
      return this.askAfter(TaskType.DoItemTransaction, () => this.webService.getItemTransactions(driverNo));
    const text = await this.texts.load(key);
    // A text that was never stored means that the driver has no items.
    if (!text) return [];
    try {
      // The text {"items":["A1","B2"]} gives two transactions whose item numbers are A1 and B2. If
      // the list is missing, map throws, and the catch below handles that like broken JSON.
      const { items }: { items: string[] } = JSON.parse(text);
      return items.map((no) => Object.assign(new ItemManagementTransaction(), { item: { no } }));
    } catch (error) {
      // An unreadable text is logged as critical, but the caller gets an empty list and can go on.
      const message = `failed to parse persistant data key${error instanceof Error ? error.message : error}`;
      logModel('requestItemTransactions', message, 'communication', [], ReportingLevel.CRITICAL);
      return [];
    }
  }

  /**
   * Sends the driver's changes, and then asks the back-end. In the other order, the answer would not contain these
   * changes.
   */
  private askAfter<Answer>(reported: TaskType, ask: () => Promise<Answer>): Promise<Answer> {
    // Runs just the tasks of the given type, so that an unrelated request that is stuck does not
    // block the question. If the run fails, ask is not called and the caller gets the error,
    // because an answer without the driver's changes would be out of date.
    return whileBusy(false, async () => {
      await this.webserviceQueue.run(reported);
      return ask();
    });
  }
}

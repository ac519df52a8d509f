import { observable, observableArray } from 'knockout';
import type { MasterDataParameters } from '../contracts/masterDataRequests';
import { moment } from '../core/date';
import { writtenValue } from '../core/defineProps';
import { Container, Inject } from '../core/dependencyInjection';
import { ignoreError } from '../core/ignoreError';
import type { OneOrMore } from '../core/oneOrMore';
import { Reporting } from '../device/reporting';
import { MdMiscItem } from '../masterData/mdMiscItem';
import { MdSettings } from '../masterData/mdSettings';
import { type MiscItem, MiscItemMeta } from '../model/data/miscItem';
import type { Registration } from '../model/data/registrationRecord';
import { Model } from '../model/model';
import type { MiscItemFilter } from '../model/webservice/operations/itemOperations';
import { TaskType } from '../model/webservice/task/wsqTask';
import type { RegistrationFields } from './registration/fields';
import { copyServerValues, countStatuses, endProgress } from './tracked/itemStatuses';
import { fillOrigin } from './tracked/origin';
import { getTimeSinceStatus, times } from './tracked/times';

const REQUEST_TIME = 'lastUpdateMiscItemRequestTime';

const state = ['currentState', 'keyValuePairs'] as const;
const status = ['currentStatus', 'currentStatusValidTime', 'dateTime', 'stateSummaryList'] as const;

/** The members of the module's view model that miscellaneous items use. */
export interface MiscItemParent {
  readonly registration: RegistrationFields;
}

export interface MiscItemVm extends Readonly<typeof times> {}

/**
 * Keys, devices and other items that are handed between branches and drivers. Pages and settings use its members by
 * name.
 */
export class MiscItemVm {
  @Inject(() => MdSettings) readonly mdSettings!: MdSettings;
  @Inject(() => Reporting) readonly reporting!: Reporting;
  @Inject(() => Model) readonly model!: Model;
  @Inject(() => MdMiscItem) readonly mdMiscItem!: MdMiscItem;

  checkpoint = 'NEUTRAL';
  settingPath = 'miscItem';
  checkpointSettings: object = {};
  /** The items, the newest first. */
  readonly data = observableArray<MiscItem>();
  readonly activeData = observable<MiscItem | undefined>();
  /** Items that the driver has saved since the last request for an update. */
  private readonly savedMeanwhile = new Set<MiscItem>();

  constructor(readonly baseVm: MiscItemParent) {
    Container.fillInjectionsOf(this);
    this.mdSettings.addListener(this._onSettingsChanged, this);
    this.model.practiceEndedEvent.add(this._showReal, this);
  }

  destroy(): void {
    this.mdSettings.removeListener(this._onSettingsChanged, this);
    this.model.practiceEndedEvent.remove(this._showReal, this);
  }

  /** Shows the real items after training mode. Otherwise, the next entry would store and send data from practice. */
  _showReal(): void {
    const ident = this.activeData()?.ident;
    this.resetData();
    this.getData(ident).catch(ignoreError);
  }

  _onSettingsChanged(): void {
    this.checkpointSettings = this.mdSettings.getSettings<object>(`miscItem.${this.checkpoint}`) ?? {};
  }

  setInitialConfigPath(checkpoint: string, prefix?: string): string {
    if (prefix) this.settingPath = `${prefix}.${checkpoint}`;
    this._onSettingsChanged();
    return this.settingPath;
  }

  setInitialCheckpoint(checkpoint?: string): void {
    if (!checkpoint) return;
    this.checkpoint = checkpoint;
    this._onSettingsChanged();
  }

  setActiveEntry(item: MiscItem): boolean {
    this.activeData()?.meta?.active(false);
    item.meta?.active(true);
    this.activeData(item);
    return true;
  }

  resetData(): void {
    this.activeData(undefined);
  }

  setData(items: MiscItem[]): void {
    for (const item of items) item.meta = new MiscItemMeta();
    this.data(items);
  }

  /** Shows the stored items. */
  async getData(activeIdent?: string): Promise<void> {
    this.setData(await this.model.getMiscItemData());
    const active = activeIdent && this.findByMiscItemByIdent(activeIdent);
    if (active) this.setActiveEntry(active);
  }

  findByMiscItemByIdent(ident: string): MiscItem | undefined {
    return this.data().find((item) => item.ident === ident);
  }

  addMiscItem(item: MiscItem): void {
    if (item.ident && !this.findByMiscItemByIdent(item.ident)) this.data.unshift(item);
  }

  deleteMiscItem(item: MiscItem): void {
    this.data.remove(item);
  }

  /** Updates the items from the back-end, which always answers with all of them. */
  async setDataRequest(
    filter: MasterDataParameters & MiscItemFilter,
    deleteFirst?: { checkpoint?: string } | null,
  ): Promise<void> {
    const timestamp = moment().toISOString();
    this.savedMeanwhile.clear();
    // The driver's entries are sent first, because the answer would otherwise replace them by older states.
    await this.model.sendUnsentMiscItems();
    await this.model.webserviceQueue.run(TaskType.SetMiscItemStatus);
    const { content } = (await this.model.requestMiscItemMasterData(filter)) ?? {};
    const items = (content ?? []) as MiscItem[];
    if (items.length === 0) return;
    // During the request, the driver may have made more entries, even for items that are deleted below. So these
    // entries are put into the queue first.
    if (items.some(({ deleted }) => deleted)) await this.model.sendUnsentMiscItems();
    if (deleteFirst) await this.deleteMiscItemsForProcess(deleteFirst.checkpoint);
    const branch = this.baseVm.registration.branch();
    this.model.setLastUpdateMiscItemRequestTime({ timestamp });
    this.model.savePersistantData(REQUEST_TIME, JSON.stringify({ timestamp, branch })).catch(ignoreError);
    this.updateServerData(items).catch(ignoreError);
  }

  /** Shows items from the back-end at once. Resolves when they are stored. */
  async updateServerData(items: readonly MiscItem[]): Promise<void> {
    const writes: Promise<void>[] = [];
    for (const item of items) {
      const local = this.findByMiscItemByIdent(item.ident);
      if (item.deleted) {
        if (local) writes.push(this.deleteSingleMiscItem(local));
        continue;
      }
      if (local) {
        if (local.meta?.inProgress() || this.savedMeanwhile.has(local)) continue;
        // If an item has no status, the back-end has only sent its state, so the local status is kept.
        const names = item.currentStatus ? [...state, ...status] : state;
        if (!copyServerValues(local, item, names)) continue;
      } else {
        item.meta = new MiscItemMeta();
        this.addMiscItem(item);
      }
      writes.push(this.model.saveMiscItem(local ?? item, true));
    }
    await Promise.all(writes);
  }

  countMiscItemsStatus(values?: OneOrMore<string>): number {
    return countStatuses(this.data(), values);
  }

  async saveData(value: string | null | undefined, item: MiscItem): Promise<void> {
    this.savedMeanwhile.add(item);
    if (value) item.currentStatus = value;
    if (!writtenValue(item, 'dateTime')?.isValid()) item.dateTime = moment();
    await this.model.saveMiscItem(item, false);
  }

  async sendUnsentMiscItems(): Promise<void> {
    await this.model.sendUnsentMiscItems();
    const describe = ({ ident }: MiscItem) => `miscItem in progress: ${ident}`;
    endProgress(this.data(), this.reporting, 'sendUnsentMiscItems', describe);
  }

  /** Deletes one item, the items of a checkpoint, or all. The driver's entries are put into the queue before. */
  async deleteMiscItemsForProcess(checkpoint?: string, item?: MiscItem): Promise<void> {
    await this.model.sendUnsentMiscItems();
    await this.model.deleteMiscItem(checkpoint, item);
    this.data([]);
  }

  deleteAllMiscItems(): Promise<void> {
    return this.deleteMiscItemsForProcess();
  }

  /** Deletes the active item unless another one is given. */
  async deleteSingleMiscItem(given?: MiscItem): Promise<void> {
    const item = given ?? this.activeData();
    if (!item) return;
    await this.model.deleteMiscItem(item.checkpoint, item);
    const shown = this.findByMiscItemByIdent(item.ident);
    if (shown) this.data.remove(shown);
  }

  _getOriginForNewMiscItem(origin: Registration): boolean {
    return fillOrigin(origin, this.baseVm.registration);
  }

  /** Returns how long ago the status ended, in whole units. If it has no end, returns how long ago it began. */
  getStatusTimeDiff(item?: MiscItem | null, timeUnit: 'minutes' | 'hours' | 'days' = 'minutes'): number {
    return getTimeSinceStatus(item, timeUnit, false);
  }

  checkForUpdate(...parameters: Parameters<MdMiscItem['checkForUpdate']>): Promise<void> {
    return this.mdMiscItem.checkForUpdate(...parameters);
  }

  getKeyValuePairByKey(item: MiscItem, key: string) {
    return item.getKeyValuePairByKey(key);
  }
}

Object.assign(MiscItemVm.prototype, times);

import { moment } from '../../core/date';
import { ignoreError } from '../../core/ignoreError';
import { elapsedTime } from '../../core/time';
import type { MdLoadingUnit } from '../../masterData/mdLoadingUnit';
import { type LoadingUnit, LoadingUnitMeta } from '../../model/data/loadingUnit';
import type { LoadingUnitVm } from '../loadingUnitVm';
import { copyServerValues } from '../tracked/itemStatuses';

const REQUEST_TIME = 'lastUpdateLoadingUnitRequestTime';

/** Members whose values from the back-end replace the local ones. */
const fromBackend = [
  'addrId',
  'externalNo',
  'symbolicName',
  'licenseNumber',
  'subType',
  'truckType',
  'addr',
  'owner',
  'swapBodyPosition',
  'parkingPosition',
  'action',
  'currentStatus',
  'currentState',
  'currentStatusValidTime',
  'dateTime',
  'remark',
  'keyValuePairs',
  'addInfoKeyValuePairs',
  'checkpoint',
  'stateSummaryList',
] as const satisfies (keyof LoadingUnit)[];

/** The units to delete before new ones are stored. */
interface DeletedBefore {
  checkpoint?: string;
  parentAddressId?: string;
}

/** Updates the units from the back-end. */
export const updates = {
  async setDataRequest(
    onlyChanges = false,
    includeDeleted?: boolean,
    deleteFirst?: DeletedBefore | null,
    ofBranch = false,
    onlyAvailable?: boolean,
  ): Promise<void> {
    const askedAt = elapsedTime();
    const branch = this.baseVm.registration.branch();
    const isOfBranch = ofBranch || !!this.checkpointSettings.dataRequest?.filterDataRequest?.branch;
    const requestedBranch = isOfBranch ? branch : '';
    const last = onlyChanges ? this.model.getLastUpdateLoadingUnitRequestTime() : null;
    // If the clock was wrong, the stored time may be in the future. It is not used then, because the back-end would not
    // return any changes until that time.
    const isUsable =
      last &&
      (last.branch ?? '') === requestedBranch &&
      !this.model.getBackendTime(askedAt).isBefore(last.timestamp);
    const lastTime = isUsable ? last.timestamp : undefined;
    this._markUpdate(true);
    try {
      // The driver's entries are sent first, because the answer would otherwise replace them by older states.
      await this.model.sendUnsentLoadingUnits();
      const units = await this.model.requestLoadingUnitsByBranches(
        isOfBranch,
        lastTime,
        includeDeleted,
        onlyAvailable,
      );
      if (units.length === 0) return;
      // During the request, the driver may have made more entries, even for units that are deleted below. So these
      // entries are put into the queue first.
      if (units.some(({ deleted }) => deleted)) await this.model.sendUnsentLoadingUnits();
      if (deleteFirst)
        await this.deleteLoadingUnitsForProcess(deleteFirst.checkpoint, deleteFirst.parentAddressId);
      const timestamp = this.model.getBackendTime(askedAt).toISOString();
      this.model.setLastUpdateLoadingUnitRequestTime({ timestamp, branch: requestedBranch });
      // The time is stored after the units, because the next start only asks for changes since this time.
      this.updateServerData(units)
        .then(() => this.model.savePersistantData(REQUEST_TIME, JSON.stringify({ timestamp, branch })))
        .catch(ignoreError);
      this.sortLoadingUnits();
    } finally {
      this._markUpdate(false);
    }
  },

  _markUpdate(isRunning: boolean): void {
    for (const { meta } of this.data().loadingUnits()) meta?.setUpdateInProgress(isRunning);
  },

  /** Shows units from the back-end at once. Resolves when they are stored. */
  async updateServerData(units: readonly LoadingUnit[]): Promise<void> {
    const { filterTruckTypes = [] } = this.checkpointSettings;
    const writes: Promise<void>[] = [];
    for (const unit of units) {
      if (filterTruckTypes.length > 0 && !filterTruckTypes.includes(unit.truckType)) continue;
      const local = this.data().findByEquipmentId(unit.equipmentId, this.checkpoint, unit.truckType);
      if (unit.deleted) {
        if (local) writes.push(this.deleteSingleLoadingUnit(local));
        continue;
      }
      // The answer does not replace a unit on which the driver is working, or was working during the request.
      if (local?.meta?.wasInProgressDuringUpdate()) continue;
      const { parentAddressId: addrId, checkpoint } = this;
      Object.assign(unit, { addrId, checkpoint, meta: new LoadingUnitMeta() });
      const isChanged = !local || copyServerValues(local, unit, fromBackend);
      const shown = local ?? unit;
      this.setLocationName(shown);
      this.setOwnerName(shown);
      if (!local) this.data().addLoadingUnit(unit, this.checkpoint);
      if (isChanged) writes.push(this.model.saveLoadingUnit(shown, true));
    }
    await Promise.all(writes);
  },

  async getLoadingUnitStatusHistory(): Promise<void> {
    this.localData([]);
    const { loadingUnitTypes, period, statusValues } =
      this.checkpointSettings.requestLoadingUnitStatusHistory!;
    const to = moment().startOf('day').add(1, 'day');
    const units = await this.model.requestLoadingUnitsByStatusValue(
      this.checkpoint,
      [this.baseVm.registration.branch()],
      loadingUnitTypes,
      { from: to.clone().subtract(period, 'days').toISOString(), to: to.toISOString() },
      statusValues,
    );
    for (const unit of units) unit.meta = new LoadingUnitMeta();
    this.localData.push(...units);
    if (units.length > 0) this.sortLoadingUnits();
  },

  checkForUpdate(...parameters: Parameters<MdLoadingUnit['checkForUpdate']>): Promise<void> {
    return this.mdLoadingUnit.checkForUpdate(...parameters);
  },
} satisfies ThisType<LoadingUnitVm>;

/*
 * Decides which loading units a screen shows, in what order, and which one is active. The setup
 * methods store the settings path, checkpoint and address. `getData` builds a filter from them,
 * loads the stored units, adds planned ones and hands the set to `setData`, which installs and
 * sorts it. The filter stays in `_filter`, so `_showReal` can repeat the same query. Checkpoint
 * and address must therefore be set before `getData`, which reads them at the moment of the call.
 */
import type { Address } from '../../model/data/address';
import { LoadingUnit, LoadingUnitMeta } from '../../model/data/loadingUnit';
import type { LoadingUnitSet } from '../../model/data/loadingUnitSet';
import type { ProcessStatus, TourLoadingUnit } from '../../model/data/status/processStatus';
import type { Job } from '../../model/data/task/job';
import type { Process } from '../../model/data/task/process';
import { tryExpression } from '../groupage/tryExpression';
import type { LoadingUnitVm } from '../loadingUnitVm';

/** The id for "no address", which matches the units of all addresses. */
const EVERYWHERE = '0';

/**
 * Replaces any former meta, so flags such as the active one start afresh.
 */
const addMeta = (unit: LoadingUnit): void => {
  unit.meta = new LoadingUnitMeta();
};

/**
 * Looks only at the first stop of the first job. A gap at any level gives undefined instead of an
 * error.
 */
const getFirstTour = (jobs: readonly Job[] = []): Process | undefined => {
  const [stop] = jobs[0]?.tra() ?? [];
  const [tour] = stop?.pro() ?? [];
  return tour;
};

const getLoadedUnits = ({ target }: Process): TourLoadingUnit[] =>
  (target as ProcessStatus).loadingUnitList ?? [];

/** The loading units that a screen works on. */
export const selection = {
  // Without a prefix the former path stays, but the settings are evaluated again anyway.
  setInitialConfigPath(checkpoint: string, prefix?: string): string {
    if (prefix) this.settingPath = `${prefix}.${checkpoint}`;
    this._onSettingsChanged();
    return this.settingPath;
  },

  setInitialCheckpoint(checkpoint?: string): void {
    if (checkpoint) this.checkpoint = checkpoint;
  },

  setInitialData(
    checkpoint?: string,
    jobs: readonly Job[] = [],
    address?: Address | null,
    ignoresJobs = false,
  ): boolean {
    this.setInitialCheckpoint(checkpoint);
    // With `ignoresJobs`, or without jobs, there is no stop, and only the given address can count.
    const [stop] = (!ignoresJobs && jobs[0]?.tra()) || [];
    const planned = stop?.target.address;
    // A given address wins over the planned one, which needs to be valid or at least have an id.
    const place = address ?? (planned?.valid || planned?.id ? planned : undefined);
    const { depotAddressId } = this.checkpointSettings;
    if (place) {
      // A place without an id is stored as '0', so units of all addresses match. The depot is used
      // only if there is no place at all, and it leaves `fullAddress` as it was.
      this.parentAddressId = place.id || EVERYWHERE;
      this.fullAddress = place;
    } else if (depotAddressId && depotAddressId !== EVERYWHERE) this.parentAddressId = depotAddressId;
    return true;
  },

  setData(set: LoadingUnitSet): void {
    // The loop covers units that are already in the set, the handler those that the set reports
    // later.
    set.loadingUnits().forEach(addMeta);
    set.beforeChangeEvent.add(({ item }) => addMeta(item));
    // The set must be installed before sorting, because `sortLoadingUnits` works on `this.data()`.
    this.data(set);
    this.sortLoadingUnits();
  },

  /**
   * Shows the stored units of a checkpoint, and the planned units of the tours.
   *
   * @param fromEverywhere also shows units at other addresses
   */
  async getData(
    jobs?: readonly Job[],
    processes?: readonly Process[],
    proTaskIds: readonly string[] = [],
    jobTaskIds: readonly string[] = [],
    checkpoint?: string,
    truckTypes?: readonly string[],
    activeId?: string,
    fromEverywhere = false,
  ): Promise<void> {
    const { getLoadingUnitDataForJobTaskId, registeringNew } = this.checkpointSettings;
    this._filter = [
      checkpoint || this.checkpoint,
      fromEverywhere ? EVERYWHERE : this.parentAddressId,
      truckTypes,
      getLoadingUnitDataForJobTaskId ? jobTaskIds : undefined,
    ];
    const set = await this.model.getLoadingUnitData(...this._filter);
    set.proTaskIds(proTaskIds.length ? [...proTaskIds] : this.getTaskIdsForLevel(jobs, processes, 'pro'));
    set.jobTaskIds(jobTaskIds.length ? [...jobTaskIds] : this.getTaskIdsForLevel(jobs, processes, 'job'));
    const units = set.loadingUnits();
    const loaded = this.getLoadingUnitFromGroupageData(jobs, processes);
    // Unless new units may be registered, planned units only fill the list up to the planned
    // number. With X stored and A and B planned, A is added (1 < 2), but B is not (2 < 2).
    for (const unit of loaded) {
      const isKnown = units.some(({ equipmentId }) => equipmentId === unit.equipmentId);
      if (!isKnown && (registeringNew || units.length < loaded.length)) units.push(unit);
    }
    this.setData(set);
    const active = activeId && set.findByEquipmentId(activeId, this.checkpoint);
    if (active) this.setActiveEntry(active);
  },

  /** Shows the real units after training mode. Otherwise, the next entry would store and send data from practice. */
  async _showReal(): Promise<void> {
    // The id must be read first, because `resetData` clears the active unit.
    const activeId = this.activeData()?.equipmentId;
    this.resetData();
    const filter = this._filter ?? [this.checkpoint, this.parentAddressId];
    const units = (await this.model.getLoadingUnitData(...filter)).loadingUnits();
    units.forEach(addMeta);
    // Only the units are exchanged. The set itself stays, and with it its task ids.
    this.data().loadingUnits(units);
    this.sortLoadingUnits();
    // The units are newly read objects, so the former active one is found by its id.
    const active = units.find(({ equipmentId }) => equipmentId === activeId);
    if (active) this.setActiveEntry(active);
  },

  /** Returns the units that the back-end has planned for the tours. */
  getLoadingUnitFromGroupageData(jobs?: readonly Job[], processes: readonly Process[] = []): LoadingUnit[] {
    const tour = getFirstTour(jobs);
    const planned = ([] as TourLoadingUnit[]).concat(...(tour ? [tour] : processes).map(getLoadedUnits));
    return planned.map(({ no, type, position, fillingLevel, subType }) =>
      Object.assign(new LoadingUnit(), {
        equipmentId: no,
        truckType: type,
        swapBodyPosition: position,
        fillingLevel,
        subType,
        checkpoint: this.checkpoint,
      }),
    );
  },

  /** Returns the back-end's ids of the tours or consignments to which the units belong. */
  getTaskIdsForLevel(jobs: readonly Job[] = [], processes: readonly Process[] = [], level: string): string[] {
    const tour = getFirstTour(jobs);
    // If there are jobs without a tour, the result for 'pro' is empty; the processes count only
    // without jobs.
    const tours = jobs.length === 0 ? processes : tour ? [tour] : [];
    const tasks = level === 'pro' ? tours : level === 'job' ? jobs : [];
    return tasks.map(({ hostTaskRefId }) => hostTaskRefId);
  },

  sortLoadingUnits(): boolean {
    const rule = this.checkpointSettings.loadingUnitManagerList?.sortFunction;
    if (!rule) return false;
    // A result that is not a number counts as 0, so the two units rank as equal.
    const compare = (itemA: LoadingUnit, itemB: LoadingUnit): number =>
      Number(tryExpression(rule, { self: this, itemA, itemB })) || 0;
    this.localData.sort(compare);
    this.data().loadingUnits.sort(compare);
    return true;
  },

  setActiveEntry(unit: LoadingUnit): boolean {
    // The former unit must lose its flag before `activeData` is overwritten, or two units would be
    // marked as active.
    this.activeData()?.meta?.active(false);
    unit.meta?.active(true);
    this.activeData(unit);
    const { currentStatus } = unit;
    this.activeMasterStatus(currentStatus ? this.getMasterStatusVorValue(unit, currentStatus) : {});
    return true;
  },

  // Clears only the selection; the units in `data()` stay.
  resetData(): void {
    this.activeMasterStatus({});
    this.activeData(undefined);
  },
} satisfies ThisType<LoadingUnitVm>;

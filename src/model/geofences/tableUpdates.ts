import { deepEquals } from '../../core/deepEquals';
import { listOf, type OneOrMore } from '../../core/oneOrMore';
import type { GeoFence } from '../data/geoFence';
import { OrderState } from '../data/orderState';
import type { Transaction } from '../data/task/transaction';
import { GeoFenceState, GeoFenceTableEntry, idsOf } from './geoFenceEntry';
import { depotKind, type GeoFenceKind, stopKind, tourKind, vehicleKind } from './geoFenceKinds';
import type { GeoFenceMonitor } from './geoFenceMonitor';
import { afterArrival, isSamePlace } from './transitions';

const shapes = ['CIRCLE', 'POLYGON'];

type Stop = Pick<GeoFenceTableEntry, 'taskIdList' | 'transactions' | 'addressMatchcode' | 'orderState'>;

/** Notes which stops the vehicle has reached or left according to their statuses. */
function readStatuses(entry: GeoFenceTableEntry, taskIds: readonly string[]): void {
  const { transactions, arrived, departed } = entry;
  for (const id of taskIds) {
    const stop = transactions.find(({ taskRefId }) => taskRefId === id);
    const orderState = stop?.currentStatus.orderState ?? entry.orderState;
    if (orderState >= OrderState.ARRIVED) arrived.add(id);
    if (orderState >= OrderState.DEPARTED) departed.add(id);
  }
}

function stateOf({ taskIdList, departed, arrivalStatusAlreadySent }: GeoFenceTableEntry): GeoFenceState {
  if (taskIdList.every((id) => departed.has(id))) return GeoFenceState.STATE_OUTSIDE_END;
  return arrivalStatusAlreadySent ? GeoFenceState.STATE_INSIDE : GeoFenceState.STATE_OUTSIDE_START;
}

/** Adds the stops with these ids to an entry. */
function addStops(
  entry: GeoFenceTableEntry,
  { taskIdList, transactions }: Stop,
  ids: readonly string[],
): void {
  entry.taskIdList = [...entry.taskIdList, ...taskIdList.filter((id) => ids.includes(id))];
  entry.transactions = [
    ...entry.transactions,
    ...transactions.filter(({ taskRefId }) => ids.includes(taskRefId)),
  ];
}

/** Updates the table of geofences when the tour, the depots or the vehicle change. */
export const tableUpdates = {
  /**
   * Begins an update. The caller then adds all geofences of the tour again, and calls `finishUpdate`. Geofences of
   * depots and of the vehicle stay.
   */
  prepareUpdate(): void {
    this._geoFenceBackupTable = this._geoFenceTable;
    this._formerEntries.clear();
    for (const entry of this._ofKind(tourKind))
      for (const id of idsOf(entry)) this._formerEntries.set(id, entry);
    this._geoFenceTable = this._geoFenceTable.filter(({ application }) =>
      [depotKind.application, vehicleKind.application].includes(application),
    );
  },

  /** @param geoFence the geofence of the address, or the list from the plan of a stop */
  addGeoFence(
    type: 'tour' | 'stop',
    taskIdList: string[],
    transactions: Transaction[],
    geoFence: OneOrMore<GeoFence> | null | undefined,
    addressMatchcode: string,
    orderState: number,
  ): void {
    if (!this._settings[`${type}Geofence`].enableGeofence) return;
    const stop = { taskIdList, transactions, addressMatchcode, orderState };
    for (const fence of listOf(geoFence ?? [])) {
      const text = `Unsupported ${type} geofence type: ${fence.type}`;
      if (!this._isUsable(fence, 'addGeoFence', text, stop)) continue;
      if (type === 'tour') this._addTourGeoFence(fence, stop);
      else this._add(stopKind, fence, stop);
      this._logStop('addGeoFence', `Adding ${type} geofence`, fence, stop);
    }
  },

  /**
   * Adds a geofence of the tour. Known stops keep their entry, so that their arrivals and departures are not lost when
   * the plan changes.
   *
   * `stop` can be a group of stops at one place. These groups depend on the statuses of the stops, so they change
   * during the day. The entries do not: the stops of an entry stay together, and new stops at the same place are added
   * to this entry until the vehicle has left.
   */
  _addTourGeoFence(geoFence: GeoFence, stop: Stop): void {
    let place: GeoFenceTableEntry | undefined;
    const isNew = (id: string) => !this._formerEntries.has(id);
    for (const id of stop.taskIdList) {
      const known = this._formerEntries.get(id);
      if (!known) continue;
      if (!this._geoFenceTable.includes(known)) this._keep(known, geoFence, stop);
      known.orderState = Math.min(known.orderState, stop.orderState);
      addStops(known, stop, [id]);
      if (known.state < GeoFenceState.STATE_OUTSIDE_DELAYED) place ??= known;
    }
    const news = stop.taskIdList.filter(isNew);
    if (news.length === 0) return;
    place ??= this._findFormerVersion(geoFence, stop);
    const entry = place ?? this._add(tourKind, geoFence);
    if (!place) entry.orderState = stop.orderState;
    entry.addressMatchcode = stop.addressMatchcode;
    addStops(entry, stop, news);
    readStatuses(entry, news);
    if (place) return;
    entry.state = stateOf(entry);
    this._restoreVisit(entry);
  },

  /**
   * Returns the entry that the stop had before its plan changed, unless the vehicle has left it or the stop is at
   * another place now.
   */
  _findFormerVersion(geoFence: GeoFence, stop: Stop): GeoFenceTableEntry | undefined {
    const former = idsOf(stop)
      .map((id) => this._formerEntries.get(id))
      .find(
        (entry) =>
          !!entry &&
          entry.state < GeoFenceState.STATE_OUTSIDE_DELAYED &&
          isSamePlace(entry.geoFence, geoFence),
      );
    if (former && !this._geoFenceTable.includes(former)) this._keep(former, geoFence, stop);
    return former;
  },

  /** Adds a former entry to the new table. The caller adds its stops again. */
  _keep(entry: GeoFenceTableEntry, geoFence: GeoFence, { addressMatchcode, orderState }: Stop): void {
    this._geoFenceTable.push(entry);
    Object.assign(entry, { addressMatchcode, orderState, taskIdList: [], transactions: [] });
    // After the arrival, the geofence does not move any more.
    if (entry.state === GeoFenceState.STATE_OUTSIDE_START) entry.geoFence = geoFence;
  },

  finishUpdate(): void {
    for (const entry of this._geoFenceBackupTable)
      if (!this._geoFenceTable.includes(entry)) entry.arrivalPauseTimer?.cancel();
    this._geoFenceBackupTable = [];
    if (this._geoFenceTable.length === 0) this._endLeavePause();
    this._correctFlags();
    this._saveVisits();
    this._logRest('finishUpdate', 'unused non-depot geo-fences deleted');
  },

  /** Deletes the geofences of the tour. Called when the monitoring is switched off. */
  deleteGeoFences(): void {
    this.prepareUpdate();
    for (const { arrivalPauseTimer } of this._geoFenceBackupTable) arrivalPauseTimer?.cancel();
    this._geoFenceBackupTable = [];
    this._correctFlags();
    this._log('deleteGeoFences', 'all non-depot/vehicle geo-fences deleted');
  },

  addDepotGeoFence(geoFence?: GeoFence | null): void {
    this._addPlace(depotKind, geoFence, 'addDepotGeoFence');
  },

  removeAllDepotGeoFences(): void {
    this._removeAll(depotKind, 'removeAllDepotGeoFences');
  },

  addVehicleGeoFence(geoFence?: GeoFence | null): void {
    this._addPlace(vehicleKind, geoFence, 'addVehicleGeoFence');
  },

  removeAllVehicleGeoFences(): void {
    this._removeAll(vehicleKind, 'removeAllVehicleGeoFences');
  },

  /**
   * Replaces the geofences of a kind. Unchanged ones keep their state, because the vehicle may just have left one of
   * them.
   */
  replacePlaces(kind: GeoFenceKind, geoFences: readonly GeoFence[]): void {
    const stays = (entry: GeoFenceTableEntry) => geoFences.some((other) => deepEquals(other, entry.geoFence));
    this._geoFenceTable = this._geoFenceTable.filter(
      (entry) => entry.application !== kind.application || stays(entry),
    );
    for (const geoFence of geoFences) this._addPlace(kind, geoFence, 'replacePlaces');
    this._correctFlags();
  },

  /** Notes a status that the driver has entered for a stop. Returns whether the stop has a geofence. */
  updateGeoFenceState(taskRefId: string, orderState: number): boolean {
    const log = (text: string, taskIds: string) =>
      this._log('updateGeoFenceState', text, [['taskIds', taskIds]]);
    const entry = this._findGeoFenceEntry(taskRefId, tourKind, this._geoFenceTable);
    if (!entry) {
      log('no geo-fence for this task!', taskRefId);
      return false;
    }
    entry.orderState = orderState;
    const { forceArrivalDetection, forceDepartureDetection } = this._settings.tourGeofence;
    const isOver = entry.state === GeoFenceState.STATE_OUTSIDE_END;
    if (orderState >= OrderState.DEPARTED) entry.departed.add(taskRefId);
    if (orderState >= OrderState.ARRIVED && !forceArrivalDetection) entry.arrived.add(taskRefId);
    // Several stops can share this geofence. Its state only changes when all of them have been reached or left.
    const taskIds = JSON.stringify(entry.taskIdList);
    if (orderState >= OrderState.DEPARTED && !forceDepartureDetection && !isOver) {
      if (entry.taskIdList.every((id) => entry.departed.has(id))) {
        log('existing geo-fence moves to STATE_OUTSIDE_END', taskIds);
        this._changeState(entry, GeoFenceState.STATE_OUTSIDE_END);
        this._startLeavePause();
        this._correctFlags();
      }
    } else if (orderState >= OrderState.ARRIVED && !forceArrivalDetection) {
      const isOutside = entry.state === GeoFenceState.STATE_OUTSIDE_START && entry.arrivalStatusAlreadySent;
      if (isOutside && entry.geoFence.leaveTypeList.includes('EXCEEDING_MAX_SPEED')) {
        log('manual arrival, state transition follows', taskIds);
        this._changeState(entry, afterArrival(this._settings));
      } else log('manual arrival, intentionally no state transition', taskIds);
    }
    this._saveVisits();
    return true;
  },

  _findGeoFenceEntry(
    taskRefId: string,
    { application }: GeoFenceKind,
    table?: readonly GeoFenceTableEntry[] | null,
  ): GeoFenceTableEntry | null {
    const isMeant = (entry: GeoFenceTableEntry) =>
      entry.application === application && entry.taskIdList.includes(taskRefId);
    return table?.find(isMeant) ?? null;
  },

  _add({ application, init }: GeoFenceKind, geoFence: GeoFence, stop?: Stop): GeoFenceTableEntry {
    const entry = new GeoFenceTableEntry(application, init ?? GeoFenceState.STATE_OUTSIDE_START, geoFence);
    this._geoFenceTable.push(Object.assign(entry, stop));
    return entry;
  },

  _addPlace(kind: GeoFenceKind, geoFence: GeoFence | null | undefined, functionName: string): void {
    if (!geoFence || !this._isUsable(geoFence, functionName, `${geoFence.type} not supported yet`)) return;
    // If the same geofence were added twice, each entry would save its own activities.
    if (this._ofKind(kind).some((entry) => deepEquals(entry.geoFence, geoFence))) return;
    this._add(kind, geoFence);
    this._log(functionName, geoFence.type);
  },

  _removeAll(kind: GeoFenceKind, functionName: string): void {
    this._geoFenceTable = this._geoFenceTable.filter(({ application }) => application !== kind.application);
    this._logRest(functionName, `all ${kind.name} geo-fences deleted`);
  },

  _isUsable(geoFence: GeoFence, functionName: string, refusal: string, stop?: Stop): boolean {
    const isKnown = shapes.includes(geoFence.type);
    const isUsable = isKnown && geoFence.geoCoordinateList.length > 0;
    if (!isUsable)
      this._logStop(functionName, isKnown ? 'geofence without coordinates' : refusal, geoFence, stop);
    return isUsable;
  },

  _logStop(functionName: string, text: string, { type }: GeoFence, stop?: Stop): void {
    const { taskIdList, addressMatchcode, orderState } = stop ?? {};
    this._log(functionName, text, [
      ['type', type],
      ...(stop
        ? ([
            ['taskIdList', taskIdList],
            ['addressMatchcode', addressMatchcode],
            ['orderState', orderState],
          ] as const)
        : []),
    ]);
  },

  _logRest(functionName: string, text: string): void {
    this._log(functionName, text, [['remaining', this._geoFenceTable.length]]);
  },
} satisfies ThisType<GeoFenceMonitor>;

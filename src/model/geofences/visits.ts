import { moment } from '../../core/date';
import { ignoreError } from '../../core/ignoreError';
import { GeoFenceState, type GeoFenceTableEntry, idsOf } from './geoFenceEntry';
import { tourKind } from './geoFenceKinds';
import type { GeoFenceMonitor } from './geoFenceMonitor';

/** The name under which the visits are stored. */
export const TOUR_VISITS = 'tourVisits';

/** When the vehicle arrived at a stop of the tour, and when it left, in ISO 8601. */
interface Visit {
  entered: string;
  left?: string;
}

export type Visits = Record<string, Visit | undefined>;

/**
 * Stores the visits of stops, because the app may end before a workflow has stored an arrival or a departure. The next
 * start of the app reports the arrivals and departures that the statuses of the stops still lack.
 */
export const visits = {
  /** Stores the visits of all stops whose departure has no status yet. */
  _saveVisits(): void {
    const present: Visits = {};
    for (const { enterTime, leaveTime, taskIdList, transactions, departed } of this._ofKind(tourKind)) {
      if (!enterTime) continue;
      const visit = { entered: enterTime.toISOString(), ...(leaveTime && { left: leaveTime.toISOString() }) };
      const open = taskIdList.filter((id) => !departed.has(id));
      // While the vehicle is at the stop, the dispatcher may change the stop, and its new version then belongs to the
      // same visit. So `idsOf` adds the id that all versions share.
      for (const id of leaveTime ? open : idsOf({ taskIdList: open, transactions })) present[id] = visit;
    }
    const text = JSON.stringify(present);
    if (text === JSON.stringify(this._visits)) return;
    this._visits = present;
    this.texts.save(TOUR_VISITS, text).catch(ignoreError);
  },

  /** Sets a new entry to the state that it had when the app ended. */
  _restoreVisit(entry: GeoFenceTableEntry): void {
    const ids = idsOf(entry);
    // If a former version of the stop has an entry, the stop has moved: the visit was at its former place.
    if (ids.some((id) => this._formerEntries.has(id))) return;
    const visit = ids.map((id) => this._visits[id]).find(Boolean);
    if (!visit || entry.state === GeoFenceState.STATE_OUTSIDE_END) return;
    entry.enterTime = moment(visit.entered);
    entry.leaveTime = visit.left ? moment(visit.left) : null;
    entry.state = visit.left ? GeoFenceState.STATE_OUTSIDE_DELAYED : GeoFenceState.STATE_INSIDE;
  },
} satisfies ThisType<GeoFenceMonitor>;

import { moment } from '../../core/date';
import { ignoreError } from '../../core/ignoreError';
import { GeoFenceState, type GeoFenceTableEntry, idsOf } from './geoFenceEntry';
import { tourKind } from './geoFenceKinds';
import type { GeoFenceMonitor } from './geoFenceMonitor';

/** The name under which they are stored. */
export const TOUR_VISITS = 'tourVisits';

/** When the vehicle came to a stop, and when it left, as ISO 8601. */
interface Visit {
  entered: string;
  left?: string;
}

export type Visits = Record<string, Visit | undefined>;

/**
 * The app can end at a stop, on the way out, or before a workflow has written down what was noticed. What is missing in
 * the statuses of the stops then is told by the next start.
 */
export const visits = {
  /** Until the departure from a stop has its status. */
  _saveVisits(): void {
    const present: Visits = {};
    for (const { enterTime, leaveTime, taskIdList, transactions, departed } of this._ofKind(tourKind)) {
      if (!enterTime) continue;
      const visit = { entered: enterTime.toISOString(), ...(leaveTime && { left: leaveTime.toISOString() }) };
      const open = taskIdList.filter((id) => !departed.has(id));
      // Where the vehicle has left, another plan is another visit.
      for (const id of leaveTime ? open : idsOf({ taskIdList: open, transactions })) present[id] = visit;
    }
    const text = JSON.stringify(present);
    if (text === JSON.stringify(this._visits)) return;
    this._visits = present;
    this.texts.save(TOUR_VISITS, text).catch(ignoreError);
  },

  /** Puts a new geofence where the vehicle was when the app ended. */
  _restoreVisit(entry: GeoFenceTableEntry): void {
    const ids = idsOf(entry);
    // Of a stop that has moved away the former place is known.
    if (ids.some((id) => this._formerEntries.has(id))) return;
    const visit = ids.map((id) => this._visits[id]).find(Boolean);
    if (!visit || entry.state === GeoFenceState.STATE_OUTSIDE_END) return;
    entry.enterTime = moment(visit.entered);
    entry.leaveTime = visit.left ? moment(visit.left) : null;
    entry.state = visit.left ? GeoFenceState.STATE_OUTSIDE_DELAYED : GeoFenceState.STATE_INSIDE;
  },
} satisfies ThisType<GeoFenceMonitor>;

import { type DateTime, moment } from '../../core/date';
import { ignoreError } from '../../core/ignoreError';
import { listOf } from '../../core/oneOrMore';
import { type LogValue, ReportingLevel } from '../../device/logRecord';
import type { GeoPosition } from '../data/geoPosition';
import { GeoFenceState, type GeoFenceTableEntry } from './geoFenceEntry';
import { type GeoFenceKind, geoFenceKinds, tourKind } from './geoFenceKinds';
import type { GeoFenceMonitor } from './geoFenceMonitor';
import { checkGeoFence, type GeoFenceEvent, type Situation, type Transition } from './transitions';
import type { WorkflowEntry } from './workflowEntries';

/** Arrivals or departures that a workflow has to store, with the `taskRefId`s of the stops. */
interface ReportedStatus {
  /** Stops where the vehicle has arrived. */
  ANKG?: string[];
  /** Stops that the vehicle has left. */
  ABFG?: string[];
  /** The time of the arrival or departure. Missing if it is the present time. */
  statusDateTime?: DateTime;
}

/** An arrival that is reported within this time, in milliseconds, gets the present time instead of its own. */
const RECENT = 60_000;

/** The settings that a kind of geofences may have. */
interface KindSettings {
  enterGeofenceActivity: string;
  leaveGeofenceActivity: string;
  entriesEnter: readonly WorkflowEntry[];
  entriesLeave: readonly WorkflowEntry[];
  entriesInitInside?: readonly WorkflowEntry[];
  entriesInitOutside?: readonly WorkflowEntry[];
}

interface Outcome {
  isInside: boolean;
  /**
   * Whether this was the first check of the geofence. It shows where the vehicle is, but not that it has just arrived
   * or left.
   */
  isInitial?: boolean;
  activity?: 'enterGeofenceActivity' | 'leaveGeofenceActivity';
  workflows?: 'entriesEnter' | 'entriesLeave';
}

const outcomes: { [Event in GeoFenceEvent]?: Outcome } = {
  foundInside: { isInside: true, isInitial: true },
  foundOutside: { isInside: false, isInitial: true },
  entered: { isInside: true, activity: 'enterGeofenceActivity', workflows: 'entriesEnter' },
  returned: { isInside: true, activity: 'enterGeofenceActivity', workflows: 'entriesEnter' },
  left: { isInside: false, activity: 'leaveGeofenceActivity', workflows: 'entriesLeave' },
};

const logTexts: { [Event in GeoFenceEvent]?: (name: string) => string } = {
  foundInside: (name) => `init ${name} geo-fence (IN)`,
  foundOutside: (name) => `init ${name} geo-fence (OUT)`,
  entered: (name) => `${name} geo-fence entered (IN)`,
  left: (name) => `${name} geo-fence left (OUT)`,
};

const tourLogTexts: typeof logTexts = {
  entered: () => 'geo-fence entered',
  returned: () => 'geo-fence entered again',
  left: (reason) => `geo-fence left (${reason})`,
};

/** States that wait for a halt of the vehicle: before the arrival, and before a departure is possible. */
const waitingStates = [GeoFenceState.STATE_OUTSIDE_START, GeoFenceState.STATE_INSIDE_VEHICLE_STOP];

/** Adds the time to the status. Returns a list with the status, or an empty list if the status concerns no stop. */
function toStatusList(status: ReportedStatus, time: DateTime | null): ReportedStatus[] {
  if (!(status.ANKG ?? status.ABFG)?.length) return [];
  return [time ? { statusDateTime: time, ...status } : status];
}

/** Checks the geofences with each position, and reports arrivals and departures. */
export const positionChecks = {
  _monitorGeoFences(): void {
    const log = (text: string, values?: LogValue[]) =>
      this._log('_monitorGeoFences', text, values, ReportingLevel.BELOW_NORMAL);
    const position = this.geoModule.getSurePosition();
    if (!position) {
      log('currentPos not available');
      return;
    }
    const { latitude, longitude, speed } = position.coord;
    log('currentPos', [
      ['Latitude', latitude],
      ['Longitude', longitude],
      ['Speed', speed],
    ]);
    const situation = this._describeSituation(position);
    const statuses: ReportedStatus[] = [];
    for (const kind of geoFenceKinds) statuses.push(...this._checkKind(kind, situation));
    this._correctFlags(position);
    this._routeStatuses(statuses);
    this._saveVisits();
  },

  /**
   * Checks the stops of the tour after a halt of the vehicle, even if the device received no positions during the halt.
   *
   * @param places the positions at which the vehicle was seen before and after the halt
   */
  _handleVehicleStop(...places: GeoPosition[]): void {
    if (!this.isGeoFencingEnabled()) return;
    const statuses: ReportedStatus[] = [];
    for (const place of places) {
      const entries = this._ofKind(tourKind).filter(({ state }) => waitingStates.includes(state));
      const situation = { ...this._describeSituation(place, place.coord.datetime), isHalt: true };
      statuses.push(...this._checkEach(tourKind, entries, situation));
    }
    this._routeStatuses(statuses);
    this._saveVisits();
  },

  _describeSituation(position: GeoPosition, now = moment()): Situation {
    return {
      position,
      now,
      settings: this._settings,
      halt: this.geoModule.getLastHalt(),
      isAddressTaken: (entry) => this._isAddressTaken(entry),
      isInUse: ({ taskIdList }) => this._model.checkTransactionsInUse(taskIdList),
    };
  },

  /**
   * Whether the vehicle is already at another stop of the same address. The settings can demand that such stops are
   * reached one after the other.
   */
  _isAddressTaken({ addressMatchcode }: GeoFenceTableEntry): boolean {
    if (this._settings.tourGeofence.sequentialProcessingMode === 'off') return false;
    return this._ofKind(tourKind).some(
      (entry) =>
        entry.addressMatchcode === addressMatchcode &&
        entry.state > GeoFenceState.STATE_OUTSIDE_START &&
        entry.state < GeoFenceState.STATE_OUTSIDE_END,
    );
  },

  _checkKind(kind: GeoFenceKind, situation: Situation): ReportedStatus[] {
    const isTour = kind === tourKind;
    const { sequentialProcessingMode, strictSequentialProcessing } = this._settings.tourGeofence;
    let entries: readonly GeoFenceTableEntry[] = this._ofKind(kind);
    if (isTour && sequentialProcessingMode !== 'off' && strictSequentialProcessing) {
      const [first, ...later] = entries.filter(({ state }) => state !== GeoFenceState.STATE_OUTSIDE_END);
      // The first stop has to be reached first. At later stops, only halts after this moment count.
      for (const entry of later) entry.outsideTime = situation.now;
      entries = listOf(first);
    }
    const areNew = entries.some(({ state }) => state === kind.init);
    const statuses = this._checkEach(kind, entries, situation);
    if (areNew) {
      const isInside = entries.some(({ state }) => kind.inside.includes(state));
      const settings: KindSettings = this._settings[`${kind.name}Geofence`];
      this.workflowFunctionQueue(settings[isInside ? 'entriesInitInside' : 'entriesInitOutside'], null);
    }
    return statuses;
  },

  /**
   * Checks whether the vehicle has reached or left these geofences. Returns the arrivals and departures that have to be
   * stored.
   */
  _checkEach(
    kind: GeoFenceKind,
    entries: readonly GeoFenceTableEntry[],
    situation: Situation,
  ): ReportedStatus[] {
    const isTour = kind === tourKind;
    const statuses: ReportedStatus[] = [];
    for (const entry of entries) {
      // Checked for each entry, because a departure from one stop can begin the pause.
      if (isTour && this._leavePause) continue;
      // Also reports arrivals that are not stored yet: a stop may have been planned where the vehicle already is, or
      // the app may have ended before it could store the arrival.
      if (isTour) statuses.push(...this._takeArrivals(entry));
      const transition = checkGeoFence(entry, situation);
      if (transition) statuses.push(...this._carryOut(kind, entry, transition, situation));
    }
    return statuses;
  },

  _carryOut(
    kind: GeoFenceKind,
    entry: GeoFenceTableEntry,
    transition: Transition,
    situation: Situation,
  ): ReportedStatus[] {
    const { state, event, reason = '' } = transition;
    const { position, settings } = situation;
    const isTour = kind === tourKind;
    const text = event && (isTour ? tourLogTexts[event]?.(reason) : logTexts[event]?.(kind.name));
    // In the mode "stop", an arrival is logged in another way and saves no activity.
    const isHalt = isTour && event === 'entered' && settings.mode === 'stop';
    if (text) this._logPlace(entry, position, text, isHalt);
    this._changeState(entry, state);
    const outcome = event && outcomes[event];
    if (outcome) {
      const { isInside, isInitial } = outcome;
      // The vehicle may still be inside another geofence of the same kind.
      const isAround = isInside || !!this._findAround(kind);
      kind.setFlag(this._model, isAround, isInside ? entry.transactions : null, isInitial);
    }
    const statuses = isTour ? this._describeVisit(entry, transition, situation) : [];
    // The driver has already entered this arrival, so it starts no activity and no workflow.
    if (isTour && event === 'entered' && statuses.length === 0) return [];

    const ofKind: KindSettings = settings[`${kind.name}Geofence`];
    if (outcome?.activity && !isHalt) this._saveActivity(ofKind[outcome.activity], position);
    if (outcome?.workflows) this.workflowFunctionQueue(ofKind[outcome.workflows], entry);
    return statuses;
  },

  /** Returns the arrivals or departures that have to be stored after a transition. */
  _describeVisit(entry: GeoFenceTableEntry, { event, state }: Transition, situation: Situation) {
    if (event === 'returned') entry.leaveTime = null;
    if (state !== GeoFenceState.STATE_OUTSIDE_END) return this._takeArrivals(entry);
    const { forceDepartureDetection } = situation.settings.tourGeofence;
    const ABFG = entry.taskIdList.filter(
      (id) => entry.arrived.has(id) && (forceDepartureDetection || !entry.departed.has(id)),
    );
    return toStatusList({ ABFG }, event === 'released' ? entry.leaveTime : null);
  },

  /** Returns the arrivals that nobody has reported yet, if the vehicle has been seen at the stops. */
  _takeArrivals(entry: GeoFenceTableEntry): ReportedStatus[] {
    const { enterTime, arrived, state, taskIdList } = entry;
    if (!enterTime || state === GeoFenceState.STATE_OUTSIDE_END) return [];
    const ANKG = taskIdList.filter((id) => !arrived.has(id));
    for (const id of ANKG) arrived.add(id);
    return toStatusList({ ANKG }, moment().diff(enterTime) > RECENT ? enterTime : null);
  },

  /**
   * Saves an activity. If the vehicle enters or leaves several geofences with the same activity at once, the activity
   * is saved only once.
   */
  _saveActivity(value: string, geoPos: GeoPosition): void {
    const last = this._lastActivity;
    if (!value || (last?.value === value && last.geoPos === geoPos)) return;
    this._lastActivity = { value, geoPos };
    this._model.saveActivityStatus(value, '', moment(), '', null, null, geoPos).catch(ignoreError);
  },

  /**
   * Starts the workflow that stores arrivals and departures. While a screen holds the update lock, the workflow waits,
   * and each status keeps the time at which it was noticed.
   */
  _routeStatuses(statuses: ReportedStatus[]): void {
    if (statuses.length === 0) return;
    const statusDateTime = moment();
    const status = this.areUpdatesLocked() ? statuses.map((one) => ({ statusDateTime, ...one })) : statuses;
    const func = () => this.router.routeTo('geoFenceStatus', { status });
    this._model.executeWithinUpdateLock({ key: 'geoFenceStatus', func }, true);
  },

  _logPlace(
    { application, taskIdList, geoFence }: GeoFenceTableEntry,
    { coord }: GeoPosition,
    text: string,
    isHalt: boolean,
  ): void {
    const [target] = geoFence.geoCoordinateList;
    const values: LogValue[] = [
      ['targetLatitude[0]', target?.latitude],
      ['targetLongitude[0]', target?.longitude],
      ['currentLatitude', coord.latitude],
      ['currentLongitude', coord.longitude],
    ];
    if (application === tourKind.application) values.unshift(['taskIds', JSON.stringify(taskIdList)]);
    if (isHalt) this._log('_handleVehicleStop', `${text} and stopped`, values);
    else this._log('_checkGeoFence', text, values);
  },
} satisfies ThisType<GeoFenceMonitor>;

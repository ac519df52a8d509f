/*
 * Compares the current position with the watched geofences and carries out what follows from each
 * change. `_monitorGeoFences` goes through every kind, `_handleVehicleStop` only through the stops
 * of the tour. Both pass a `Situation` to the check functions, whose `Transition` is turned by
 * `_carryOut` into a new state, a flag in the model, an activity and workflows. Statuses are
 * handed back up the call chain instead of being sent on the spot, so one pass sends them together
 * at its end. The object has no fields of its own: `this` is the monitor, whose table and settings
 * the methods share.
 */
import { type DateTime, moment } from '../../core/date';
import { ignoreError } from '../../core/ignoreError';
import { type LogValue, ReportingLevel } from '../../device/logRecord';
import type { GeoPosition } from '../data/geoPosition';
import type { GeoFenceMonitor } from '../geoFenceMonitor';
import { GeoFenceState, type GeoFenceTableEntry } from './geoFenceEntry';
import { type GeoFenceKind, geoFenceKinds, tourKind } from './geoFenceKinds';
import {
  checkAtVehicleStop,
  checkGeoFence,
  type GeoFenceEvent,
  type Situation,
  type Transition,
} from './transitions';
import type { WorkflowEntry } from './workflowEntries';

/** What a workflow is to write down for stops, by their `taskRefId`s. */
interface ReportedStatus {
  /** The vehicle has arrived there. */
  ANKG?: string[];
  /** It has left. */
  ABFG?: string[];
  /** When it left, where that is not now. */
  statusDateTime?: DateTime | null;
}

/** What the settings of each kind may have. */
interface KindSettings {
  enterGeofenceActivity: string;
  leaveGeofenceActivity: string;
  entriesEnter: readonly WorkflowEntry[];
  entriesLeave: readonly WorkflowEntry[];
  entriesInitInside?: readonly WorkflowEntry[];
  entriesInitOutside?: readonly WorkflowEntry[];
}

/**
 * What an event leads to besides the new state. `activity` and `workflows` are keys into the
 * settings of a kind, so one table serves all kinds.
 */
interface Outcome {
  isInside: boolean;
  /** The vehicle was there before anybody looked. */
  isInitial?: boolean;
  activity?: 'enterGeofenceActivity' | 'leaveGeofenceActivity';
  workflows?: 'entriesEnter' | 'entriesLeave';
}

/**
 * `released` has no row: it changes no flag, saves no activity and starts no workflow, but
 * `statusOf` still gives a status for it.
 */
const outcomes: { [Event in GeoFenceEvent]?: Outcome } = {
  foundInside: { isInside: true, isInitial: true },
  foundOutside: { isInside: false, isInitial: true },
  entered: { isInside: true, activity: 'enterGeofenceActivity', workflows: 'entriesEnter' },
  left: { isInside: false, activity: 'leaveGeofenceActivity', workflows: 'entriesLeave' },
};

const logTexts: { [Event in GeoFenceEvent]?: (name: string) => string } = {
  foundInside: (name) => `init ${name} geo-fence (IN)`,
  foundOutside: (name) => `init ${name} geo-fence (OUT)`,
  entered: (name) => `${name} geo-fence entered (IN)`,
  left: (name) => `${name} geo-fence left (OUT)`,
};

/**
 * Here the argument is the reason of the transition, not the name of the kind. A tour event
 * without a text, such as `released`, is not passed to `_logPlace`.
 */
const tourLogTexts: typeof logTexts = {
  entered: () => 'geo-fence entered',
  left: (reason) => `geo-fence left (${reason})`,
};

/** How a workflow learns of it. */
function statusOf(
  { taskIdList, leaveTime }: GeoFenceTableEntry,
  { event, state }: Transition,
): ReportedStatus[] {
  if (event === 'entered') return [{ ANKG: taskIdList }];
  if (event === 'released') return [{ statusDateTime: leaveTime, ABFG: taskIdList }];
  // Leaving into any other state gives no status yet. The departure is then written down with
  // `released`, which carries the `leaveTime` of the entry instead of the current time.
  return event === 'left' && state === GeoFenceState.STATE_OUTSIDE_END ? [{ ABFG: taskIdList }] : [];
}

/** What is done with positions. */
export const checking = {
  _monitorGeoFences(): void {
    const log = (text: string, values?: LogValue[]) =>
      this._log('_monitorGeoFences', text, values, ReportingLevel.BELOW_NORMAL);
    const position = this.geoModule.currentPosition();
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
  },

  _handleVehicleStop(): void {
    const position = this.isGeoFencingEnabled() && this.geoModule.currentPosition();
    if (!position) return;
    const situation = this._describeSituation(position);
    // The last argument selects `checkAtVehicleStop` and keeps `_carryOut` from saving an
    // activity.
    this._routeStatuses(this._checkEach(tourKind, this._ofKind(tourKind), situation, true));
  },

  _describeSituation(position: GeoPosition): Situation {
    return {
      position,
      now: moment(),
      settings: this._settings,
      // Asked anew for each entry, not once per pass: when the first of two stops at one address
      // has just been entered, the second already finds the address taken.
      isAddressTaken: (entry) => this._isAddressTaken(entry),
      isInUse: ({ taskIdList }) => this._model.checkTransactionsInUse(taskIdList),
    };
  },

  /** Stops of one address that are worked on one after the other are also reached one after the other. */
  _isAddressTaken({ addressMatchcode }: GeoFenceTableEntry): boolean {
    if (this._settings.tourGeofence.sequentialProcessingMode === 'off') return false;
    // This relies on the numeric order of the states: those strictly between start and end take
    // the address, start and end themselves do not.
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
    let entries = this._ofKind(kind);
    // In strict order, only the first stop that has not ended is checked. With the states end,
    // start, start, that is the second entry, and the third waits. If all have ended, the list is
    // empty and nothing is checked.
    if (isTour && sequentialProcessingMode !== 'off' && strictSequentialProcessing)
      entries = entries.filter(({ state }) => state !== GeoFenceState.STATE_OUTSIDE_END).slice(0, 1);
    // Must be found out before `_checkEach`, because the check replaces the initial states.
    const areNew = entries.some(({ state }) => state === kind.init);
    const statuses = this._checkEach(kind, entries, situation);
    if (areNew) {
      // Read after the check, when the entries have their new states. One entry inside is enough
      // for the inside workflows, which are queued once for the whole kind and therefore get null
      // instead of an entry.
      const isInside = entries.some(({ state }) => kind.inside.includes(state));
      const settings: KindSettings = this._settings[`${kind.name}Geofence`];
      this.workflowFunctionQueue(settings[isInside ? 'entriesInitInside' : 'entriesInitOutside'], null);
    }
    return statuses;
  },

  /** Gives what is to be written down for the stops. */
  _checkEach(
    kind: GeoFenceKind,
    entries: readonly GeoFenceTableEntry[],
    situation: Situation,
    isVehicleStop = false,
  ): ReportedStatus[] {
    const check = isVehicleStop ? checkAtVehicleStop : checkGeoFence;
    const statuses: ReportedStatus[] = [];
    for (const entry of entries) {
      // The departure from one stop can begin the pause for the next one.
      const transition = kind === tourKind && this._leavePause ? undefined : check(entry, situation);
      if (transition)
        statuses.push(...this._carryOut(kind, entry, transition, situation.position, isVehicleStop));
    }
    return statuses;
  },

  _carryOut(
    kind: GeoFenceKind,
    entry: GeoFenceTableEntry,
    transition: Transition,
    position: GeoPosition,
    isVehicleStop: boolean,
  ): ReportedStatus[] {
    const { state, event, reason = '' } = transition;
    const isTour = kind === tourKind;
    const text = event && (isTour ? tourLogTexts[event]?.(reason) : logTexts[event]?.(kind.name));
    if (text) this._logPlace(entry, position, text, isVehicleStop);
    // Set before the flag is worked out and before the early return below, so an arrival whose
    // status was already sent still moves the entry on.
    this._changeState(entry, state);
    const outcome = event && outcomes[event];
    if (outcome) {
      const { isInside, isInitial } = outcome;
      // The vehicle may still be in another one of the same kind.
      const isAround = isInside || !!this._findAround(kind);
      // Entering passes true with the stops of the entry. Leaving passes null for the stops, with
      // false, or with true if another geofence of the kind is still around the vehicle.
      kind.setFlag(this._model, isAround, isInside ? entry.transactions : null, isInitial);
    }
    // The log, the state and the flag are done by now; what is skipped is the activity, the
    // workflows and the status.
    if (event === 'entered' && entry.arrivalStatusAlreadySent) return [];

    const settings: KindSettings = this._settings[`${kind.name}Geofence`];
    if (outcome?.activity && !isVehicleStop) this._saveActivity(settings[outcome.activity], position);
    if (outcome?.workflows) this.workflowFunctionQueue(settings[outcome.workflows], entry);
    return isTour ? statusOf(entry, transition) : [];
  },

  _saveActivity(value: string, geoPos: GeoPosition): void {
    // An empty setting means no activity. The save is not awaited and its rejection is swallowed,
    // so it neither delays nor breaks the checks of the remaining entries.
    if (!value) return;
    this._model.saveActivityStatus({ value, timestamp: moment().toISOString(), geoPos }).catch(ignoreError);
  },

  /** While the driver works on his tour, they wait. */
  _routeStatuses(status: ReportedStatus[]): void {
    // Most checks change nothing; without this line, each of them would ask for a lock and route
    // an empty list.
    if (status.length === 0) return;
    const func = () => this.router.routeTo('geoFenceStatus', { status });
    this._model.executeWithinUpdateLock({ key: 'geoFenceStatus', func }, true);
  },

  _logPlace(
    { application, taskIdList, geoFence }: GeoFenceTableEntry,
    { coord }: GeoPosition,
    text: string,
    isVehicleStop: boolean,
  ): void {
    // Only the first coordinate is logged. An empty list gives undefined values here, not an
    // error.
    const [target] = geoFence.geoCoordinateList;
    const values: LogValue[] = [
      ['targetLatitude[0]', target?.latitude],
      ['targetLongitude[0]', target?.longitude],
      ['currentLatitude', coord.latitude],
      ['currentLongitude', coord.longitude],
    ];
    // The ids go in front of the coordinates, and only for stops of the tour.
    if (application === tourKind.application) values.unshift(['taskIds', JSON.stringify(taskIdList)]);
    if (isVehicleStop) this._log('_handleVehicleStop', `${text} and stopped`, values);
    else this._log('_checkGeoFence', text, values);
  },
} satisfies ThisType<GeoFenceMonitor>;

import { applyMixin } from '../../core/applyMixin';
import { Container, Inject, Service } from '../../core/dependencyInjection';
import { parseOr } from '../../core/json';
import { type LongTimer, startLongInterval, startLongTimer } from '../../core/longTimer';
import { Router } from '../../core/router';
import type { LogValue } from '../../device/logRecord';
import { Reporting, ReportingLevel } from '../../device/reporting';
import { MdSettings } from '../../masterData/mdSettings';
import type { geoFencing } from '../../settings/core/geoFencing';
import type { GeoPosition } from '../data/geoPosition';
import { GeoModule } from '../positions/geoModule';
import { DRIVING_STOPPED } from '../positions/trackRecorder';
import { StoredTexts } from '../storedTexts';
import { GroupageCache } from '../tourData/groupageCache';
import { UpdateLockType } from '../tourData/updateLocks';
import { GeoFenceState, type GeoFenceTableEntry } from './geoFenceEntry';
import { type GeoFenceKind, type GeoFenceModel, geoFenceKinds } from './geoFenceKinds';
import { positionChecks } from './positionChecks';
import { tableUpdates } from './tableUpdates';
import { afterPause, isStillAround } from './transitions';
import { TOUR_VISITS, type Visits, visits } from './visits';
import { workflowEntries } from './workflowEntries';

const operations = {
  ...positionChecks,
  ...tableUpdates,
  ...visits,
  ...workflowEntries,
};
type Operations = typeof operations;

export interface GeoFenceMonitor extends Operations {}

/**
 * Detects when the vehicle enters or leaves the geofence of a stop, a depot or another place. `transitions.ts` decides
 * what a position changes.
 */
@Service()
export class GeoFenceMonitor {
  @Inject(() => MdSettings) readonly mdSettings!: MdSettings;
  @Inject(() => Router) readonly router!: Router;
  @Inject(() => Reporting) readonly reporting!: Reporting;
  @Inject(() => GeoModule) readonly geoModule!: GeoModule;
  @Inject(() => GroupageCache) readonly groupageCache!: GroupageCache;
  @Inject(() => StoredTexts) readonly texts!: StoredTexts;

  _model!: GeoFenceModel;
  _geoFenceTable: GeoFenceTableEntry[] = [];
  /** The former table while a new one is built. */
  _geoFenceBackupTable: GeoFenceTableEntry[] = [];
  /** The entries of the former table that belong to the tour, by the ids of their stops. */
  readonly _formerEntries = new Map<string, GeoFenceTableEntry>();
  /** The timer of the pause after a departure. The stops of the tour are not checked during this pause. */
  _leavePause?: LongTimer;
  _lastActivity?: { value: string; geoPos: GeoPosition };
  /** The stored visits, by the ids of the stops. */
  _visits: Visits = {};
  private supervisionTimer?: LongTimer;

  constructor() {
    Container.fillInjectionsOf(this);
    this.texts.subscribe(TOUR_VISITS, (text) => {
      this._visits = parseOr<Visits>(text, {});
    });
  }

  initialize(model: GeoFenceModel): void {
    this._model = model;
    this.mdSettings.addListener(this.configure, this);
    this.geoModule.addDrivingStateChangedListener((_time, position, state) => {
      if (state !== DRIVING_STOPPED) return;
      const hasLeft = this.geoModule.getLastHalt()?.isOver;
      this._handleVehicleStop(position, ...(hasLeft ? [] : [this.geoModule.lastGoodPosition()]));
    });
    this.configure();
  }

  isGeoFencingEnabled(): boolean {
    return (this._settings.mode || 'off') !== 'off';
  }

  /** Returns how stops are combined to one geofence: "all", "process" or "checkpoint". */
  getTransactionMatchMode(): string {
    return this._settings.tourGeofence.transactionMatchMode;
  }

  getTourState(): number {
    return this._model.getTourState();
  }

  areUpdatesLocked(): boolean {
    return this._model.getActiveUpdateLock() !== UpdateLockType.None;
  }

  get _settings(): typeof geoFencing {
    return this.mdSettings.getGroup('core.geoFencing');
  }

  _ofKind({ application }: GeoFenceKind): GeoFenceTableEntry[] {
    return this._geoFenceTable.filter((entry) => entry.application === application);
  }

  _changeState(entry: GeoFenceTableEntry, state: GeoFenceState): void {
    const former = entry.state;
    entry.arrivalPauseTimer?.cancel();
    entry.arrivalPauseTimer = null;
    entry.state = state;
    entry.numberOfPeriodsInside = entry.numberOfPeriodsOutside = entry.numberOfPeriodsTooFast = 0;
    if (state === GeoFenceState.STATE_INSIDE_PAUSE) {
      const end = () => this._changeState(entry, afterPause(this._settings));
      const { arrivalPauseTime } = this._settings.tourGeofence;
      entry.arrivalPauseTimer = startLongTimer(end, arrivalPauseTime * 1000);
    }
    if (former === GeoFenceState.STATE_INSIDE) this._startLeavePause();
    this._log('_stateTransition', 'successful', [
      ['taskIds', JSON.stringify(entry.taskIdList)],
      ['recent state', former],
      ['current state', state],
    ]);
  }

  _startLeavePause(): void {
    const { leavePauseTime } = this._settings.tourGeofence;
    if (!leavePauseTime || this._leavePause) return;
    this._log('_startLeavePause', 'leavePause on');
    this._leavePause = startLongTimer(() => this._endLeavePause(), leavePauseTime * 1000);
  }

  _endLeavePause(): void {
    if (!this._leavePause) return;
    this._leavePause.cancel();
    this._leavePause = undefined;
    this._log('_startLeavePause', 'leavePause off');
  }

  /**
   * Corrects the flags by which the model knows whether the vehicle is inside a geofence. They may be wrong after a
   * change of the geofences or the settings, or after the driver has entered a status.
   */
  _correctFlags(position?: GeoPosition): void {
    // The model is missing if the back-end answers a registration while the app is still starting.
    if (!this._model) return;
    const isOn = this.isGeoFencingEnabled();
    for (const kind of geoFenceKinds) {
      const entries = isOn ? this._ofKind(kind) : [];
      const around = this._findAround(kind, position);
      const isUnknown = !around && entries.some(({ state }) => state === kind.init);
      if (!isUnknown && kind.isFlagSet(this._model) !== !!around)
        kind.setFlag(this._model, !!around, around?.transactions ?? null);
    }
  }

  /** Returns a geofence of this kind that the vehicle is in. */
  _findAround(kind: GeoFenceKind, position?: GeoPosition): GeoFenceTableEntry | undefined {
    if (!this.isGeoFencingEnabled()) return undefined;
    const entered = this._ofKind(kind).filter(({ state }) => kind.inside.includes(state));
    // `filter` instead of `find`, because `isStillAround` counts the position for each entry.
    return entered.filter((entry) => isStillAround(entry, position, this._settings))[0];
  }

  _log(functionName: string, text: string, values: LogValue[] = [], level = ReportingLevel.NORMAL): void {
    this.reporting.report(level, 'geo', 'model/geoFenceMonitor', functionName, text, values);
  }

  /** Starts or stops the monitoring. Called again with every change of the settings. */
  private configure(): void {
    this.supervisionTimer?.cancel();
    this.supervisionTimer = undefined;
    if (this.isGeoFencingEnabled()) {
      const period = (this._settings.interval || 5) * 1000;
      this.supervisionTimer = startLongInterval(() => this._monitorGeoFences(), period);
    } else this.deleteGeoFences();
  }
}

applyMixin(GeoFenceMonitor.prototype, operations);

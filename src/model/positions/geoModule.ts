import type { LocationFix, LocationState } from '../../../platform/plugins';
import { Container, Inject, Service } from '../../core/dependencyInjection';
import { ignoreError } from '../../core/ignoreError';
import { Signal } from '../../core/signal';
import { elapsedTime } from '../../core/time';
import { Location } from '../../device/location';
import { Reporting, ReportingLevel } from '../../device/reporting';
import { MdSettings } from '../../masterData/mdSettings';
import { GeoPosition } from '../data/geoPosition';
import { JumpFilter, Step } from './jumpFilter';
import { type GeoModel, type LastHalt, TrackRecorder } from './trackRecorder';

/** Whether a position can be used. */
export enum STATE {
  OK = 0,
  TOO_OLD = 1,
  NOT_VALID = 2,
}

export enum API_MODE {
  NONE = 0,
  BROWSER = 1,
  NATIVE_BIN = 2,
  NATIVE_NMEA = 3,
  NATIVE_BIN_LOW_POW = 4,
}

const watchableModes: readonly API_MODE[] = [
  API_MODE.BROWSER,
  API_MODE.NATIVE_BIN,
  API_MODE.NATIVE_BIN_LOW_POW,
];

export const paramStateCheckPeriod = 2000;
export const paramGoodGpsAccuracyThreshold = 100;

/** Cuts off further decimals, without rounding. */
const cut = (value: number, factor: number): number => Math.trunc(value * factor) / factor;

/** Whether the fix really has a position. Receivers that have not found one may report 0/0, which is in the ocean. */
const isComplete = (fix: LocationFix): fix is LocationFix & { accuracy: number } =>
  [fix.systemTime, fix.time, fix.latitude, fix.longitude, fix.accuracy].every((value) => value != null) &&
  (fix.latitude !== 0 || fix.longitude !== 0);

interface KeptPosition {
  position: GeoPosition;
  /** When the position arrived, by `elapsedTime`. */
  arrival: number;
  state: STATE;
}

const noPosition = (): KeptPosition => ({
  position: new GeoPosition(),
  arrival: 0,
  state: STATE.NOT_VALID,
});

/**
 * Knows where the vehicle is, and how far that can be trusted. A fix is a position that the receiver has just measured.
 */
@Service()
export class GeoModule {
  @Inject(() => MdSettings) private readonly mdSettings!: MdSettings;
  @Inject(() => Location) private readonly location!: Location;
  @Inject(() => Reporting) private readonly reporting!: Reporting;

  private readonly track: TrackRecorder;
  private readonly positionEvent = new Signal<[position: GeoPosition, good: boolean, live: boolean]>();
  private readonly stateEvent = new Signal<[active: boolean, state: STATE]>();
  private readonly providerEvent = new Signal<
    [provider: string, enabled: string, activity: string, timeToFirstFix: number]
  >();

  readonly addListener = this.positionEvent.add;
  readonly removeListener = this.positionEvent.remove;
  readonly addStateListener = this.stateEvent.add;
  readonly removeStateListener = this.stateEvent.remove;
  readonly addGpsProviderStatusListener = this.providerEvent.add;
  readonly removeGpsProviderStatusListener = this.providerEvent.remove;
  readonly addNewTrackPointListener: TrackRecorder['newTrackPointEvent']['add'];
  readonly removeNewTrackPointListener: TrackRecorder['newTrackPointEvent']['remove'];
  /** Listeners get state 1 when the vehicle has started to drive, and 0 when it has stopped. */
  readonly addDrivingStateChangedListener: TrackRecorder['drivingStateChangedEvent']['add'];
  readonly removeDrivingStateChangedListener: TrackRecorder['drivingStateChangedEvent']['remove'];

  private apiMode = API_MODE.NONE;
  /** In seconds. */
  private maxPositionAge = 300;
  private checkTimer?: ReturnType<typeof setInterval>;
  private provider: LocationState;
  private last: KeptPosition = noPosition();
  private lastGood: KeptPosition = noPosition();
  /** The last good and live position that `jumps` has accepted. */
  private lastCredible: KeptPosition = noPosition();
  private readonly jumps = new JumpFilter();
  private lastWifiPosition: GeoPosition | null = null;

  constructor() {
    Container.fillInjectionsOf(this);
    this.provider = this.location.getState();
    this.track = new TrackRecorder();
    this.addNewTrackPointListener = this.track.newTrackPointEvent.add;
    this.removeNewTrackPointListener = this.track.newTrackPointEvent.remove;
    this.addDrivingStateChangedListener = this.track.drivingStateChangedEvent.add;
    this.removeDrivingStateChangedListener = this.track.drivingStateChangedEvent.remove;
  }

  async initialize(model: GeoModel): Promise<void> {
    this.readSettings();
    // The receiver was not ready when this service was created.
    this.provider = this.location.getState();
    this.location.onStateChanged((state) => this.onProviderState(state));
    this.location.onLocation((fix) => this.onLocation(fix));
    this.mdSettings.addListener(this.onSettingsChanged, this);
    await this.track.initialize(model);
  }

  /** Begins to watch the position. Returns false if the source in the settings (`apiMode`) cannot be watched. */
  startWatch(): boolean {
    if (this.isWatching()) return true;
    if (!watchableModes.includes(this.apiMode)) return false;
    this.startSource();
    this.checkTimer = setInterval(() => this.onTick(), paramStateCheckPeriod);
    this.signalState();
    return true;
  }

  stopWatch(): boolean {
    if (!this.isWatching()) return true;
    this.last.state = this.lastGood.state = STATE.NOT_VALID;
    this.location.stop().catch(ignoreError);
    clearInterval(this.checkTimer);
    this.checkTimer = undefined;
    this.signalState();
    return true;
  }

  isAvailable(): boolean {
    switch (this.apiMode) {
      case API_MODE.BROWSER:
        return typeof navigator !== 'undefined' && 'geolocation' in navigator;
      case API_MODE.NATIVE_BIN:
      case API_MODE.NATIVE_BIN_LOW_POW:
        return this.provider.providerState === 'available' && this.provider.enabledState === 'enabled';
      default:
        return false;
    }
  }

  isActive(): boolean {
    const isNative = this.apiMode !== API_MODE.BROWSER;
    return this.isWatching() && !(isNative && this.provider.providerState !== 'available');
  }

  getApiMode(): API_MODE {
    return this.apiMode;
  }

  getState(): STATE {
    return this.isAvailable() ? this.last.state : STATE.NOT_VALID;
  }

  /** Returns the last position of any quality. Callers must not change it, because it is no copy. */
  lastPosition(): GeoPosition {
    return this.last.position;
  }

  lastGoodPosition(): GeoPosition {
    return this.lastGood.position;
  }

  /**
   * Returns where the vehicle is now: a copy of the last fix, else the position of the connected access point with the
   * present time, else null.
   */
  currentPosition(gpsOnly = false, forceTrackPoint = false): GeoPosition | null {
    if (forceTrackPoint) this.track.forcePoint(elapsedTime());
    const { position } = this.last;
    // Checked again, because the state is not updated while nothing is watched or the app is asleep.
    if (this.judge(this.last) === STATE.OK && position.hasFix()) return position.clone();
    return gpsOnly ? null : this.getWifiPosition();
  }

  /** Returns a position on which decisions can be based, or null if there is none that is exact and certain. */
  getSurePosition(): GeoPosition | null {
    const { position } = this.lastCredible;
    if (this.judge(this.lastCredible) === STATE.OK)
      return this.jumps.isSure(elapsedTime()) ? position.clone() : null;
    const wifiPosition = this.getWifiPosition();
    // This device may have measured the position of the access point itself. Then the accuracy is known. Positions from
    // the back-end have none.
    const isExact = (wifiPosition?.quality.accuracyInMeters ?? 0) <= paramGoodGpsAccuracyThreshold;
    return isExact ? wifiPosition : null;
  }

  /** Returns the last halt that was long enough for a stop. The vehicle may still stand there. */
  getLastHalt(): LastHalt | null {
    return this.track.getLastHalt(elapsedTime());
  }

  /** Sets the position of the connected Wi-Fi access point. Without a position, forgets the last one. */
  putWifiPosition(position?: GeoPosition | null): void {
    this.lastWifiPosition = position?.coord ? position : null;
  }

  getGpsProviderStatus(): string {
    return this.provider.providerState;
  }

  getGpsEnabledStatus(): string {
    return this.provider.enabledState;
  }

  getGpsActivityStatus(): string {
    return this.provider.activityState;
  }

  getGpsTimeToFirstFix(): number {
    return this.provider.timeToFirstFix;
  }

  roundTo1Decimal(value: number): number {
    return cut(value, 10);
  }

  triggerTrackTransmition(): Promise<void> {
    return this.track.transmit();
  }

  /** Returns the distance in metres, or 0 while distances are not measured. */
  getPositionDistance(): number {
    return this.track.getDistance('geoPositionDistance');
  }

  getGpsTrackDistance(): number {
    return this.track.getDistance('gpsTrackDistance');
  }

  /** Reads the stored distances. */
  readDistances(): Promise<void> {
    return this.track.readDistances();
  }

  saveInitialPositionDistance(metres: number): Promise<void> {
    return this.track.saveDistance('geoPositionDistance', metres);
  }

  saveInitialGpsTrackDistance(metres: number): Promise<void> {
    return this.track.saveDistance('gpsTrackDistance', metres);
  }

  private getWifiPosition(): GeoPosition | null {
    if (!this.lastWifiPosition) return null;
    const now = Date.now();
    const position = this.lastWifiPosition.clone();
    position.systemTime = now;
    position.coord.datetimeScalar = Math.floor(now / 1000);
    return position;
  }

  private isWatching(): boolean {
    return this.checkTimer !== undefined;
  }

  private readSettings(): void {
    this.apiMode = this.mdSettings.getSettings('core.geo.apiMode') || API_MODE.NONE;
    this.maxPositionAge = this.mdSettings.getSettings('core.geo.validityTimeout');
  }

  private onSettingsChanged(): void {
    const formerMode = this.apiMode;
    this.readSettings();
    if (this.apiMode !== formerMode && this.isWatching()) {
      if (watchableModes.includes(this.apiMode)) {
        this.location.stop().catch(ignoreError);
        this.startSource();
      } else this.stopWatch();
    }
    this.track.readSettings();
  }

  private startSource(): void {
    this.location.start(this.apiMode === API_MODE.NATIVE_BIN_LOW_POW).catch(ignoreError);
  }

  private signalState(): void {
    this.stateEvent.dispatch(this.isActive(), this.getState());
  }

  private onTick(): void {
    this.checkStates();
    const { position } = this.last;
    this.track.checkIdle(elapsedTime(), position.isValid() && position.hasFix());
  }

  private onLocation(fix: LocationFix): void {
    if (!this.isWatching() || !isComplete(fix)) return;
    const position = new GeoPosition();
    position.systemTime = fix.live ? fix.systemTime : 0;
    Object.assign(position.coord, {
      latitude: cut(fix.latitude, 1_000_000),
      longitude: cut(fix.longitude, 1_000_000),
      altitude: cut(fix.altitude ?? 0, 10),
      heading: fix.bearing == null ? null : cut(fix.bearing, 10),
      speed: cut((fix.speed ?? 0) * 3.6, 10),
      datetimeScalar: Math.trunc(fix.time / 1000),
    });
    Object.assign(position.quality, {
      typeOfFix: 1,
      accuracyInMeters: cut(fix.accuracy, 10),
      nrOfSatellites: fix.satellites ?? -1,
    });
    const accuracy = position.quality.accuracyInMeters;
    this.takePosition(position, accuracy > 0 && accuracy <= paramGoodGpsAccuracyThreshold, !!fix.live);
  }

  private takePosition(position: GeoPosition, good: boolean, live: boolean): void {
    const { typeOfFix, accuracyInMeters, hdop, nrOfSatellites } = position.quality;
    this.reporting.addGeoLocationStatus(
      position.systemTime,
      typeOfFix >= 1,
      good,
      accuracyInMeters,
      hdop,
      nrOfSatellites,
    );
    const arrival = elapsedTime();
    Object.assign(this.last, { position, arrival });
    if (good) Object.assign(this.lastGood, { position: position.clone(), arrival });
    this.checkStates();
    this.positionEvent.dispatch(position, good, live);
    if (!good || !live) return;
    const step = this.jumps.take(position, arrival);
    if (step === Step.Jump) return;
    Object.assign(this.lastCredible, { position: position.clone(), arrival });
    // The track recorder keeps the position, so it gets a copy.
    this.track.takePosition(arrival, position.clone(), step === Step.Relocated);
  }

  /** Updates the states, because a position becomes too old without any event. */
  private checkStates(): void {
    const { last, lastGood } = this;
    lastGood.state = this.judge(lastGood);
    const state = last.position.hasFix() ? this.judge(last) : STATE.NOT_VALID;
    if (state === last.state) return;
    last.state = state;
    this.signalState();
  }

  private judge({ position, arrival }: KeptPosition): STATE {
    if (!position.isValid()) return STATE.NOT_VALID;
    const age = Math.floor(Date.now() / 1000) - Math.floor(position.systemTime / 1000);
    // Also measures by `elapsedTime`: if the clock was set back, an old position would look new.
    const known = Math.floor((elapsedTime() - arrival) / 1000);
    return Math.max(age, known) > this.maxPositionAge ? STATE.TOO_OLD : STATE.OK;
  }

  private onProviderState(state: LocationState): void {
    const { providerState, enabledState, activityState, timeToFirstFix } = state;
    const former = this.provider;
    this.provider = state;
    if (
      providerState !== former.providerState ||
      enabledState !== former.enabledState ||
      activityState !== former.activityState
    )
      this.signalState();
    this.providerEvent.dispatch(providerState, enabledState, activityState, timeToFirstFix);
    this.reporting.updateGeoLocationGpsProviderEnabled(enabledState);
    this.reporting.report(
      ReportingLevel.NORMAL,
      'geo',
      'model/geoModule',
      '_onGpsProviderStatusChanged',
      'GPS provider status changed',
      [
        ['provider', providerState],
        ['enabled', enabledState],
        ['activity', activityState],
        ['time to 1st fix', timeToFirstFix],
      ],
    );
  }
}

import { Registration } from '../../contracts/registration';
import { type DateTime, moment } from '../../core/date';
import { deepEquals } from '../../core/deepEquals';
import { Container, Inject } from '../../core/dependencyInjection';
import { ignoreError } from '../../core/ignoreError';
import { parseOr } from '../../core/json';
import { Signal } from '../../core/signal';
import { elapsedTime } from '../../core/time';
import type { LogValue } from '../../device/logRecord';
import { Reporting, ReportingLevel } from '../../device/reporting';
import { MdSettings } from '../../masterData/mdSettings';
import { GeoPosition } from '../data/geoPosition';
import type { GeoCoord } from '../data/geoQuality';
import type { Repository } from '../repository/repository';
import { defaultTrackerParams, GeoTracker, type TrackerParameters, TrackPointReason } from './geoTracker';

/** The members of the model that this folder needs. */
export interface GeoModel {
  getRepository(): Pick<Repository, 'saveGeoTrackPosition'>;
  loadPersistantData(name: string): Promise<string | undefined>;
  savePersistantData(name: string, text: string): Promise<void>;
  /** Sends the stored track points. */
  transmitGeoTrack(): Promise<unknown>;
}

export const DRIVING_STOPPED = 0;
export const DRIVING_STARTED = 1;

/** Texts and states of the points at which the vehicle starts or stops. */
const drivingChanges: { [Reason in TrackPointReason]?: { state: number; text: string } } = {
  [TrackPointReason.Stopped]: { state: DRIVING_STOPPED, text: 'car/truck has stopped driving' },
  [TrackPointReason.Started]: { state: DRIVING_STARTED, text: 'car/truck has started driving' },
};

/** Name of a stored text: where the vehicle was when its positions ended. */
const HIDDEN_AT = 'vehicleHiddenAt';

/** A halt that was long enough for a stop. */
export interface LastHalt {
  /** When the vehicle was first seen standing. */
  time: DateTime;
  /** Whether the vehicle has driven on. */
  isOver: boolean;
}

/**
 * Both counters contain metres, and grow while the vehicle drives. Screens set them to the value from which they want
 * to count.
 */
type DistanceCounter = 'geoPositionDistance' | 'gpsTrackDistance';

/** Records the points that describe the route: logs and stores them, measures the distance, and sends them. */
export class TrackRecorder {
  @Inject(() => MdSettings) private readonly mdSettings!: MdSettings;
  @Inject(() => Reporting) private readonly reporting!: Reporting;

  readonly newTrackPointEvent = new Signal<[time: DateTime, point: GeoPosition]>();
  readonly drivingStateChangedEvent = new Signal<[time: DateTime, point: GeoPosition, state: number]>();

  private model?: GeoModel;
  private parameters: TrackerParameters = { ...defaultTrackerParams };
  private tracker = this.createTracker();
  private generatesTrack = false;
  private countsDistance = false;
  private transmitInterval?: number;
  private transmitTimer?: ReturnType<typeof setInterval>;
  private lastPoint?: GeoPosition;
  /** Whether the vehicle is on its way without positions, for example in a hall. */
  private isHidden = false;
  /** When the last track point was made, or when the app last tried to make one, by `elapsedTime`. */
  private lastCheckTime = 0;
  private readonly distances: Record<DistanceCounter, number> = {
    geoPositionDistance: 0,
    gpsTrackDistance: 0,
  };

  constructor() {
    Container.fillInjectionsOf(this);
  }

  async initialize(model: GeoModel): Promise<void> {
    this.model = model;
    this.readSettings();
    await this.addStoredDistances(model);
    const place = parseOr<Partial<GeoCoord> | null>(await model.loadPersistantData(HIDDEN_AT), null);
    if (!place?.datetimeScalar) return;
    const last = new GeoPosition();
    Object.assign(last.coord, place);
    this.isHidden = true;
    this.tracker.continueAfterRestart(last, elapsedTime() - (Date.now() - place.datetimeScalar * 1000));
  }

  readSettings(): void {
    const settings = this.mdSettings.getGroup('core.geo');
    // The track is on, unless this setting is missing or the number 0.
    const { generateTrack } = settings as { generateTrack?: unknown };
    this.generatesTrack = generateTrack != null && generateTrack !== 0;
    this.countsDistance = !!settings.storeTrackDistance;

    const parameters = { ...defaultTrackerParams, ...settings.trackParameters };
    if (!deepEquals(parameters, this.parameters)) {
      this.parameters = parameters;
      this.tracker = this.createTracker();
    }

    const interval = this.generatesTrack ? settings.transmitTrackInterval || 0 : undefined;
    if (interval === this.transmitInterval) return;
    this.transmitInterval = interval;
    clearInterval(this.transmitTimer);
    if (interval) this.transmitTimer = setInterval(() => this.transmit().catch(ignoreError), interval * 1000);
  }

  /**
   * @param isRelocated whether the vehicle was assumed in another place, and has not driven from there to this position
   */
  takePosition(now: number, position: GeoPosition, isRelocated = false): void {
    if (isRelocated) this.lastPoint = undefined;
    this.tracker.takeNewPosition(now, position, isRelocated);
  }

  /** Returns the present or last halt that was long enough for a stop. */
  getLastHalt(now: number): LastHalt | null {
    const halt = this.tracker.getLastHalt(now);
    return halt ? { time: moment.unix(halt.since), isOver: halt.isOver } : null;
  }

  forcePoint(now: number): void {
    this.tracker.forceTrackPoint(now, TrackPointReason.Forced);
  }

  /** Makes a track point at the present position if the last one is too old. */
  checkIdle(now: number, hasPosition: boolean): void {
    this.tracker.checkSilence(now);
    this.keepHidden(now);
    const longest = this.parameters.paramIdleForceTrackPointTime * 60_000;
    if (!this.lastPoint || !hasPosition || now - this.lastCheckTime < longest) return;
    this.lastCheckTime = now;
    this.forcePoint(now);
  }

  /**
   * Stores where the positions of the vehicle have ended, because the app may be restarted while the vehicle is in a
   * hall.
   */
  private keepHidden(now: number): void {
    const place = this.tracker.getHidden(now);
    if (!!place === this.isHidden) return;
    this.isHidden = !!place;
    const text = place ? JSON.stringify(place.coord) : '';
    this.model?.savePersistantData(HIDDEN_AT, text).catch(ignoreError);
  }

  async transmit(): Promise<void> {
    await this.model?.transmitGeoTrack();
  }

  /** Replaces the distances by the stored ones. */
  async readDistances(): Promise<void> {
    Object.assign(this.distances, { geoPositionDistance: 0, gpsTrackDistance: 0 });
    if (this.model) await this.addStoredDistances(this.model);
  }

  private async addStoredDistances(model: GeoModel): Promise<void> {
    for (const counter of Object.keys(this.distances) as DistanceCounter[])
      this.distances[counter] += Number(await model.loadPersistantData(counter)) || 0;
  }

  /** Returns metres. 0 while distances are not measured. */
  getDistance(counter: DistanceCounter): number {
    return this.countsDistance ? this.distances[counter] : 0;
  }

  async saveDistance(counter: DistanceCounter, metres: number): Promise<void> {
    if (!this.countsDistance) return;
    this.distances[counter] = metres;
    await this.model?.savePersistantData(counter, String(metres));
  }

  private createTracker(): GeoTracker {
    return new GeoTracker(this.parameters, this.onPoint, this);
  }

  private onPoint(now: number, reason: TrackPointReason, valid: boolean, point: GeoPosition): void {
    if (!valid) return;
    if (this.lastPoint) this.countDistance(this.lastPoint, point);
    this.lastPoint = point;
    this.lastCheckTime = now;

    const { coord, quality } = point;
    const time = coord.datetime;
    const values: LogValue[] = [
      ['time', time.format('L LTS')],
      ['rsn', reason],
      ['fix', quality.typeOfFix],
      ['accuracy', quality.accuracyInMeters],
      ['hdop', quality.hdop],
      ['sats', quality.nrOfSatellites],
      ['lat', coord.latitude],
      ['long', coord.longitude],
      ['alt', coord.altitude],
      ['speed', coord.speed],
    ];
    const log = (level: ReportingLevel, text: string) =>
      this.reporting.report(level, 'geo', 'model/geoModule', '_onNewTrackPosition', text, values);
    const change = drivingChanges[reason];
    if (change) {
      log(ReportingLevel.NORMAL, change.text);
      this.drivingStateChangedEvent.dispatch(time, point, change.state);
    }
    if (!this.generatesTrack) return;
    this.newTrackPointEvent.dispatch(time, point);
    log(ReportingLevel.VERBOSE, 'new track point');
    this.storePoint(point).catch(ignoreError);
  }

  private countDistance(from: GeoPosition, to: GeoPosition): void {
    const metres = to.coord.distanceTo(from.coord.latitude, from.coord.longitude);
    for (const counter of Object.keys(this.distances) as DistanceCounter[])
      this.saveDistance(counter, this.distances[counter] + metres).catch(ignoreError);
  }

  private async storePoint(point: GeoPosition): Promise<void> {
    const registrationId = Container.get(Registration).getRegistrationId();
    await this.model?.getRepository().saveGeoTrackPosition(registrationId, point);
    if (this.transmitInterval === 0) await this.transmit();
  }
}

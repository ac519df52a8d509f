/*
 * Turns the speeds of incoming positions into two independent results. One calls a function from
 * the settings when enough positions in a row lie on the same side of a threshold; the other
 * records the fast periods with their times and mileages. Both rely on a counter that begins again
 * at each change of side. Finished periods gather in a table that is also stored as text, so that
 * it outlasts a restart, and a repeating timer hands it to the router. The recording stays off
 * until applySpeedSettings has found it enabled.
 */
import { Model } from '../../contracts/model';
import { CodeBinder } from '../../core/codeBinder';
import { type DateTime, moment } from '../../core/date';
import { Container, Inject, Service } from '../../core/dependencyInjection';
import { ignoreError } from '../../core/ignoreError';
import { parseOr } from '../../core/json';
import { NamedTimers } from '../../core/namedTimers';
import { Router } from '../../core/router';
import { ReportingLevel } from '../../device/reporting';
import { MdSettings } from '../../masterData/mdSettings';
import type { GeoPosition } from '../data/geoPosition';
import { logModel } from '../modelLog';
import { GeoModule } from '../positions/geoModule';
import { StoredTexts } from '../storedTexts';
import { TrainingState } from '../trainingState';
import { DrivingLock } from './drivingLock';

const MINUTE = 60_000;
const STORED_AS = 'geoStatTable';

/** Counts for how many positions in a row the speed has been above a threshold, or below it. */
export class ThresholdCounter {
  /**
   * Unset until the first position, so that the first call of take starts a new run whichever side
   * it is on.
   */
  private isAbove?: boolean;
  private count = 0;

  /**
   * Returns the length of the present run: above, above, below gives 1, 2, 1. Callers compare it
   * with one exact number, so they react once per run and not at each further position.
   */
  take(isAbove: boolean): number {
    if (isAbove !== this.isAbove) this.count = 0;
    this.isAbove = isAbove;
    return ++this.count;
  }
}

/** A period in which the vehicle was fast. */
export interface GeoStatEntry {
  startTime: DateTime;
  /** The distance that the device had measured until then, in metres. */
  startMileage: number;
  endTime: DateTime;
  endMileage: number;
}

const nameOf = (isAbove: boolean) => (isAbove ? 'above' : 'below');

/** Watches the speed: calls functions of the settings, and collects a statistic for the back-end. */
@Service()
export class SpeedWatch {
  @Inject(() => DrivingLock) private readonly drivingLock!: DrivingLock;
  @Inject(() => TrainingState) private readonly trainingState!: TrainingState;
  @Inject(() => MdSettings) private readonly mdSettings!: MdSettings;
  @Inject(() => GeoModule) private readonly geoModule!: GeoModule;
  @Inject(() => StoredTexts) private readonly texts!: StoredTexts;
  @Inject(() => Router) private readonly router!: Router;

  private readonly timers = new NamedTimers();
  private readonly speedCheck = new ThresholdCounter();
  private readonly speedStatistic = new ThresholdCounter();
  private isCounting = false;
  private geoStatTable: GeoStatEntry[] = [];
  /**
   * Held in memory only, from a confirmed fast run until a confirmed slow one. Sending the table
   * leaves it alone, so a period still open then goes into the next table.
   */
  private nextGeoStatEntry?: Pick<GeoStatEntry, 'startTime' | 'startMileage'>;

  constructor() {
    Container.fillInjectionsOf(this);
    // Passes true because recording may already be on, and without it the table would not be read
    // from the store again.
    this.trainingState.practiceEndedEvent.add(() => this.applySpeedSettings(true));
  }

  onNewPosition({ coord: { speed } }: GeoPosition, good: boolean, live: boolean): void {
    if (!good || !live) return;
    // Comes before the check for null, so the lock also hears of positions that carry no speed.
    this.drivingLock.onPosition();
    if (speed === null) return;
    this.checkSpeed(speed);
    if (this.isCounting) this.countSpeed(speed);
  }

  /** Calls a function once when the vehicle has become fast, and another when it is slow again. */
  private checkSpeed(speed: number): void {
    const { speedThreshold, numberOfDetections, executeFunctionAboveSpeed, executeFunctionBelowSpeed } =
      this.mdSettings.getSettings('core.geo.speedCheck');
    // Written as a negated comparison so that a missing threshold ends the check as well as 0
    // does.
    if (!(speedThreshold > 0) || !(executeFunctionAboveSpeed || executeFunctionBelowSpeed)) return;
    const isAbove = speed > speedThreshold;
    const text = isAbove ? executeFunctionAboveSpeed : executeFunctionBelowSpeed;
    // The position is counted before the text is tested, so a side without a function still ends
    // the run of the other. With a threshold of 80 and 3 detections, the speeds 85, 90, 95 and 99
    // call the function at 95 only. A speed of exactly 80 counts as below.
    if (this.speedCheck.take(isAbove) !== numberOfDetections || !text) return;
    try {
      // The text is compiled and run here with the model as self. An error from either step ends
      // in the log, and the statistic still gets this position.
      Container.get(CodeBinder).createBinding(text, null, null, ['self'], false)(Container.get(Model));
      this.logSpeed(`Speed check: lastGeoSpeedState: ${nameOf(isAbove)} threshold`, speed);
    } catch (error) {
      const fault = `executeFunction${isAbove ? 'Above' : 'Below'} Syntax: ${(error as Error).stack}`;
      logModel('_onNewPosition', fault, 'application', [], ReportingLevel.CRITICAL);
    }
  }

  private countSpeed(speed: number): void {
    const { statisticSpeedThreshold, statisticNumberOfDetections } = this.mdSettings.getGroup('core.geo');
    const isAbove = speed > statisticSpeedThreshold;
    const count = this.speedStatistic.take(isAbove);
    if (count === 1) this.logSpeed(`lastGeoStatSpeedState: ${nameOf(isAbove)} threshold`, speed);
    if (count !== statisticNumberOfDetections) return;
    this.logSpeed(`${nameOf(isAbove)} threshold notified for upcoming activity status`, speed);
    this.addGeoStatValue(isAbove);
  }

  /**
   * Begins or ends an entry of the statistic. This needs the distance, which is 0 if the settings do not let the app
   * measure it. Then the entry is lost.
   */
  private addGeoStatValue(above: boolean): void {
    // Rounding makes a distance under half a metre 0, which counts as no distance.
    const mileage = Math.round(this.geoModule.getPositionDistance());
    const open = this.nextGeoStatEntry;
    if (above && mileage) this.nextGeoStatEntry = { startTime: moment(), startMileage: mileage };
    else if (!above && mileage && open) {
      this.nextGeoStatEntry = undefined;
      this.geoStatTable.push({ ...open, endTime: moment(), endMileage: mileage });
      // Writes the whole table each time. If that fails, the entries remain in memory and go out
      // with the next sending.
      this.texts.save(STORED_AS, JSON.stringify(this.geoStatTable)).catch(ignoreError);
    } else
      logModel('_addGeoStatValue', 'one entry lost', ['application', 'communication'], ['mileage', mileage]);
  }

  /** @param mustReload whether to read the stored statistic again */
  applySpeedSettings(mustReload = false): void {
    const isOn = this.mdSettings.getSettings('core.geo.generateStatisticActivity');
    // Calling this again while recording is on changes nothing, unless a reload is demanded.
    const isNew = isOn && (mustReload || !this.isCounting);
    this.isCounting = isOn;
    if (isNew) this.initGeoStatTable().catch(ignoreError);
  }

  private async initGeoStatTable(): Promise<void> {
    const minutes = this.mdSettings.getSettings('core.geo.statisticActivityPeriod');
    // Stopped before the wait below. Otherwise the old timer could send entries which the loaded
    // table then brings back.
    this.timers.stop('speedStatistic');
    const stored = parseOr<GeoStatEntry[]>(await this.texts.load(STORED_AS), []);
    // JSON has turned the times into text, so they become moments again; the mileages are still
    // numbers.
    const toTimes = (entry: GeoStatEntry) => ({
      ...entry,
      startTime: moment(entry.startTime),
      endTime: moment(entry.endTime),
    });
    this.geoStatTable = stored.map(toTimes);
    // Without a period, entries are still loaded and collected, but no timer sends them.
    if (!(minutes > 0)) return;
    this.timers.repeat('speedStatistic', minutes * MINUTE, () => {
      const text = `_statisticActivityTimer (${minutes} min)`;
      logModel('_initGeoStatTable (interval timer)', text, 'communication');
      this.generateGeoStatActivity();
    });
  }

  /** Opens the route that sends the statistic, and begins a new one. */
  generateGeoStatActivity(): void {
    const speedAboveThresholdList = this.geoStatTable;
    if (speedAboveThresholdList.length === 0) return;
    this.router.routeTo('activity', { value: 'SPEST', view: false, speedAboveThresholdList });
    // Takes a new array instead of emptying the old one, which the route parameters still hold.
    this.geoStatTable = [];
    // Clears the stored copy too, or the next load would bring back entries already handed over.
    this.texts.save(STORED_AS, null).catch(ignoreError);
  }

  private logSpeed(text: string, speed: number): void {
    logModel('_onNewPosition', text, 'application', ['speed', speed]);
  }
}

import { CodeBinder } from '../../core/codeBinder';
import { type DateTime, moment } from '../../core/date';
import { Container } from '../../core/dependencyInjection';
import { ignoreError } from '../../core/ignoreError';
import { parseOr } from '../../core/json';
import { ReportingLevel } from '../../device/reporting';
import type { GeoPosition } from '../data/geoPosition';
import type { Model } from '../model';

const MINUTE = 60_000;
const STORED_AS = 'geoStatTable';

/** Counts how many positions in a row are on the same side of a speed. */
export class SpeedSide {
  private isAbove?: boolean;
  private count = 0;

  take(isAbove: boolean): number {
    if (isAbove !== this.isAbove) this.count = 0;
    this.isAbove = isAbove;
    return ++this.count;
  }
}

/** When the vehicle was fast, from where to where. */
export interface GeoStatEntry {
  startTime: DateTime;
  /** In metres, like the end. */
  startMileage: number;
  endTime: DateTime;
  endMileage: number;
}

const nameOf = (isAbove: boolean) => (isAbove ? 'above' : 'below');

/** What follows from the speed: functions of the settings, and a statistic for the back-end. */
export const speedWatch = {
  _onNewPosition({ coord: { speed } }: GeoPosition, good: boolean, live: boolean): void {
    if (!good || !live) return;
    this._drivingLock.onPosition();
    if (speed === null) return;
    this._checkSpeed(speed);
    if (this._generateGeoStatActivity) this._countSpeed(speed);
  },

  /** Calls a function once when the vehicle has become fast, and another when it is slow again. */
  _checkSpeed(speed: number): void {
    const { speedThreshold, numberOfDetections, executeFunctionAboveSpeed, executeFunctionBelowSpeed } =
      this.mdSettings.getSettings('core.geo.speedCheck');
    if (!(speedThreshold > 0) || !(executeFunctionAboveSpeed || executeFunctionBelowSpeed)) return;
    const isAbove = speed > speedThreshold;
    const text = isAbove ? executeFunctionAboveSpeed : executeFunctionBelowSpeed;
    if (this._speedCheck.take(isAbove) !== numberOfDetections || !text) return;
    try {
      Container.get(CodeBinder).createBinding(text, null, null, ['self'], false)(this);
      this._logSpeed(`Speed check: lastGeoSpeedState: ${nameOf(isAbove)} threshold`, speed);
    } catch (error) {
      const fault = `executeFunction${isAbove ? 'Above' : 'Below'} Syntax: ${(error as Error).stack}`;
      this._log('_onNewPosition', fault, 'application', [], ReportingLevel.CRITICAL);
    }
  },

  _countSpeed(speed: number): void {
    const { statisticSpeedThreshold, statisticNumberOfDetections } = this.mdSettings.getGroup('core.geo');
    const isAbove = speed > statisticSpeedThreshold;
    const count = this._speedStatistic.take(isAbove);
    if (count === 1) this._logSpeed(`lastGeoStatSpeedState: ${nameOf(isAbove)} threshold`, speed);
    if (count !== statisticNumberOfDetections) return;
    this._logSpeed(`${nameOf(isAbove)} threshold notified for upcoming activity status`, speed);
    this._addGeoStatValue(isAbove);
  },

  /** Distances are counted only where the settings ask for it; without one an entry says nothing. */
  _addGeoStatValue(above: boolean): void {
    const mileage = Math.round(this.geoModule.getPositionDistance());
    const open = this._nextGeoStatEntry;
    if (above && mileage) this._nextGeoStatEntry = { startTime: moment(), startMileage: mileage };
    else if (!above && mileage && open) {
      this._nextGeoStatEntry = undefined;
      this._geoStatTable.push({ ...open, endTime: moment(), endMileage: mileage });
      this.savePersistantData(STORED_AS, JSON.stringify(this._geoStatTable)).catch(ignoreError);
    } else
      this._log('_addGeoStatValue', 'one entry lost', ['application', 'communication'], ['mileage', mileage]);
  },

  /** @param isAnew reads the statistic again */
  _followSpeedSettings(isAnew = false): void {
    const isOn = this.mdSettings.getSettings('core.geo.generateStatisticActivity');
    const isNew = isOn && (isAnew || !this._generateGeoStatActivity);
    this._generateGeoStatActivity = isOn;
    if (isNew) this._initGeoStatTable().catch(ignoreError);
  },

  async _initGeoStatTable(): Promise<void> {
    const minutes = this.mdSettings.getSettings('core.geo.statisticActivityPeriod');
    this._timers.stop('speedStatistic');
    const stored = parseOr<GeoStatEntry[]>(await this.loadPersistantData(STORED_AS), []);
    const toTimes = (entry: GeoStatEntry) => ({
      ...entry,
      startTime: moment(entry.startTime),
      endTime: moment(entry.endTime),
    });
    this._geoStatTable = stored.map(toTimes);
    if (!(minutes > 0)) return;
    this._timers.repeat('speedStatistic', minutes * MINUTE, () => {
      const text = `_statisticActivityTimer (${minutes} min)`;
      this._log('_initGeoStatTable (interval timer)', text, 'communication');
      this.generateGeoStatActivity();
    });
  },

  /** Hands over what has been collected. */
  generateGeoStatActivity(): void {
    const speedAboveThresholdList = this._geoStatTable;
    if (speedAboveThresholdList.length === 0) return;
    this.router.routeTo('activity', { value: 'SPEST', view: false, speedAboveThresholdList });
    this._geoStatTable = [];
    this.deletePersistantData(STORED_AS).catch(ignoreError);
  },

  _logSpeed(text: string, speed: number): void {
    this._log('_onNewPosition', text, 'application', ['speed', speed]);
  },
} satisfies ThisType<Model>;

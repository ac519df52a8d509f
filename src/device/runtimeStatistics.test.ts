import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ReportingPlugin } from '../../platform/plugins';
import { moment } from '../core/date';
import { Container } from '../core/dependencyInjection';
import { MdSettings } from '../masterData/mdSettings';
import { PlatformError } from './error';
import { Reporting } from './reporting';

const TEN_O_CLOCK = moment('2024-01-01T10:00:00').valueOf();

let log: Reporting;
let entries: { reason: string; timestamp: number; data: string }[];

beforeEach(() => {
  vi.useFakeTimers({ now: TEN_O_CLOCK });
  entries = [];
  log = new Reporting();
  log.initialize({
    getLibVersion: async () => '1',
    configure: async () => {},
    insertStats: async (added: typeof entries) => {
      entries.push(...added);
    },
  } as unknown as ReportingPlugin);
});
afterEach(() => {
  Container.get(MdSettings).revertTemporarySettings();
  vi.useRealTimers();
});

const at = (seconds: number) => vi.setSystemTime(TEN_O_CLOCK + seconds * 1000);

function setSampleRate(sampleRate: number): void {
  Container.get(MdSettings).setTemporarySettings({ core: { reporting: { statistics: { sampleRate } } } });
}

/** Takes the record at this many seconds after ten o'clock. */
function takeRecord(seconds: number): Record<string, unknown> {
  at(seconds);
  log.generateStatusRecord(moment(TEN_O_CLOCK), 'periodic');
  return JSON.parse(entries[entries.length - 1].data);
}

test('the time before a change is counted for the former state', () => {
  log.updateWifiEnabledStatus('enabled');
  log.updateDravikConnectionStatus(1, 40);
  log.updateBluetoothPowerStatus(1);
  log.updateBluetoothPowerStatus(2);
  log.updateWifiConnectionStatus('on the moon');
  at(20);
  log.updateDravikConnectionStatus(1, 50);
  log.updateWifiConnectionStatus('connecting');
  at(30);
  log.updateWifiEnabledStatus('disabling');
  log.updateWifiEnabledStatus('on the moon');
  expect(takeRecord(60)).toMatchObject({
    startOfPeriod: TEN_O_CLOCK / 1000,
    timeCovered: 60,
    wifiEnabledState: 0,
    wifiEnabledStateChanges: 1,
    wifiEnabledYesSecs: 30,
    wifiEnabledNoSecs: 30,
    wifiConnState: 0,
    wifiConnDownSecs: 40,
    zkxActivatedState: 1,
    zkxActivatedStateChanges: 0,
    zkxConnState: 50,
    zkxConnStateChanges: 1,
    zkxConnUpSecs: 40,
    zkxConnDownSecs: 20,
    btPowerState: 2,
    btPowerStateChanges: 0,
    btPoweredDownSecs: 60,
    ctrlChanConnState: -1,
    ctrlChanConnUpSecs: 0,
  });
  expect(takeRecord(90)).toMatchObject({
    startOfPeriod: TEN_O_CLOCK / 1000 + 60,
    timeCovered: 30,
    wifiEnabledStateChanges: 0,
    wifiEnabledYesSecs: 0,
    wifiEnabledNoSecs: 30,
    zkxConnUpSecs: 30,
  });
});

test('a level lasts into the next period while the connection is up', () => {
  const levels = (mean: number, min = mean, max = mean, last = mean) => ({
    wifiLevelMean: mean,
    wifiLevelMin: min,
    wifiLevelMax: max,
    wifiLevel: last,
  });
  log.updateWifiConnectionStatus('connected');
  for (const level of [40, 60, 55]) log.updateWifiSignalStrength(level);
  expect(takeRecord(1)).toMatchObject(levels(51.6, 40, 60, 55));
  log.updateWifiConnectionStatus('disconnected');
  expect(takeRecord(2)).toMatchObject(levels(55));
  expect(takeRecord(3)).toMatchObject(levels(-1));
});

test('an unknown phone level is reported as the last one, but is not measured in the next period', () => {
  log.updatePhoneNetworkConnectionStatus('connected', 'LTE');
  log.updatePhoneSignalStrength(20);
  log.updatePhoneSignalStrength(99);
  expect(takeRecord(1)).toMatchObject({
    phoneLevelMean: 20,
    phoneLevelMax: 20,
    phoneLevel: 99,
    phoneNetworkTypeName: 'LTE',
  });
  expect(takeRecord(2)).toMatchObject({ phoneLevelMean: -1, phoneLevelMax: -1, phoneLevel: -1 });
});

test('changes of switches are counted, even those to unknown, but not the first state', () => {
  log.updatePhoneSwitchesStates(null, true, false);
  log.updatePhoneSwitchesStates(true, null, false);
  expect(takeRecord(1)).toMatchObject({
    phoneAirplaneModeState: 1,
    phoneAirplaneModeStateChanges: 0,
    phoneMobileDataEnabledState: -1,
    phoneMobileDataEnabledStateChanges: 1,
    phoneDataRoamingEnabledState: 0,
    phoneDataRoamingEnabledStateChanges: 0,
  });
});

test('the record has the number and quality of the positions, and the largest gap between them', () => {
  expect(takeRecord(0)).toMatchObject({ geoPosCounter: 0, geoPosLargestGap: -1 });
  expect(takeRecord(30)).toMatchObject({ geoPosLargestGap: 30 });

  const position = (seconds: number, hasFix: boolean, accuracy: number) =>
    log.addGeoLocationStatus(TEN_O_CLOCK + seconds * 1000, hasFix, accuracy > 0, accuracy, -1, 7);
  position(30, true, 7.99);
  position(70, true, 7.99);
  log.addGeoLocationStatus(0, true, false, -1, -1, -1);
  position(120, false, -1);
  const record = takeRecord(150);
  expect(record).toMatchObject({
    geoPosCounter: 4,
    geoGpsFixCounter: 3,
    geoGoodPosCounter: 2,
    geoPosLargestGap: 50,
    geoAccuracyMean: 7.9,
    geoNrOfSatsMean: 7,
  });
  expect(record).not.toHaveProperty('geoHdopMean');
});

test('records are taken in the minutes of the sample rate, and none while statistics are off', () => {
  const minutes = () => {
    entries = [];
    for (let minute = 0; minute < 60; minute++) {
      log.generateStatusRecord(moment(TEN_O_CLOCK).minute(minute), String(minute));
    }
    return entries.map(({ reason }) => Number(reason));
  };
  expect(minutes()).toHaveLength(12);
  setSampleRate(7);
  expect(minutes()).toEqual([0, 7, 14, 21, 28, 35, 42, 49, 56]);
  setSampleRate(0);
  expect(minutes()).toEqual([]);
  log.updateRuntimeActivityStatus(1);
  setSampleRate(1);
  expect(minutes()).toHaveLength(60);
  expect(takeRecord(0).activityState).toBe(-1);
});

test('without a log store there are no statistics to read', async () => {
  const memoryLog = new Reporting();
  memoryLog.initialize();
  memoryLog.generateStatusRecord(moment(TEN_O_CLOCK), 'periodic');
  await expect(memoryLog.getStatEntries()).rejects.toEqual(new PlatformError('Plugin not available'));
});

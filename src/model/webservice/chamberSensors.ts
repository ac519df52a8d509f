import { type ObservableArray, observableArray } from 'knockout';
import { type DateTime, moment, parseDateTime } from '../../core/date';
import type { HostRecord } from '../../core/objectSerializer';
import { ucFirst } from '../../core/text';

// Values that are measured by sensors in the chambers of a vehicle. The lists are observable, because screens show
// them.

const chamber = {
  corridor: 0,
  description: '',
  externalNo: '',
  id: '',
  maxTemperatur: 0,
  minTemperatur: 0,
  no: '',
  pollingInterval: 0,
  temperatureMonitoring: '',
  vehicleNo: '',
};
const sensor = {
  chamberNo: '',
  description: '',
  externalNo: '',
  id: 0,
  measuringType: '',
  no: '',
  sensorType: '',
  valueType: '',
  vehicleNo: '',
};
const value = { dateValue: '', decimalValue: 0, id: 0, stringValue: '' };

/** A value with its times. A time that the back-end has not sent is an empty text. */
export type MeasuredValue = typeof value & { createTime: DateTime | ''; timestamp: DateTime | '' };

export interface MeasuredExceeding {
  currentValue: MeasuredValue | null;
  previousValue: MeasuredValue | null;
}

export interface SensorAlarmEntry {
  alarmId: number;
  timestamp: DateTime | '';
}

export type MeasuredSensor = typeof sensor & {
  exceedingList: ObservableArray<MeasuredExceeding>;
  measuringDataList: ObservableArray<MeasuredValue>;
  /** Only in answers with sensor alarms. */
  alarmList?: ObservableArray<SensorAlarmEntry>;
};

export type MeasuredChamber = typeof chamber & { sensorList: ObservableArray<MeasuredSensor> };

// biome-ignore lint/suspicious/noExplicitAny: as the back-end sends them
type Host = any;

function read<T extends object>(host: HostRecord, defaults: T): T {
  const record = { ...defaults };
  for (const name of Object.keys(defaults) as (keyof T & string)[])
    record[name] = (host[ucFirst(name)] as T[typeof name]) || defaults[name];
  return record;
}

const timeOf = (text?: string | null): DateTime | '' => (text ? parseDateTime(text) : '');

/** Reads a value. In training mode, recorded values look as if they had just been measured, and change slightly. */
function readValue(host: Host, isTraining: boolean): MeasuredValue {
  const measured = {
    ...read(host, value),
    createTime: timeOf(host.CreateTime),
    timestamp: timeOf(host.Timestamp),
  };
  if (!isTraining) return measured;
  const decimalValue = measured.decimalValue + (Date.now() % 2);
  return { ...measured, decimalValue, timestamp: moment().subtract(1, 'minute') };
}

function readSensor(host: Host, isTraining: boolean): MeasuredSensor {
  const toValue = (measured?: Host) => (measured ? readValue(measured, isTraining) : null);
  return {
    ...read(host, sensor),
    exceedingList: observableArray<MeasuredExceeding>(
      (host.Exceedings ?? []).map(({ CurrentValue, PreviousData }: Host) => ({
        currentValue: toValue(CurrentValue),
        previousValue: toValue(PreviousData),
      })),
    ),
    measuringDataList: observableArray<MeasuredValue>((host.MeasuringData ?? []).map(toValue)),
  };
}

export const readChambers = (chambers: Host[] | null | undefined, isTraining = false): MeasuredChamber[] =>
  (chambers ?? []).map((host) => ({
    ...read(host, chamber),
    sensorList: observableArray<MeasuredSensor>(
      (host.Sensors ?? []).map((sensor: Host) => readSensor(sensor, isTraining)),
    ),
  }));

export const readSensorAlarms = (sensors: Host[] | null | undefined, isTraining = false): MeasuredSensor[] =>
  (sensors ?? []).map((host) => ({
    ...readSensor(host, isTraining),
    alarmList: observableArray<SensorAlarmEntry>(
      (host.Alarms ?? []).map(({ AlarmId, Timestamp }: Host) => ({
        alarmId: AlarmId,
        timestamp: timeOf(Timestamp),
      })),
    ),
  }));

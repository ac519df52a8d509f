/** The data of the telematics box, as its listeners get them. */
import type { OpaqueRecord } from '../../../platform/plugins';
import type { LogValue } from '../logRecord';

/** Data of the tachograph and the engine. Missing values are -1 or an empty text. Times are Unix seconds. */
export type EisChannelData = [
  tachoTime: number,
  workingState: number,
  workingStateTime: number,
  driver1State: number,
  driver1Id: string,
  driver1Time: number,
  driver2State: number,
  driver2Id: string,
  driver2Time: number,
  /** In metres. */
  vehicleDistance: number,
  fuelConsumption: number,
  fuelLevel: number,
];

/** Something that happened on the road, such as hard braking. */
export type EisEventData = [
  type: number,
  source: number,
  period: number,
  timestamp: number,
  duration: number,
  driverCardNumber: string,
  idTimestamp: number,
  idCounter: number,
  value1: unknown,
  value2: unknown,
  value3: unknown,
];

interface Field {
  name: string;
  /** The name in the log. */
  label: string;
  /** Whether records without this field are ignored. */
  isNeeded?: boolean;
  defaultValue?: unknown;
}

const needed = (name: string, label: string): Field => ({ name, label, isNeeded: true });
const number = (name: string, label: string): Field => ({ name, label, defaultValue: -1 });
const text = (name: string, label: string): Field => ({ name, label, defaultValue: '' });

/** The fields of `EisChannelData`, in the same order. */
const channelFields = [
  needed('tachotime', 'tacho time'),
  needed('workingstate', 'working state'),
  number('workingstatetime', 'working state time'),
  number('driver1state', 'driver1 state'),
  text('driver1id', 'driver1 id'),
  number('driver1time', 'driver1 time'),
  number('driver2state', 'driver2 state'),
  text('driver2id', 'driver2 id'),
  number('driver2time', 'driver2 time'),
  number('vehicledistance', 'vehicle distance'),
  number('fuelconsumption', 'fuel consumption'),
  number('fuellevel', 'fuel level'),
];

const eventFields = [
  needed('type', 'type'),
  needed('source', 'source'),
  needed('period', 'period'),
  needed('timestamp', 'timestamp'),
  needed('duration', 'duration'),
  text('drivercardnr', 'driver1 id'),
  needed('idtimestamp', 'ID timestamp'),
  needed('idcounter', 'counter'),
  { name: 'value1', label: 'value1' },
  { name: 'value2', label: 'value2' },
  { name: 'value3', label: 'value3' },
];

/** Returns undefined if the record lacks a needed field. */
function readFields(record: OpaqueRecord, fields: readonly Field[]): unknown[] | undefined {
  if (fields.some(({ name, isNeeded }) => isNeeded && record[name] == null)) return undefined;
  return fields.map(({ name, defaultValue }) => record[name] ?? defaultValue);
}

const METRES = 1000;

export function readChannelData({ vehicledistance, ...record }: OpaqueRecord): EisChannelData | undefined {
  // Rounds first, because 1.001 kilometres times 1000 is 1000.9999999999999, which `Math.floor` would cut to 1000
  // metres.
  const distance =
    vehicledistance == null ? undefined : Math.floor(Number((Number(vehicledistance) * METRES).toFixed(6)));
  return readFields({ ...record, vehicledistance: distance }, channelFields) as EisChannelData | undefined;
}

export const readEventData = (record: OpaqueRecord) =>
  readFields(record, eventFields) as EisEventData | undefined;

const labelled =
  (fields: readonly Field[]) =>
  (values: readonly unknown[]): LogValue[] =>
    values.map((value, index) => [fields[index]!.label, value]);

export const labelChannelData = labelled(channelFields);
export const labelEventData = labelled(eventFields);

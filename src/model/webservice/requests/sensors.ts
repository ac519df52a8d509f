/*
 * Converts sensors and their measured values into records for the back-end, copying the members
 * named in two field lists. hostSensors nests the result of hostMeasuringData within each sensor,
 * and missing lists become empty ones.
 */
import type { HostRecord } from '../../../core/objectSerializer';
import { hostFields, toHost } from '../hostFields';

export interface MeasuringData {
  dateValue?: string;
  decimalValue?: number;
  stringValue?: string;
  timestamp?: string;
}

/** A sensor of a chamber. */
export interface Sensor {
  externalNo?: string;
  measuringType?: string;
  no?: string;
  type?: string;
  valueType?: string;
  measuringDataList?: readonly MeasuringData[];
}

const sensorFields = hostFields<Sensor>('externalNo', 'measuringType', 'no', 'type', 'valueType');
const measuringFields = hostFields<MeasuringData>('dateValue', 'decimalValue', 'stringValue', 'timestamp');

export const hostMeasuringData = (values?: readonly MeasuringData[] | null): HostRecord[] =>
  (values ?? []).map((value) => toHost(value, measuringFields));

/**
 * A sensor without values gets no MeasuringData key at all, because spreading undefined or the
 * length 0 adds nothing.
 */
export const hostSensors = (sensors?: readonly Sensor[] | null): HostRecord[] =>
  (sensors ?? []).map((sensor) => ({
    ...toHost(sensor, sensorFields),
    ...(sensor.measuringDataList?.length && { MeasuringData: hostMeasuringData(sensor.measuringDataList) }),
  }));

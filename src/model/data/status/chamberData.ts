import { JSONProperty } from '../../../core/json';
import { cloned, copyOf } from '../copy';

/** One reading of a sensor; which value counts is the sensor's `valueType`. */
export class MeasuringData {
  dateValue = '';
  decimalValue = 0;
  stringValue = '';
  timestamp = '';

  clone(): this {
    return copyOf(this);
  }
}

export class Sensor {
  externalNo = '';
  @JSONProperty([MeasuringData]) measuringDataList: MeasuringData[] = [];
  measuringType = 'UNKNOWN';
  no = '';
  type = '';
  valueType = 'Decimal';

  clone(): this {
    return copyOf(this, { measuringDataList: cloned });
  }
}

/** A temperature chamber with what its sensors measured. */
export class ChamberData {
  description = '';
  externalNo = '';
  id = 0;
  no = '';
  @JSONProperty([Sensor]) sensorList: Sensor[] = [];

  clone(): this {
    return copyOf(this, { sensorList: cloned });
  }
}

import { JSONProperty } from '../../../core/json';
import { cloned, copyOf } from '../copy';

/** One reading of a sensor. The sensor's `valueType` determines which of the three values is the reading. */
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

/** A temperature chamber with the readings of its sensors. */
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

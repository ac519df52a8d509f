import type { DateTime } from '../../../core/date';
import type { ComObject } from '../../data/comObject';
import type { GeoPosition } from '../../data/geoPosition';
import { isFinalRefusal } from '../../sending/requestFailure';
import { api } from '../api';
import type { DeviceItems } from '../requests/deviceRegistration';
import { createDeviceRequest } from './deviceRequest';
import { createReportTaskClass, TaskType } from './wsqTask';

type Text = string | null;

/** Ends the registration of items that no longer belong to a device. */
export class UnRegisterToDeviceTask extends createReportTaskClass(
  TaskType.UnRegisterToDevice,
  api.Registration.UnRegisterToDevice,
) {
  static unregister(time: DateTime, items: DeviceItems): UnRegisterToDeviceTask {
    return new UnRegisterToDeviceTask({ params: createDeviceRequest(time, items, false) });
  }

  /** Does the same as `unregister`, for other apps of the family, which pass the items in this order. */
  static create(
    time: DateTime,
    uniqueDeviceId: string,
    deviceNo: string,
    vehicleNo?: Text,
    vehicleRegNo?: Text,
    driverNo?: Text,
    driverName?: Text,
    driverPhone?: Text,
    coDriverNo?: Text,
    subcontractorNo?: Text,
    userName?: Text,
    comObj?: ComObject | null,
    position?: GeoPosition | null,
  ): UnRegisterToDeviceTask {
    const drivers = { driverNo, driverName, driverPhone, coDriverNo };
    const others = { subcontractorNo, userName, comObj, position };
    const items = { uniqueDeviceId, deviceNo, vehicleNo, vehicleRegNo, ...drivers, ...others };
    return UnRegisterToDeviceTask.unregister(time, items);
  }

  /** A refusal is final, as in `RegisterToDeviceTask`. */
  override isRetryUseless(error: unknown): boolean {
    return isFinalRefusal(error);
  }
}

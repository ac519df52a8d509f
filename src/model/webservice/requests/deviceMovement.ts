import type { HostRecord } from '../../../core/objectSerializer';
import type { Registration } from '../../data/registrationRecord';
import type { RequestContext } from './requestContext';

/** Returns the distance that the device has measured by its positions, or null if there is none. */
export const hostDeviceMovement = (
  { gpsTrackDistance }: { gpsTrackDistance?: number | null },
  { deviceId }: Pick<Registration, 'deviceId'>,
  { deviceType, uniqueDeviceId }: Pick<RequestContext, 'deviceType' | 'uniqueDeviceId'>,
): HostRecord | null =>
  gpsTrackDistance
    ? { No: deviceId, UniqueNo: uniqueDeviceId, Type: deviceType, GpsTrackDistance: gpsTrackDistance }
    : null;

import type { HostRecord } from '../../../core/objectSerializer';
import type { Registration } from '../../data/registration';
import type { RequestContext } from './requestContext';

/** How far the device has gone by its own positions; nothing when it does not say. */
export const hostDeviceMovement = (
  { gpsTrackDistance }: { gpsTrackDistance?: number | null },
  { deviceId }: Pick<Registration, 'deviceId'>,
  { deviceType, uniqueDeviceId }: Pick<RequestContext, 'deviceType' | 'uniqueDeviceId'>,
): HostRecord | null =>
  gpsTrackDistance
    ? { No: deviceId, UniqueNo: uniqueDeviceId, Type: deviceType, GpsTrackDistance: gpsTrackDistance }
    : null;

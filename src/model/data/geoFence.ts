import { copied, copyOf } from './copy';

/** A geofence as the back-end delivers it. */
export class GeoFence {
  id = 0;
  recType = '';
  /** "CIRCLE" or "POLYGON"; other types are not supported. */
  type = 'UNDEFINED';
  name = '';
  /** The centre of a circle, or the corners of a polygon in order. */
  geoCoordinateList: { latitude: number; longitude: number }[] = [];
  /** In metres. */
  radius = 0;
  flagUsage = 0;
  /** How the app notices that the vehicle leaves: "LEAVING" (it is outside), "EXCEEDING_MAX_SPEED" (it is fast). */
  leaveTypeList: string[] = [];
  /** In km/h. */
  leaveMaxSpeed = 0;

  clone(): this {
    return copyOf(this, { geoCoordinateList: copied, leaveTypeList: copied });
  }
}

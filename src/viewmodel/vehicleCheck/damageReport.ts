import { observable } from 'knockout';
import { type DateTime, parseDateTime } from '../../core/date';
import type { ReasonCodeEntry } from '../../model/data/checkStatus';
import { Image } from '../../model/data/image';
import { VehicleCheckStatus } from '../../model/data/vehicleCheckStatus';
import { descriptionOf } from '../check/checkMarks';

/** A damage as the back-end reports it. */
export interface ReportedDamage {
  DateTime: string;
  /** The code of the item. */
  Value: string;
  DamageStatus?: string;
  DamageClassificationFlags?: unknown[];
  AddInfo?: {
    ReasonCodeList?: { Code: string; DamageStatus?: string; DamageClassificationFlags?: unknown[] }[];
    Remark?: string;
    ImageList?: {
      ImageId: string;
      SeriesId: string;
      DateTime: string;
      /** The photo in Base64. */
      Content: string;
      ContentType: string;
    }[];
  };
}

export interface ReportedCheck {
  DateTime: string;
  Value?: string;
  Text?: string;
  AddInfo?: {
    VehicleList?: { OperatingHours?: string; StatusList?: unknown[] }[];
    /** The registration of the device that made the check. */
    Origin?: object;
  };
}

/** The damages and the last checks that the back-end knows, by the number of the vehicle, trailer or loading unit. */
export interface DamageReport {
  DamageStatusReport?: Record<string, ReportedDamage[] | undefined>;
  LastVehicleCheck?: Record<string, ReportedCheck | undefined>;
}

interface EarlierStatus {
  value: string;
  datetime: DateTime;
  damageStatus?: string;
  damageClassificationFlags?: unknown[];
  reason?: Pick<ReasonCodeEntry, 'code' | 'damageClassificationFlags'> & { damageStatus?: string };
  remark?: string;
  images: Image[];
}

/**
 * Creates a status for a damage of an earlier check. It remembers the reported state, because taps can return to it.
 */
export function restoreStatus(earlier: EarlierStatus): VehicleCheckStatus {
  const { value, datetime, damageStatus, damageClassificationFlags = [], reason, remark, images } = earlier;
  const status = new VehicleCheckStatus(datetime, value, '', {}, damageStatus);
  status.damageClassificationFlags = damageClassificationFlags;
  const reported = reason?.damageStatus || damageStatus;
  if (reason?.code) status.reasonCode = [{ ...reason, damageStatus: observable(reported) }];
  status.remark = remark ?? '';
  status.image = images;
  const description = descriptionOf(status);
  Object.assign(status.targetDamageStatus, { damageStatus: reported, dateTime: datetime, description });
  return status;
}

export function readReportedDamage(damage: ReportedDamage): VehicleCheckStatus {
  const { ReasonCodeList, Remark, ImageList = [] } = damage.AddInfo ?? {};
  const reason = ReasonCodeList?.[0];
  return restoreStatus({
    value: damage.Value,
    datetime: parseDateTime(damage.DateTime),
    damageStatus: damage.DamageStatus,
    damageClassificationFlags: damage.DamageClassificationFlags,
    reason: reason && {
      code: reason.Code,
      damageStatus: reason.DamageStatus,
      damageClassificationFlags: reason.DamageClassificationFlags,
    },
    remark: Remark,
    images: ImageList.map((image) =>
      Object.assign(new Image(), {
        id: image.ImageId,
        seriesId: image.SeriesId,
        datetime: image.DateTime,
        content: `data:image/jpeg;base64,${image.Content}`,
        contentType: image.ContentType,
        // The back-end sends no subject, but the app finds photos by it.
        subject: 'VEHICLE_DAMAGE',
      }),
    ),
  });
}

/** Restores a status of the last check that is stored on the device. */
export const readStoredStatus = (stored: VehicleCheckStatus): VehicleCheckStatus => {
  const [reason] = stored.reasonCode;
  const flags = stored.damageClassificationFlags;
  return restoreStatus({
    value: stored.value,
    datetime: stored.datetime,
    damageStatus: stored.damageStatus(),
    damageClassificationFlags: flags,
    reason: reason && {
      code: reason.code,
      damageStatus: reason.damageStatus(),
      damageClassificationFlags: reason.damageClassificationFlags?.length
        ? reason.damageClassificationFlags
        : flags,
    },
    remark: stored.remark,
    images: stored.image,
  });
};

import type { DateTime } from '../../../core/date';
import { isSet, keep } from '../../../core/fields';
import type { HostRecord } from '../../../core/objectSerializer';
import type { GeoPosition } from '../../data/geoPosition';
import type { Image } from '../../data/image';
import { hostGeoposition } from './geoposition';
import { encodedData } from './images';

/** The tachograph archive has one word for photos, whatever their format is. */
const PHOTO = 'JPG';

export const instructionStatusRequest = (
  hashes: readonly string[],
  status: string,
  time: DateTime,
  signature?: string | null,
) => ({
  Reqdata: {
    StatusValues: [
      {
        InstructionHashes: hashes,
        Status: status,
        Timestamp: time.toISOString(),
        ...(signature && { Signature: { Data: encodedData(signature), Type: PHOTO } }),
      },
    ],
  },
});

/** What the driver says about an entry of the archive. */
const hostComment = (
  subject: string,
  text: string,
  photos: readonly Image[] | null | undefined,
  position: GeoPosition | null | undefined,
): HostRecord => ({
  Subject: subject,
  Text: text,
  Documents: (photos ?? []).map(({ seriesId, datetime, content }) => ({
    FileType: PHOTO,
    FileName: seriesId,
    Timestamp: datetime.toISOString(),
    Content: encodedData(content),
  })),
  ...keep(isSet, { Geoposition: position && hostGeoposition(position) }),
});

export const driverEventRequest = (
  type: string,
  description: string,
  shortDescription: string,
  text: string,
  time: DateTime,
  driverNo: string,
  driverCardNo: string,
  vehicleRegNo: string,
  commentText: string,
  photos?: readonly Image[] | null,
  position?: GeoPosition | null,
) => ({
  Reqdata: {
    DriverEvents: [
      {
        Type: type,
        Description: description,
        ShortDescription: shortDescription,
        Text: text,
        Timestamp: time.toISOString(),
        Driver: { No: driverNo },
        DriverCardNumber: driverCardNo,
        VehicleRegistrationNumber: vehicleRegNo,
        Comments: [hostComment(type, commentText, photos, position)],
      },
    ],
  },
});

/** How each kind of entry is named in a comment on it. */
const references: Record<string, [name: string, key: 'Hash' | 'Id']> = {
  instruction: ['Instruction', 'Hash'],
  violation: ['Violation', 'Hash'],
  organizerTask: ['Appointment', 'Id'],
  specialActivity: ['SpecialActivity', 'Hash'],
  event: ['Event', 'Hash'],
  driverEvent: ['DriverEvent', 'Hash'],
};

function hostReference(subject: string, hash: string, appointmentId: unknown): HostRecord {
  const [name, key] = references[subject] ?? [];
  return name && key ? { [name]: { [key]: key === 'Id' ? appointmentId : hash } } : {};
}

/** @param hash of every kind of entry but "organizerTask", which has an appointment instead */
export const commentRequest = (
  subject: string,
  hash: string,
  appointmentId: unknown,
  text: string,
  photos?: readonly Image[] | null,
  position?: GeoPosition | null,
) => ({
  Reqdata: {
    Comments: [
      { ...hostComment(subject, text, photos, position), ...hostReference(subject, hash, appointmentId) },
    ],
  },
});

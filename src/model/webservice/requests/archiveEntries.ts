import type { DateTime } from '../../../core/date';
import { isTruthy, keep } from '../../../core/fields';
import type { HostRecord } from '../../../core/objectSerializer';
import type { GeoPosition } from '../../data/geoPosition';
import type { Image } from '../../data/image';
import type { TachoArchiveDriverEvent } from '../../data/tachoArchiveDriverEvent';
import { hostGeoposition } from './geoposition';
import { encodedData } from './images';

/** File type of all photos in the tachograph archive, whatever their format is. */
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

/** Returns a comment of the driver on an entry of the archive. */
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
  ...keep(isTruthy, { Geoposition: position && hostGeoposition(position) }),
});

/** An event that the driver reports. The back-end gives it a hash. */
export type DriverEvent = Omit<TachoArchiveDriverEvent, 'hash' | 'commentHashes' | 'clone'>;

export const driverEventRequest = (
  event: DriverEvent,
  commentText: string,
  photos?: readonly Image[] | null,
  position?: GeoPosition | null,
) => ({
  Reqdata: {
    DriverEvents: [
      {
        Type: event.type,
        Description: event.description,
        ShortDescription: event.shortDescription,
        Text: event.text,
        Timestamp: event.timestamp.toISOString(),
        Driver: { No: event.driverNo },
        DriverCardNumber: event.driverCardNumber,
        VehicleRegistrationNumber: event.vehicleRegistrationNumber,
        Comments: [hostComment(event.type, commentText, photos, position)],
      },
    ],
  },
});

/**
 * How a comment refers to its entry, by the kind of the entry. A comment on an instruction contains
 * `{ Instruction: { Hash } }`.
 */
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

/** @param hash identifies the entry, unless it is an "organizerTask", which is identified by its appointment */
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

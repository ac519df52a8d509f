import { type DateTime, type Duration, moment } from '../../../core/date';
import { isNotEmpty, isPresent, isTruthy, keep } from '../../../core/fields';
import type { HostRecord, ObjectSerializer } from '../../../core/objectSerializer';
import { ucFirst } from '../../../core/text';
import type { Image } from '../../data/image';
import type { ReasonCode } from '../../data/reasonCode';
import type { SatisfactionRating } from '../../data/satisfactionRating';
import type { Signer } from '../../data/signer';
import type { ChamberData } from '../../data/status/chamberData';
import type { PackingExchangeAddInfo } from '../../data/status/jobStatus';
import type { ExtraServiceEntry, PauseData } from '../../data/status/processStatus';
import type { CustomerReference, TypedTime } from '../../data/status/taskStatus';
import { isLoadingCheckpoint } from '../../utils/groupage';
import { type HostFields, hostFields, toHost } from '../hostFields';
import { hostSignature } from './hostSigners';
import { hostImages } from './images';
import { hostSensors } from './sensors';

// Functions that build details of statuses and of new tasks.

type List<T> = readonly T[] | null | undefined;

/**
 * Returns a function that converts all records of a list to the form of the back-end. It accepts any objects, because
 * some lists of a status have no exact type.
 */
const hostEach =
  <T extends object>(fields: HostFields<T>) =>
  (records?: List<object>): HostRecord[] =>
    (records ?? []).map((record) => toHost(record as T, fields));

export const hostReasonCodes = hostEach(hostFields<ReasonCode>('recType', 'code', 'text', 'remark'));
export const hostSeals = hostEach(hostFields<{ id: string; status: string }>('id', 'status'));
export const hostCounters = hostEach(hostFields<{ recType: string; value: unknown }>('recType', 'value'));
export const hostCustomerReferences = hostEach<CustomerReference>({
  RecType: 'recType',
  CustomReference: 'customerRefId',
});

/**
 * Returns dates. `Date` and `Time` both contain the whole time, from which the back-end takes the day and the time of
 * day.
 */
export const hostDates = (dates?: List<TypedTime>): HostRecord[] =>
  (dates ?? []).map(({ recType, datetime }) => {
    const time = datetime?.toISOString();
    return { RecType: recType, Date: time, Time: time };
  });

export const hostTimestamps = (times?: List<TypedTime & { unknown?: boolean | number }>): HostRecord[] =>
  (times ?? []).map(({ recType, datetime, unknown }) => ({
    RecType: recType,
    ...(!unknown && { Timestamp: datetime?.toISOString() }),
  }));

const imageFlags: Record<string, string> = { DAMAGE: 'DAMAGE_IMAGE', DOCUMENTCAPTURE: 'DOCUMENT_IMAGE' };

/**
 * Returns the flag "DAMAGE_IMAGE" or "DOCUMENT_IMAGE" in a list, by the first photo of a damage or a document. Without
 * such a photo, the list is empty.
 */
export function findImageFlags(images?: List<Pick<Image, 'contentType'>>): string[] {
  const flagged = images?.find(({ contentType }) => imageFlags[contentType]);
  return flagged ? [imageFlags[flagged.contentType]] : [];
}

const hostSigned = ({ signerName, signerType, signatureData }: Signer): HostRecord => ({
  Name: signerName,
  Type: signerType,
  ...(signatureData && { Signature: hostSignature(signatureData) }),
});

export const hostPackingExchangeSigner = ({
  signerOfPackingExchange: signer,
}: {
  signerOfPackingExchange?: Signer | null;
}): HostRecord | null => (signer ? hostSigned(signer) : null);

/** Returns null if there is no signature, because then nobody has paid. */
export const hostImmediatePayer = (payer?: Signer | null): HostRecord | null =>
  payer?.signatureData ? hostSigned(payer) : null;

/** Returns who has let the driver in, by a code or a card. */
export function hostAuthorizationSigner(
  element?: { type?: string; code?: string; id?: string } | null,
): HostRecord | null {
  if (!element?.type || !(element.code || element.id)) return null;
  return { Type: element.type, ...keep(isTruthy, { Name: element.id, AuthorizationCode: element.code }) };
}

export const hostPackingExchange = (
  info: PackingExchangeAddInfo | null | undefined,
  serializer: Pick<ObjectSerializer, 'serialize'>,
): HostRecord | null =>
  info
    ? keep(isTruthy, {
        Address: serializer.serialize(info.address, 'Address'),
        Remark: info.remark,
        ProcessedCollected: info.processedCollected,
      })
    : null;

export const hostChamber = (
  status: { chamber?: string } | null | undefined,
  checkpoint: string,
): HostRecord[] =>
  status?.chamber
    ? [{ ChamberNo: status.chamber, Direction: isLoadingCheckpoint(checkpoint) ? 'INPUT' : 'OUTPUT' }]
    : [];

export const hostChamberData = (chambers?: List<ChamberData>): HostRecord[] =>
  (chambers ?? []).map((chamber) => ({
    Chamber: {
      ...toHost(chamber, hostFields<ChamberData>('description', 'externalNo', 'id', 'no')),
      ...keep(isNotEmpty, { SensorList: hostSensors(chamber.sensorList) }),
    },
  }));

export const hostSatisfactionRatings = (questions?: List<SatisfactionRating>): HostRecord[] =>
  (questions ?? []).map(({ code, rating, remark, image }) => ({
    Code: code,
    Rating: rating,
    ...keep(isTruthy, { Remark: remark }),
    ...keep(isNotEmpty, { ImageList: hostImages(image) }),
  }));

/** Returns null if the customer was not asked anything. */
export function hostSurvey(questions?: List<SatisfactionRating>): HostRecord | null {
  const QuestionList = hostSatisfactionRatings(questions);
  return QuestionList.length ? { QuestionList } : null;
}

/** The pallet or container on which a package was put, or from which it was taken. */
export interface MasterElement {
  refIdLabel: string;
  consolidationStateChanged: { value: 'ADDED' | 'REMOVED'; dateTime: DateTime };
}

export function hostMasterElement(element?: MasterElement | null): HostRecord | undefined {
  if (!element) return undefined;
  const { value, dateTime } = element.consolidationStateChanged;
  return {
    RefIdLabel: element.refIdLabel,
    ConsolidationStateChanged: { Value: value, DateTime: dateTime.toISOString() },
  };
}

export interface CallData {
  phoneNumber: string;
  ringDuration: unknown;
  callDuration: unknown;
}

export const hostCallData = (call?: CallData | null): HostRecord | null =>
  call ? toHost(call, hostFields<CallData>('phoneNumber', 'ringDuration', 'callDuration')) : null;

function withCapitals(pair?: object | null): HostRecord {
  const host: HostRecord = {};
  for (const [name, value] of Object.entries(pair ?? {})) host[ucFirst(name)] = value;
  return host;
}

/** Returns extra services. Their values are in `keyValuePairs`, but some settings use the name `keyValuePair`. */
export const hostExtraServices = (
  services?: List<ExtraServiceEntry & { keyValuePair?: readonly object[] }>,
): HostRecord[] =>
  (services ?? []).map(({ code, keyValuePair, keyValuePairs }) => ({
    Code: code,
    KeyValuePairs: Object.values(keyValuePair ?? keyValuePairs ?? []).map(withCapitals),
  }));

const isoOf = (time?: DateTime | Duration | null): string | null =>
  (moment.isMoment(time) || moment.isDuration(time)) && time.isValid() ? time.toISOString() : null;

export const hostPauseData = (pause?: Partial<PauseData> | null): HostRecord | null =>
  pause
    ? keep(isPresent, {
        Start: isoOf(pause.start),
        End: isoOf(pause.end),
        TargetDuration: isoOf(pause.targetDuration),
        AutoEnd: pause.autoEnd,
      })
    : null;

const levelNames: Record<string, string> = { pro: 'PROCESS', tra: 'TRANSACTION', job: 'JOB', uni: 'UNIT' };

export const hostLevel = (level: string): string => levelNames[level] ?? level.toUpperCase();

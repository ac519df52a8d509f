/** Functions that read parts of a task's plan for which a table of names is not enough. */
import { type DateTime, parseDateTime } from '../../../core/date';
import { isTruthy, keep } from '../../../core/fields';
import { SatisfactionRating } from '../../data/satisfactionRating';
import type { EtaData } from '../../data/task/transaction';
import type { TaskLevel } from '../../data/taskLevel';
import { hostFields } from '../hostFields';
import type { MakeRecord } from './conversions';

type Text = string | null;

/** Returns undefined for a missing time, not the present time. */
export const toDate = (text?: Text): DateTime | undefined => (text ? parseDateTime(text) : undefined);

const readRecord = (source: object | undefined | null, ruleName: string, make: MakeRecord) =>
  source ? make(source, ruleName) : undefined;

interface HostDate {
  RecType?: Text;
  Date?: Text;
  Time?: Text;
}

/** Reads a day with its time of day. A time of day without a day is ignored. */
export function readDate({ RecType, Date: day, Time }: HostDate): { recType: string; datetime?: DateTime } {
  const [datetime, time] = [toDate(day), toDate(Time)];
  // Sets the time of day instead of adding it to midnight, which would be an hour late on the day on which summer time
  // begins.
  if (time)
    datetime?.set({ hour: time.hour(), minute: time.minute(), second: time.second(), millisecond: 0 });
  return { recType: RecType || '', ...(datetime && { datetime }) };
}

interface HostAnonymous {
  Key?: Text;
  Value?: object | null;
}

/**
 * Reads anonymous data, for which the package of an edition can define records and mapping rules. Returns them by their
 * keys in upper case.
 */
export const readAnonymous = (level: TaskLevel) => (elements: HostAnonymous[], make: MakeRecord) => {
  const anonymous: Record<string, object> = {};
  for (const { Key, Value } of elements) {
    if (!Key) continue;
    const name = `AnonymousFromHost.${level}.${Key.toUpperCase()}`;
    anonymous[Key.toUpperCase()] = make(Value, name, name);
  }
  return anonymous;
};

interface HostTimeAndPlace {
  DateTime?: Text;
  Location?: object;
  Type?: Text;
}

export const readEstimate = ({ DateTime, Location, Type }: HostTimeAndPlace, make: MakeRecord) =>
  keep(isTruthy, { dateTime: toDate(DateTime), location: readRecord(Location, 'address', make), type: Type });

interface HostMoment {
  DateTime?: Text;
}

interface HostTourInfo {
  StartOfTour?: HostMoment;
  EndOfTour?: HostMoment;
  Origin?: object;
}

export const readTourInfo = ({ StartOfTour, EndOfTour, Origin }: HostTourInfo, make: MakeRecord) =>
  keep(isTruthy, {
    startTime: toDate(StartOfTour?.DateTime),
    endTime: toDate(EndOfTour?.DateTime),
    origin: readRecord(Origin, 'registration', make),
  });

interface HostProcessingInfo
  extends Partial<
    Record<
      | 'StartOfProcessing'
      | 'EndOfProcessing'
      | 'StartOfLoading'
      | 'EndOfLoading'
      | 'StartOfUnloading'
      | 'EndOfUnloading',
      HostMoment
    >
  > {
  StorageComObject?: object;
}

export const readStorage = ({ StorageComObject }: HostProcessingInfo, make: MakeRecord) =>
  keep(isTruthy, { storageComObj: readRecord(StorageComObject, 'comObject', make) });

export const readProcessingInfo = (info: HostProcessingInfo, make: MakeRecord) => ({
  ...keep(isTruthy, {
    startTime: toDate(info.StartOfProcessing?.DateTime),
    endTime: toDate(info.EndOfProcessing?.DateTime),
    startTimeLoading: toDate(info.StartOfLoading?.DateTime),
    endTimeLoading: toDate(info.EndOfLoading?.DateTime),
    startTimeUnloading: toDate(info.StartOfUnloading?.DateTime),
    endTimeUnloading: toDate(info.EndOfUnloading?.DateTime),
  }),
  ...readStorage(info, make),
});

interface HostArrival {
  ArrivalTime?: Text;
  ArrivalTimeMin?: Text;
  ArrivalTimeMax?: Text;
  RecType?: string;
  Distance?: number;
}

export const readArrival = (arrival: HostArrival): EtaData => ({
  ...keep(isTruthy, {
    eta: toDate(arrival.ArrivalTime),
    etaMin: toDate(arrival.ArrivalTimeMin),
    etaMax: toDate(arrival.ArrivalTimeMax),
  }),
  arrivalType: arrival.RecType,
  distance: arrival.Distance,
});

interface HostOriginalProcess {
  ContextRefIdLabel?: Text;
  RefIdLabel?: Text;
  PlanningDate?: Text;
  OriginalComObj?: object;
}

export const readOriginalProcess = (process: HostOriginalProcess, make: MakeRecord) => ({
  contextRefIdLabel: process.ContextRefIdLabel || '',
  refIdLabel: process.RefIdLabel || '',
  ...keep(isTruthy, {
    planningDate: toDate(process.PlanningDate),
    originalComObj: readRecord(process.OriginalComObj, 'comObject', make),
  }),
});

interface HostAppointment {
  Checkpoint?: Text;
  Category?: Text;
  /** A time, or a list of periods. */
  Item?: {
    DateTime?: Text;
    RecType?: Text;
    Text?: Text;
    AppointmentPeriodElement?: { DateTime1?: Text; DateTime2?: Text; Text?: Text }[];
  };
}

export function readAppointment({ Checkpoint, Category, Item }: HostAppointment) {
  const appointment = { checkpoint: Checkpoint || '', category: Category || null };
  const periods = !Item?.DateTime && Item?.AppointmentPeriodElement;
  if (!periods)
    return {
      ...appointment,
      dateTime: toDate(Item?.DateTime) ?? null,
      recType: Item?.RecType || null,
      text: Item?.Text || null,
    };
  const period = periods.map(({ DateTime1, DateTime2, Text }) => ({
    dateTime1: toDate(DateTime1) ?? null,
    dateTime2: toDate(DateTime2) ?? null,
    text: Text || null,
  }));
  return { ...appointment, recType: 'PERIOD', period };
}

interface HostReference {
  Scan?: boolean;
  RecType?: Text;
  CustomReference?: Text;
}

export const readReferences = (references: HostReference[]) =>
  references
    .filter(({ CustomReference }) => CustomReference)
    .map(({ Scan, RecType, CustomReference }) => ({
      scan: Scan || false,
      recType: RecType || '',
      customerRefId: CustomReference,
    }));

export const readQuestion = ({ Code }: { Code?: string }): SatisfactionRating =>
  Object.assign(new SatisfactionRating(), keep(isTruthy, { code: Code }));

export const readBarcodeRule = ({ Match, Output }: { Match?: Text; Output?: { Id?: Text } }) =>
  keep(isTruthy, { match: Match, output: Output && { id: Output.Id } });

const demands: Record<string, string> = { YES: 'mandatory', OPTIONAL: 'optional' };

interface HostReceiptMode {
  Checkpoint?: Text;
  SignatureRequired?: string;
  SignerRequired?: string;
}

export const readReceiptMode = ({ Checkpoint, SignatureRequired, SignerRequired }: HostReceiptMode) => ({
  checkpoint: Checkpoint || '',
  signatureRequired: demands[String(SignatureRequired)] ?? 'none',
  signerRequired: demands[String(SignerRequired)] ?? 'none',
});

/** Returns a function that reads these members as texts. Missing ones become empty. */
export const toTexts =
  (...members: string[]) =>
  (source: Record<string, unknown>): Record<string, string> => {
    const record: Record<string, string> = {};
    for (const [name, member] of Object.entries(hostFields<Record<string, unknown>>(...members)))
      record[member] = String(source[name] || '');
    return record;
  };

interface HostItem {
  Name?: Text;
  No?: Text;
  Group?: Text;
  Quantity?: number;
}

export const readItem = ({ Name, No, Group, Quantity }: HostItem) => ({
  name: Name || '',
  articleNo: No || '',
  group: Group || '',
  quantity: Quantity || 0,
});

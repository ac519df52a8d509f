/*
 * Requests a driver's archived tachograph entries and the comments on them, and maps the answers
 * to data objects. Two tables drive the log request: one lists which kinds to ask for and by which
 * settings, the other how each list of the answer is read. The entries of an answer are merged
 * into one object with a list for each kind. Both requests for comments end in
 * `readArchiveComments`, which returns the same form with just the comments filled.
 */
import { moment } from '../../../core/date';
import { isTruthy, keep } from '../../../core/fields';
import type { HostRecord } from '../../../core/objectSerializer';
import { TachoArchiveComment } from '../../data/tachoArchiveComment';
import { TachoArchiveDriverEvent } from '../../data/tachoArchiveDriverEvent';
import { TachoArchiveEvent } from '../../data/tachoArchiveEvent';
import { TachoArchiveFault } from '../../data/tachoArchiveFault';
import { TachoArchiveInstruction } from '../../data/tachoArchiveInstruction';
import type { TachoArchiveLog } from '../../data/tachoArchiveLog';
import { TachoArchiveOrganizerTask } from '../../data/tachoArchiveOrganizerTask';
import { TachoArchiveSpecialActivity } from '../../data/tachoArchiveSpecialActivity';
import { TachoArchiveViolation } from '../../data/tachoArchiveViolation';
import { api } from '../api';
import { mapAll } from '../mapAll';
import type { WebService } from '../webservice';

/** The lists of an answer. Empty lists are missing. */
export type TachoArchiveLogData = Partial<TachoArchiveLog>;

/**
 * How each list of an answer is read: the member to fill, the member of the host's entry, the
 * class to create and the mapping rule. The rule names mix singular and plural, so they can't be
 * derived from the other columns.
 */
const kinds: [list: keyof TachoArchiveLog, hostList: string, type: new () => object, ruleName: string][] = [
  ['instructionList', 'Instructions', TachoArchiveInstruction, 'tachoArchiveInstruction'],
  ['violationList', 'Violations', TachoArchiveViolation, 'tachoArchiveViolation'],
  ['organizerTaskList', 'OrganizerTasks', TachoArchiveOrganizerTask, 'tachoArchiveOrganizerTask'],
  [
    'specialActivitiesList',
    'SpecialActivities',
    TachoArchiveSpecialActivity,
    'tachoArchiveSpecialActivities',
  ],
  ['commentList', 'Comments', TachoArchiveComment, 'tachoArchiveComments'],
  ['eventList', 'Events', TachoArchiveEvent, 'tachoArchiveEvents'],
  ['faultList', 'Faults', TachoArchiveFault, 'tachoArchiveFaults'],
  ['driverEventList', 'DriverEvents', TachoArchiveDriverEvent, 'tachoArchiveDriverEvents'],
];

/**
 * The kinds of entries that can be requested. Each row contains the name in requests, the setting that switches the
 * kind on, and the setting with the types to request.
 */
const requestableKinds = [
  ['Organizer', 'organizerTasks', 'organizerReqTypes'],
  ['Violation', 'violations', 'violationReqTypes'],
  ['SpecialActivity', 'specialActivities', 'specialActivityReqTypes'],
  ['Comment', 'comments'],
  ['Event', 'events', 'eventReqTypes'],
  ['Fault', 'faults', 'faultReqTypes'],
  ['DriverEvent', 'driverEvents', 'driverEventReqTypes'],
] as const;

/**
 * A new settings name in the third column of `requestableKinds` becomes an optional list of
 * strings here without further changes.
 */
interface ArchiveSettings extends Partial<Record<(typeof requestableKinds)[number][2] & string, string[]>> {
  /** In minutes. */
  ageOfInstructions?: number;
  /**
   * The keys are the names in the second column of `requestableKinds`, and "instructions".
   */
  dataTypeIncludes?: Record<string, boolean>;
  instructionReqTypes?: string[];
  timestampTypesForInitialReq?: string[];
  timestampTypesForUpdate?: string[];
}

/** The member in which a request for comments names the entry, by the kind of the entry. */
const itemMembers: Record<string, string> = {
  instruction: 'InstructionHashes',
  violation: 'ViolationHashes',
  organizerTask: 'AppointmentIds',
  specialActivity: 'SpecialActivityHashes',
  event: 'EventHashes',
  driverEvent: 'DriverEventHashes',
};

/** Operations for the driver's tachograph data at the back-end. */
export const tachoArchive = {
  /**
   * Returns the driver's entries, or undefined if there are none.
   *
   * @param isUpdate requests instructions by the settings for updates, which usually select only new ones
   * @param fromTime ISO 8601, like `toTime`
   */
  async getTachoArchiveLog(
    isUpdate: boolean,
    driverNo: string,
    fromTime?: string | null,
    toTime?: string | null,
  ): Promise<TachoArchiveLogData | undefined> {
    // Without settings, the request is still sent, but with `Include` and `Types` undefined for
    // each kind.
    const settings = this.mdSettings.getSettings<ArchiveSettings>('tachoArchiveLog.webservice') ?? {};
    const includes = settings.dataTypeIncludes ?? {};
    // An empty or null `fromTime` falls back to the age from the settings: with 1440 minutes, the
    // period begins 24 hours ago. Instructions are set here and not in the loop below because they
    // also need `TimestampTypes`.
    const Reqdata: HostRecord = {
      DriverNos: [driverNo],
      FromTime: fromTime || moment().subtract(settings.ageOfInstructions, 'minutes').toISOString(),
      InstructionRequestParameter: {
        Include: includes.instructions,
        Types: settings.instructionReqTypes,
        TimestampTypes: isUpdate ? settings.timestampTypesForUpdate : settings.timestampTypesForInitialReq,
      },
    };
    // The row for events, for example, gives `EventRequestParameter` with
    // `dataTypeIncludes.events` and `eventReqTypes`. The row for comments has no third column, so
    // its parameter has no `Types` member at all.
    for (const [name, include, types] of requestableKinds)
      Reqdata[`${name}RequestParameter`] = {
        Include: includes[include],
        ...(types && { Types: settings[types] }),
      };
    // `ToTime` is left out if it is null or empty, which leaves the end of the period open.
    const { Response } = await this.client.request(api.Ddd.GetTachoArchivLog, {
      Reqdata: { ...Reqdata, ...keep(isTruthy, { ToTime: toTime }) },
    });
    const entries: Record<string, object[] | null>[] = Response?.ArchiveLogEntries ?? [];
    // This tests the entries, not their lists: if there are entries but all their lists are empty,
    // the result is an empty object.
    if (!entries.length) return undefined;
    const data: TachoArchiveLogData = {};
    for (const [list, hostList, type, ruleName] of kinds) {
      const records: object[] = [];
      // Lists of the same kind are joined in the order of the entries. Two entries with 2 and 3
      // violations give one list of 5.
      for (const entry of entries)
        records.push(...mapAll(entry[hostList], type, ruleName, this.objectMapper));
      if (records.length) Object.assign(data, { [list]: records });
    }
    // An organizer task takes the id of its first appointment as its hash, as comments on such
    // tasks are also requested by appointment id. A task without appointments keeps its own hash.
    // This has to follow the loop that fills the list.
    for (const task of data.organizerTaskList ?? []) task.hash = task.appointmentList[0]?.id ?? task.hash;
    return data;
  },

  async getTachoArchiveComments(hashes: readonly string[]): Promise<TachoArchiveLogData | undefined> {
    const { Response } = await this.client.request(api.Ddd.GetComments, { Reqdata: { Hashes: hashes } });
    return this.readArchiveComments(Response?.Comments);
  },

  /** @param appointmentId used instead of the hash for an organizer task */
  async getTachoArchiveCommentsForItem(
    kind: string,
    hash: string,
    appointmentId?: string | number,
  ): Promise<TachoArchiveLogData | undefined> {
    const member = itemMembers[kind];
    // Kind "violation" with hash "H1" gives { ViolationHashes: ['H1'] }, and "organizerTask" with
    // appointment 7 gives { AppointmentIds: [7] }. An unknown kind sends an empty request.
    const Reqdata = member ? { [member]: [kind === 'organizerTask' ? appointmentId : hash] } : {};
    // This operation answers in `Result`, unlike the two above, which answer in `Response`.
    const { Result } = await this.client.request(api.Ddd.GetCommentsForItem, { Reqdata });
    return this.readArchiveComments(Result?.Comments);
  },

  // Null, a missing list and an empty list all give undefined, so callers need just one check. The
  // class and the rule must match the row for comments in `kinds`.
  readArchiveComments(comments?: object[] | null): TachoArchiveLogData | undefined {
    if (!comments?.length) return undefined;
    return {
      commentList: mapAll(comments, TachoArchiveComment, 'tachoArchiveComments', this.objectMapper),
    };
  },
} satisfies ThisType<WebService>;

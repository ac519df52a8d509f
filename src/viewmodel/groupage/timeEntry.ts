import { evaluateExpression } from '../../core/codeBinder';
import { moment } from '../../core/date';
import { ReportingLevel } from '../../device/reporting';
import type { Task } from '../../model/data/groupage/tasks';
import type { GroupageVm } from '../groupageVm';

/** One time that the driver is asked for. */
interface TimeEntry {
  /** Names a text. */
  caption: string;
  /** The kind of the timestamp. */
  name: string;
  /** Which parts are entered. */
  date: boolean;
  time: boolean;
  unknownAvailable: boolean;
  /** "offset" from now, or a "moment". */
  presetType: string;
  presetValue: unknown;
  offset?: string;
  unknown: boolean;
  sequenceNo: number;
  title?: string;
  additionalCondition?: boolean;
  mayUseExistingAppointment?: boolean;
}

export interface TimeEntryParameters {
  title: string;
  entries: TimeEntry[];
}

type Expressions = Partial<Record<keyof typeof defaults | 'title' | 'additionalCondition', string>>;

/** When the driver is asked, and for which times. */
export interface TimeEntryConfiguration {
  /** The kind of entry for which it is meant. */
  flag?: string;
  /** JSON: `value`, `level` and `checkpoint` of the tasks. */
  status?: string;
  title?: string;
  entries?: Record<string, Expressions & { mayUseExistingAppointment?: boolean }>;
}

const defaults: Omit<TimeEntry, 'title' | 'additionalCondition' | 'mayUseExistingAppointment'> = {
  caption: 'menu.timestamps.newAppointment',
  name: 'NEW_APPOINTMENT',
  date: true,
  time: false,
  unknownAvailable: true,
  presetType: 'offset',
  presetValue: '{days:1}',
  offset: '',
  unknown: false,
  sequenceNo: 1,
};

const makeEntry = (kind: string, name: string, more: Partial<TimeEntry> = {}): TimeEntry => ({
  title: 'momentInput.appointmentEntry',
  caption: `menu.timestamps.${kind}`,
  date: true,
  time: false,
  unknownAvailable: true,
  presetType: 'offset',
  presetValue: { days: 1 },
  unknown: false,
  sequenceNo: 1,
  additionalCondition: true,
  mayUseExistingAppointment: true,
  name,
  ...more,
});

const waiting = { title: 'momentInput.waitingTimeEntry', time: true, unknownAvailable: false };

/** What the driver is asked for where the settings say nothing else. */
const builtInEntries: Record<string, (() => TimeEntry[]) | undefined> = {
  companyHoliday: () => [
    makeEntry('companyHoliday', 'COMPANY_HOLIDAY_END', { title: 'momentInput.holidayEntry' }),
  ],
  newAppointment: () => [makeEntry('newAppointment', 'NEW_APPOINTMENT')],
  waitingTime: () => [
    makeEntry('waitingTimeFrom', 'WAITING_PERIOD_START', { ...waiting, presetValue: { hours: -1 } }),
    makeEntry('waitingTimeTo', 'WAITING_PERIOD_END', {
      ...waiting,
      presetType: 'moment',
      presetValue: moment(),
      sequenceNo: 2,
    }),
  ],
};

/** How the driver enters times: appointments, holidays of a customer, waiting. */
export const timeEntry = {
  /**
   * @param task the first consignment without it
   * @param matches picks the configuration that counts
   * @param entries count without a configuration
   */
  getMomentParamsForItem(
    task: Task | null | undefined,
    configurations: readonly TimeEntryConfiguration[] | null | undefined,
    matches: (configuration: TimeEntryConfiguration) => unknown,
    entries: TimeEntry[] = [],
  ): TimeEntryParameters {
    const item = task ?? this.data().job()[0];
    const title = entries[0]?.title ?? 'momentInput.appointmentEntry';
    const configuration = configurations?.find((candidate) => matches(candidate));
    if (!configuration) return { title, entries };
    const read = (name: string, text?: string) => this._readParameter(item, name, text);
    const shown = Object.values(configuration.entries ?? {}).filter(
      ({ additionalCondition }) => read('additionalCondition', additionalCondition) ?? true,
    );
    return {
      title: (read('title', configuration.title) as string) ?? title,
      entries: shown.map(({ mayUseExistingAppointment, ...expressions }) => {
        const entry: TimeEntry = { ...defaults };
        for (const name of Object.keys(defaults) as (keyof typeof defaults)[])
          Object.assign(entry, { [name]: read(name, expressions[name]) ?? defaults[name] });
        return mayUseExistingAppointment ? this._presetEntry(item, entry) : entry;
      }),
    };
  },

  /** @param kind "newAppointment", "companyHoliday", "waitingTime" or another one that the settings know */
  getMomentParamsForItemByState(
    task: Task | null | undefined,
    checkpointSettings:
      | { acquireStatusAppointments?: Record<string, TimeEntryConfiguration> }
      | null
      | undefined,
    kind: string,
  ): TimeEntryParameters {
    const configurations = checkpointSettings?.acquireStatusAppointments;
    if (!configurations)
      this._reportTimeEntry(
        'getMomentInputParamsForItemByState',
        "Parameter 'checkpointSettings' was invalid.",
        {
          checkpointSettings,
        },
      );
    const item = task ?? this.data().job()[0];
    const entries = (builtInEntries[kind]?.() ?? [makeEntry(kind, '')]).map((entry) =>
      this._presetEntry(item, entry),
    );
    const matches = (configuration: TimeEntryConfiguration) =>
      configuration.flag === kind && !!item && this.itemStatusMatchesConfig(item, configuration);
    return this.getMomentParamsForItem(item, Object.values(configurations ?? {}), matches, entries);
  },

  /** A configuration that cannot be read is logged, and matches nothing. */
  itemStatusMatchesConfig(task: Task, { status }: TimeEntryConfiguration): boolean {
    try {
      const { value, level, checkpoint } = JSON.parse(status ?? '');
      return (
        (!value || value === task.currentStatus.value) &&
        (!level || String(level).toLowerCase() === task.getType()) &&
        (!checkpoint || checkpoint === task.checkpoint)
      );
    } catch (exception) {
      const values = { error: 'Unparsable status', value: status, exception };
      this._reportTimeEntry('itemStatusMatchesConfig', '', values);
      return false;
    }
  },

  /** A time that the task has already is offered again. */
  _presetEntry(task: Task | undefined, entry: TimeEntry): TimeEntry {
    const held = this.getTimestampFromItem(task, entry.name);
    if (!held) return entry;
    const unknown = this.getUnknownTimestampFlagFromItem(task, entry.name);
    return { ...entry, presetType: 'moment', presetValue: held, unknown };
  },

  /** Nothing where the settings say nothing of use. */
  _readParameter(item: Task | undefined, paramName: string, value: string | undefined): unknown {
    if (value == null || value === '') return undefined;
    try {
      return evaluateExpression(String(value), { item, self: this });
    } catch (exception) {
      const values = { error: 'Unparsable param', paramName, value, exception };
      this._reportTimeEntry('getMomentInputParamsForItem', '', values);
      return undefined;
    }
  },

  _reportTimeEntry(functionName: string, text: string, values: Record<string, unknown>): void {
    this.reporting.report(
      ReportingLevel.IMPORTANT,
      'application',
      'viewmodel/groupageVm',
      functionName,
      text,
      Object.entries(values),
    );
  },
} satisfies ThisType<GroupageVm>;

import { evaluateExpression } from '../../core/codeBinder';
import { moment } from '../../core/date';
import { ReportingLevel } from '../../device/reporting';
import type { Task } from '../../model/data/groupage/taskTypes';
import type { GroupageVm } from '../groupageVm';

/** A time that the driver is asked to enter. */
interface TimeEntry {
  /** Translation key of the caption. */
  caption: string;
  /** The kind of the timestamp. */
  name: string;
  /** Whether the driver enters the date, and the time of day. */
  date: boolean;
  time: boolean;
  unknownAvailable: boolean;
  /** The kind of the preset value: an "offset" from now, or a "moment". */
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

/** The settings that determine when the driver is asked to enter times, and which ones. */
export interface TimeEntryConfiguration {
  /** The kind of entry for which the configuration is used. */
  flag?: string;
  /** JSON with `value`, `level` and `checkpoint` of the tasks for which the configuration is used. */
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

/** The times that the driver is asked to enter if the settings have no configuration. */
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

/** Prepares the screens on which the driver enters times: appointments, holidays of a customer, waiting times. */
export const timeEntry = {
  /**
   * Returns what the driver is asked to enter: the first configuration that matches, or else `entries`.
   *
   * @param task by default, the first consignment
   * @param matches returns whether a configuration is used for the task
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

  /** @param kind "newAppointment", "companyHoliday", "waitingTime" or another one from the settings */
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

  /** Whether a configuration is used for a task. An unreadable configuration is logged and never used. */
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

  /** Presets the time that the task has already, if there is one. */
  _presetEntry(task: Task | undefined, entry: TimeEntry): TimeEntry {
    const held = this.getTimestampFromItem(task, entry.name);
    if (!held) return entry;
    const unknown = this.getUnknownTimestampFlagFromItem(task, entry.name);
    return { ...entry, presetType: 'moment', presetValue: held, unknown };
  },

  /** Evaluates a parameter. Returns undefined if it is empty or fails. */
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

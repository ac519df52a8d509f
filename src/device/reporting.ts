import type { ReportingPlugin } from '../../platform/plugins';
import { mox } from '../contracts/mox';
import type { DateTime } from '../core/date';
import { Container, Inject, Service } from '../core/dependencyInjection';
import { FirstPage } from '../core/firstPage';
import { ignoreError } from '../core/ignoreError';
import { MdSettings } from '../masterData/mdSettings';
import { requirePlugin, wrapPlugin } from './error';
import {
  type LogRecord,
  type LogValues,
  printRecord,
  ReportingLevel,
  readableErrors,
  toPairs,
} from './logRecord';
import { LogWriter } from './logWriter';
import { MemoryLog } from './memoryLog';
import { RuntimeStatusCollector } from './runtimeStatusCollector';

export { ReportingLevel };

export interface StatisticsEntry {
  id: number;
  /** Why the record was taken. */
  reason: string;
  /** Epoch milliseconds. */
  timestamp: number;
  /** The record as JSON text. */
  data: string;
}

const SECONDS_PER_DAY = 24 * 60 * 60;
const BYTES_PER_MIB = 1024 * 1024;

/** The operations by which device services report values for the runtime statistics. */
const collected = [
  'updateRuntimeActivityStatus',
  'updateBluetoothPowerStatus',
  'updateDravikConnectionStatus',
  'updateWifiEnabledStatus',
  'updateWifiConnectionStatus',
  'updateWifiSignalStrength',
  'updatePhoneSwitchesStates',
  'updatePhoneSignalStrength',
  'updatePhoneNetworkConnectionStatus',
  'updateControlChannelConnectionStatus',
  'updateMemoryValues',
  'updateGeoLocationGpsProviderEnabled',
  'addGeoLocationStatus',
] as const;

type Collected = Pick<RuntimeStatusCollector, (typeof collected)[number]>;

export interface Reporting extends Collected {}

/** The log of the whole app, and its runtime statistics. */
@Service()
export class Reporting {
  static readonly BUFFER_SIZE = 500;

  readonly LEVEL_VERBOSE = ReportingLevel.VERBOSE;
  readonly LEVEL_BELOW_NORMAL = ReportingLevel.BELOW_NORMAL;
  readonly LEVEL_NORMAL = ReportingLevel.NORMAL;
  readonly LEVEL_IMPORTANT = ReportingLevel.IMPORTANT;
  readonly LEVEL_CRITICAL = ReportingLevel.CRITICAL;

  @Inject(() => MdSettings) private readonly mdSettings!: MdSettings;

  private plugin?: ReportingPlugin;
  private writer?: LogWriter;
  private readonly memory = new MemoryLog(Reporting.BUFFER_SIZE);
  private libraryVersion = '';
  /** The lowest level that is written, by tag. Without a filter, everything is written. */
  private filter?: Partial<Record<string, number>> = {};
  private collector?: RuntimeStatusCollector;
  /** Minutes between two records of the statistics; 0 turns them off. */
  private sampleRate = 0;

  static {
    for (const name of collected) {
      Reporting.prototype[name] = function (this: Reporting, ...values: unknown[]): void {
        if (this.collector && this.sampleRate) Reflect.apply(this.collector[name], this.collector, values);
      };
    }
  }

  constructor() {
    Container.fillInjectionsOf(this);
  }

  /** `plugin` is the log store; without it the last records stay in memory. */
  initialize(plugin?: ReportingPlugin): void {
    this.plugin = wrapPlugin(plugin);
    this.collector = new RuntimeStatusCollector();
    if (this.plugin) {
      this.writer = new LogWriter(this.plugin, Reporting.BUFFER_SIZE, this.memory.drain());
      this.plugin.getLibVersion().then((version) => {
        this.libraryVersion = version;
      }, ignoreError);
    }
    this.readSettings();
    this.mdSettings.addListener(this.onSettingsChanged, this);
  }

  onSettingsChanged(): void {
    this.readSettings();
    Container.get(FirstPage).afterwards(() => this.configureStore());
  }

  /**
   * Writes one record and never throws.
   *
   * @param tags the topics of the record, by which the filter selects records
   * @param module the path of the source module, such as "device/reporting"
   * @param errorCode "MOXCNTRLSYNC" and "MOXOBSERVER" make the app upload the records around this one
   */
  report(
    level: ReportingLevel,
    tags?: string | readonly string[],
    module?: string,
    functionName?: string,
    text?: string,
    values?: LogValues,
    errorCode?: string,
  ): void {
    try {
      if (!this.checkFilter(level, tags)) return;
      const tagList = toTagList(tags);
      const pairs = toPairs(values);
      const record: LogRecord = {
        timestamp: Date.now(),
        level,
        tags: JSON.stringify(tagList),
        module: module ?? '',
        function: functionName ?? '',
        text: text ?? '',
        errorCode: errorCode ?? '',
        values: JSON.stringify(pairs, readableErrors),
      };
      if (mox.reportToConsole) printRecord(record, tagList, pairs);
      (this.writer ?? this.memory).add(record);
    } catch {
      // A value that cannot be converted to JSON must not disturb the caller.
    }
  }

  /** Returns whether a record would be written, for callers whose message is costly to build. */
  checkFilter(level: ReportingLevel, tags?: string | readonly string[]): boolean {
    const { filter } = this;
    if (level === ReportingLevel.CRITICAL || !filter) return true;
    return toTagList(tags).some((tag) => level >= (filter[tag] ?? Number.POSITIVE_INFINITY));
  }

  /** Hands the waiting records to the log store at once. */
  flushBuffer(): void {
    this.writer?.flush();
  }

  /**
   * Returns records of the log. The times are whole seconds since the epoch. 0 stands for no earliest or latest time,
   * or for no limit of `count`.
   */
  async getReportEntries(
    minTimestamp = 0,
    maxTimestamp = 0,
    offset = 0,
    count = 0,
    ascending = true,
  ): Promise<LogRecord[]> {
    const query = { minTimestamp, maxTimestamp, offset, count, ascending };
    return this.plugin ? this.plugin.getReportEntries(query) : this.memory.read(query);
  }

  async searchReportEntries(errorCodes: string[]): Promise<LogRecord[]> {
    return this.plugin ? this.plugin.searchReportEntries(errorCodes) : this.memory.search(errorCodes);
  }

  /** Returns the number of deleted records. */
  async deleteReportEntries(ids: number[]): Promise<number> {
    return this.plugin ? this.plugin.deleteReportEntries(ids) : this.memory.delete(ids);
  }

  /** Stores a record of the runtime statistics if one is due in the minute of `now`. */
  generateStatusRecord(now: DateTime, reason: string): void {
    if (!this.collector || !(this.sampleRate > 0) || now.minute() % this.sampleRate !== 0) return;
    const entry = { reason, timestamp: Date.now(), data: JSON.stringify(this.collector.takeRecord()) };
    this.plugin?.insertStats([entry]).catch(ignoreError);
  }

  /**
   * Returns records of the statistics, by the same parameters as `getReportEntries`. Rejects without a log store,
   * because only the log store keeps statistics.
   */
  async getStatEntries(
    minTimestamp = 0,
    maxTimestamp = 0,
    offset = 0,
    count = 0,
    ascending = true,
  ): Promise<StatisticsEntry[]> {
    const plugin = await requirePlugin(this.plugin);
    return plugin.getStatEntries({ minTimestamp, maxTimestamp, offset, count, ascending });
  }

  async deleteStatEntries(ids: number[]): Promise<number> {
    return (await requirePlugin(this.plugin)).deleteStatEntries(ids);
  }

  /** Copies the whole log store to a file. */
  async export(uri: string): Promise<void> {
    await (await requirePlugin(this.plugin)).export({ uri });
  }

  getLibraryVersion(): string {
    return this.libraryVersion;
  }

  private configureStore(): void {
    this.plugin
      ?.configure({
        maxReportTime: this.mdSettings.getSettings('core.reporting.maxAge') * SECONDS_PER_DAY,
        maxStatTime: this.mdSettings.getSettings('core.reporting.statistics.maxAge') * SECONDS_PER_DAY,
        maxFileSize: this.mdSettings.getSettings('core.reporting.maxFileSize') * BYTES_PER_MIB,
      })
      .catch(ignoreError);
  }

  private readSettings(): void {
    this.filter = this.mdSettings.getSettings('core.reporting.filter');
    this.sampleRate = this.mdSettings.getSettings('core.reporting.statistics.sampleRate') ?? 0;
  }
}

function toTagList(tags?: string | readonly string[]): readonly string[] {
  if (!tags) return [];
  return typeof tags === 'string' ? [tags] : tags;
}

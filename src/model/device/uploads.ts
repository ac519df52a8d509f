import { AppInfo } from '../../core/appInfo';
import { uint8ToBase64 } from '../../core/base64';
import { type DateTime, moment } from '../../core/date';
import { Container, Inject, Service } from '../../core/dependencyInjection';
import { PlatformError, WebServiceError } from '../../core/errors';
import { ignoreError } from '../../core/ignoreError';
import { elapsedTime } from '../../core/time';
import { whileBusy } from '../../core/whileBusy';
import { Device } from '../../device/device';
import { File } from '../../device/file';
import type { LogRecord } from '../../device/logRecord';
import { Reporting, ReportingLevel } from '../../device/reporting';
import { MdSettings } from '../../masterData/mdSettings';
import { logModel } from '../modelLog';
import { OnlineTaskCategory } from '../onlineTaskCategory';
import { Registration } from '../registration/registration';
import { Repository } from '../repository/repository';
import { OnlineTasks } from '../sending/onlineTasks';
import { WebService } from '../webservice/webservice';

export interface UploadedFile {
  deviceNo: string;
  fileType: string;
  filename: string;
  /** The address of the file on the device. */
  path: string;
  mimeType: string;
  /** ISO 8601. */
  fileTime: string;
  metaData?: unknown;
  /** Whether to delete the file when it has been sent or given up. */
  remove?: boolean;
}

/** Records with these codes make the device send its log. */
const TRIGGER_CODES = ['MOXCNTRLSYNC', 'MOXOBSERVER'];
const MINUTE = 60_000;
const OLD_COPY_HOURS = 168;
const BATCH = 5000;
const PAGE = 1000;

const copies = {
  application: { name: '-application.db', functionName: 'copyApplicationDB' },
  report: { name: '-report.db', functionName: 'copyReportDB' },
};
const TAGS = ['application', 'communication'];

/** A period of the log, in ISO 8601. A missing time means no limit. */
interface Period {
  startTime?: string;
  endTime?: string;
}

const contains = (period: Period, other: Period): boolean =>
  toSeconds(period.startTime) <= toSeconds(other.startTime) &&
  (toSeconds(period.endTime) || Number.POSITIVE_INFINITY) >=
    (toSeconds(other.endTime) || Number.POSITIVE_INFINITY);

const toSeconds = (time?: string): number => (time ? moment(time).unix() : 0);

/**
 * Whether an error counts as a failed attempt. After several failed attempts, the upload is given up. Errors of
 * authentication return false, because they do not concern the file.
 */
export const isFailedUpload = (error: unknown): boolean =>
  error instanceof PlatformError || (error instanceof WebServiceError && !error.isAuthenticationError());

/** Sends files, copies of databases and the log to the back-end, for support. */
@Service()
export class Uploads {
  @Inject(() => AppInfo) private readonly app!: AppInfo;
  @Inject(() => MdSettings) private readonly mdSettings!: MdSettings;
  @Inject(() => File) private readonly file!: File;
  @Inject(() => Repository) private readonly repository!: Repository;
  @Inject(() => Reporting) private readonly reporting!: Reporting;
  @Inject(() => Device) private readonly device!: Device;
  @Inject(() => Registration) private readonly registration!: Registration;
  @Inject(() => OnlineTasks) private readonly onlineTasks!: OnlineTasks;
  @Inject(() => WebService) private readonly webService!: WebService;

  private reportUpload: Promise<unknown> = Promise.resolve();
  /** When the log was last checked, by `elapsedTime`, like the time below. */
  private lastReportCheckTime = Number.NEGATIVE_INFINITY;
  private lastAutomaticReportUploadTime = Number.NEGATIVE_INFINITY;
  private reportCheckInProgress = false;

  constructor() {
    Container.fillInjectionsOf(this);
  }

  async deleteOldApplicationDBs(): Promise<void> {
    const folder = this.file.getDataUri();
    if (!folder) return;
    const oldest = moment().subtract(OLD_COPY_HOURS, 'hours').valueOf();
    const isOld = ({ name, mtime = oldest }: { name: string; mtime?: number }) =>
      Object.values(copies).some((copy) => name.endsWith(copy.name)) && mtime < oldest;
    const entries = (await this.file.readDirectory(folder)).filter(isOld);
    await Promise.all(entries.map(({ name }) => this.file.deleteFile(this.file.getDataUri(name)!)));
  }

  /** Returns the address of the copy, or null if there is no folder for it. */
  copyApplicationDB(): Promise<string | null> {
    return this.copyDatabase('application', (uri) => this.repository.exportDatabase(uri));
  }

  copyReportDB(): Promise<string | null> {
    return this.copyDatabase('report', (uri) => this.reporting.export(uri));
  }

  private async copyDatabase(
    kind: keyof typeof copies,
    exportTo: (uri: string) => Promise<unknown>,
  ): Promise<string | null> {
    const { name, functionName } = copies[kind];
    const time = moment().format('YYYYMMDD-HHmmss');
    const uri = this.file.getDataUri(`${time}-${this.device.getUniqueDeviceId()}${name}`);
    if (!uri) return null;
    try {
      await exportTo(uri);
    } catch (error) {
      const values = [
        ['uri', uri],
        ['error', error],
      ] as const;
      logModel(functionName, `copying ${kind} database error`, TAGS, values, ReportingLevel.IMPORTANT);
      throw error;
    }
    logModel(functionName, `copying ${kind} database successful`, TAGS, ['uri', uri]);
    return uri;
  }

  sendApplicationDB(): Promise<void> {
    return whileBusy(false, async () => {
      const path = await this.copyApplicationDB();
      if (!path) return;
      await this.uploadUntilDone({
        deviceNo: this.registration.getDeviceId(),
        fileType: 'DEVICE_DATABASE',
        filename: 'app.db',
        path,
        mimeType: 'application/x-sqlite3',
        fileTime: moment().toISOString(),
        remove: true,
      });
    });
  }

  /** Uploads a file, see `UploadedFile`. Expressions of the settings call this with positional arguments. */
  saveFile(
    deviceNo: string,
    fileType: string,
    filename: string,
    path: string,
    mimeType: string,
    time: DateTime = moment(),
    metaData?: unknown,
    remove?: boolean,
  ): Promise<void> {
    const fileTime = time.toISOString();
    return this.uploadUntilDone({ deviceNo, fileType, filename, path, mimeType, fileTime, metaData, remove });
  }

  private uploadUntilDone(file: UploadedFile): Promise<void> {
    return this.onlineTasks.tryUntilDone(OnlineTaskCategory.CATEGORY_SAVEFILE, file, () =>
      this.uploadFile(file),
    );
  }

  async uploadFile({ path, remove, fileTime, ...file }: UploadedFile): Promise<void> {
    const content = uint8ToBase64(await this.file.readFile(path, 'binary'));
    const { deviceNo, fileType, filename, mimeType, metaData } = file;
    const time = moment(fileTime);
    await this.webService.saveFile(deviceNo, fileType, filename, content, mimeType, time, metaData);
    if (remove) this.file.deleteFile(path).catch(ignoreError);
  }

  /** Sends the log if it is time for it. Called regularly. */
  sendLogWhenDue(): void {
    // The preview logs an error for each half-typed setting. The back-end must not get these.
    if (this.app.type === 'LIVECONFIG') return;
    const period = this.app.type === 'SMART' ? 10_000 : MINUTE;
    const now = elapsedTime();
    if (this.reportCheckInProgress || now - this.lastReportCheckTime <= period) return;
    this.lastReportCheckTime = now;
    this.reportCheckInProgress = true;
    this.sendDueLog(now)
      .catch(ignoreError)
      .then(() => {
        this.reportCheckInProgress = false;
      });
  }

  private async sendDueLog(now: number): Promise<void> {
    const log = (text: string, values: [string, string][] = []) =>
      logModel('_onTimerTick', text, ['monitoring', 'communication'], values, ReportingLevel.IMPORTANT);

    const interval = this.mdSettings.getSettings('core.reporting.automaticUploadInterval');
    if (interval > 0) {
      // The whole log is sent at this interval. It also contains the serious errors, so they need no upload of their
      // own.
      if (now - this.lastAutomaticReportUploadTime <= interval * MINUTE) return;
      this.lastAutomaticReportUploadTime = now;
      log('Automatic upload interval reached');
      await this.sendReportDB();
      return;
    }
    const triggers = await this.reporting.searchReportEntries(TRIGGER_CODES);
    if (triggers.length === 0) return;
    const times = triggers.map(({ timestamp }) => timestamp);
    const startTime = moment(Math.min(...times) - MINUTE).toISOString();
    const endTime = moment(Math.max(...times) + MINUTE).toISOString();
    log('Found report trigger codes', [
      ['startTime', startTime],
      ['endTime', endTime],
    ]);
    await this.sendReportDB(startTime, endTime);
  }

  /**
   * Sends the log of a period, or the whole log.
   *
   * @param startTime ISO 8601, like `endTime`
   */
  sendReportDB(startTime?: string, endTime?: string): Promise<void> {
    const period: Period = { startTime, endTime };
    return whileBusy(false, () =>
      this.onlineTasks.tryUntilDone(
        OnlineTaskCategory.CATEGORY_REPORTS,
        period,
        () => this.uploadLog(startTime, endTime),
        // Replaces earlier requests for a part of this period. Otherwise, they would pile up while the back-end refuses
        // the log.
        { replace: (earlier) => contains(period, earlier) },
      ),
    );
  }

  /** Sends the log after earlier uploads have ended, and deletes the sent records on the device. */
  uploadLog(startTime?: string, endTime?: string): Promise<void> {
    const upload = this.reportUpload.then(async () => {
      while ((await this.sendReportBatch(toSeconds(startTime), toSeconds(endTime))) === BATCH) {
        // Each call sends the next batch.
      }
    });
    this.reportUpload = upload.catch(() => undefined);
    return upload;
  }

  private async sendReportBatch(start: number, end: number): Promise<number> {
    const logged = <T>(work: Promise<T>, text: string): Promise<T> =>
      work.catch((error) => {
        logModel('_sendReportDB', text, TAGS, ['error', error], ReportingLevel.IMPORTANT);
        throw error;
      });
    const records = await logged(this.readReportDB(start, end, BATCH), 'querying reports error');
    if (records.length === 0) return 0;
    await this.webService.sendReportEntries(this.registration.getDeviceId(), moment() as DateTime, records);
    const ids = records.map(({ id }) => id!);
    const count = await logged(this.reporting.deleteReportEntries(ids), 'deleting reports error');
    const text = 'querying and deleting reports successful';
    logModel('_sendReportDB', text, TAGS, ['count', count]);
    return records.length;
  }

  /** Returns log records, the oldest first. Without a start time, returns the latest records. */
  private async readReportDB(start: number, end: number, maximum: number): Promise<LogRecord[]> {
    const records = new Map<number | undefined, LogRecord>();
    for (let offset = 0; offset < maximum; offset += PAGE) {
      const count = Math.min(PAGE, maximum - offset);
      const page = await this.reporting.getReportEntries(start, end, offset, count, start > 0);
      for (const record of page) if (!records.has(record.id)) records.set(record.id, record);
      if (page.length < count) break;
    }
    return [...records.values()].sort((a, b) => a.timestamp - b.timestamp);
  }
}

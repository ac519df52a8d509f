import { uint8ToBase64 } from '../../core/base64';
import { type DateTime, moment } from '../../core/date';
import { PlatformError, WebServiceError } from '../../core/errors';
import { ignoreError } from '../../core/ignoreError';
import { whileBusy } from '../../core/whileBusy';
import type { LogRecord } from '../../device/logRecord';
import { ReportingLevel } from '../../device/reporting';
import type { Model } from '../model';
import type { Sql } from '../repository/sql';
import { OnlineTaskCategory } from '../sending/onlineTaskCategory';

export interface UploadedFile {
  deviceNo: string;
  fileType: string;
  filename: string;
  /** The address of the file. */
  path: string;
  mimeType: string;
  /** ISO 8601. */
  fileTime: string;
  metaData?: unknown;
  /** The file goes when it has been sent, or given up. */
  remove?: boolean;
}

const OLD_COPY_HOURS = 168;
const BATCH = 5000;
const PAGE = 1000;

const copies = {
  application: { name: '-application.db', functionName: 'copyApplicationDB' },
  report: { name: '-report.db', functionName: 'copyReportDB' },
};
const TAGS = ['application', 'communication'];

const toSeconds = (time?: string): number => (time ? moment(time).unix() : 0);

/** Another try may help, unless the device itself is refused. */
export const isFailedUpload = (error: unknown): boolean =>
  error instanceof PlatformError || (error instanceof WebServiceError && !error.isAuthenticationError());

/** What the device sends for support: files, databases, its log and refused requests. */
export const uploads = {
  async deleteOldApplicationDBs(): Promise<void> {
    const folder = this.file.getDataUri();
    if (!folder) return;
    const oldest = moment().subtract(OLD_COPY_HOURS, 'hours').valueOf();
    const isOld = ({ name, mtime = oldest }: { name: string; mtime?: number }) =>
      Object.values(copies).some((copy) => name.endsWith(copy.name)) && mtime < oldest;
    const entries = (await this.file.readDirectory(folder)).filter(isOld);
    await Promise.all(entries.map(({ name }) => this.file.deleteFile(this.file.getDataUri(name)!)));
  },

  /** Gives the address of the copy, or null where there is no folder for it. */
  copyApplicationDB(): Promise<string | null> {
    return this._copyDatabase('application', (uri) => this._repository.exportDatabase(uri));
  },

  copyReportDB(): Promise<string | null> {
    return this._copyDatabase('report', (uri) => this.reporting.export(uri));
  },

  async _copyDatabase(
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
      this._log(functionName, `copying ${kind} database error`, TAGS, values, ReportingLevel.IMPORTANT);
      throw error;
    }
    this._log(functionName, `copying ${kind} database successful`, TAGS, ['uri', uri]);
    return uri;
  },

  sendApplicationDB(): Promise<void> {
    return whileBusy(false, async () => {
      const path = await this.copyApplicationDB();
      if (!path) return;
      await this.saveFile({
        deviceNo: this.registration.getDeviceId(),
        fileType: 'DEVICE_DATABASE',
        filename: 'app.db',
        path,
        mimeType: 'application/x-sqlite3',
        fileTime: moment().toISOString(),
        remove: true,
      });
    });
  },

  saveFile(file: UploadedFile): Promise<void> {
    return this._tryUntilDone(OnlineTaskCategory.CATEGORY_SAVEFILE, file, () => this._saveFile(file));
  },

  async _saveFile({ path, remove, fileTime, ...file }: UploadedFile): Promise<void> {
    const content = uint8ToBase64(await this.file.readFile(path, 'binary'));
    const { deviceNo, fileType, filename, mimeType, metaData } = file;
    const time = moment(fileTime);
    await this.webService.saveFile(deviceNo, fileType, filename, content, mimeType, time, metaData);
    if (remove) this.file.deleteFile(path).catch(ignoreError);
  },

  /**
   * Completes when the call is recorded on the device; its way to the back-end goes on from there.
   *
   * @param statements are written in the same transaction
   */
  async saveFailedWebserviceCall(
    serviceName: string,
    methodName: string,
    requestParams: unknown,
    statements?: readonly Sql[],
  ): Promise<void> {
    const { result } = await this._recordAndTry(
      OnlineTaskCategory.CATEGORY_FAILEDWEBSERVICE,
      { serviceName, methodName, requestParams },
      () =>
        whileBusy(false, () =>
          this.webService.saveFailedWebserviceCall(serviceName, methodName, requestParams),
        ),
      { statements },
    );
    result.catch(ignoreError);
  },

  /** @param startTime ISO 8601, like the end; the whole log without them */
  sendReportDB(startTime?: string, endTime?: string): Promise<void> {
    return whileBusy(false, () =>
      this._tryUntilDone(OnlineTaskCategory.CATEGORY_REPORTS, { startTime, endTime }, () =>
        this._sendReportDB(startTime, endTime),
      ),
    );
  },

  /** One upload follows the other. What was sent is deleted here. */
  _sendReportDB(startTime?: string, endTime?: string): Promise<void> {
    const upload = this._reportUpload.then(async () => {
      while ((await this._sendReportBatch(toSeconds(startTime), toSeconds(endTime))) === BATCH) {
        // The next batch follows.
      }
    });
    this._reportUpload = upload.catch(() => undefined);
    return upload;
  },

  async _sendReportBatch(start: number, end: number): Promise<number> {
    const logged = <T>(work: Promise<T>, text: string): Promise<T> =>
      work.catch((error) => {
        this._log('_sendReportDB', text, TAGS, ['error', error], ReportingLevel.IMPORTANT);
        throw error;
      });
    const records = await logged(this._readReportDB(start, end, BATCH), 'querying reports error');
    if (records.length === 0) return 0;
    await this.webService.sendReportEntries(this.registration.getDeviceId(), moment() as DateTime, records);
    const ids = records.map(({ id }) => id!);
    const count = await logged(this.reporting.deleteReportEntries(ids), 'deleting reports error');
    const text = 'querying and deleting reports successful';
    this._log('_sendReportDB', text, TAGS, ['count', count]);
    return records.length;
  },

  /** The oldest come first. Without a start time these are the latest ones. */
  async _readReportDB(start: number, end: number, maximum: number): Promise<LogRecord[]> {
    const records = new Map<number | undefined, LogRecord>();
    for (let offset = 0; offset < maximum; offset += PAGE) {
      const count = Math.min(PAGE, maximum - offset);
      const page = await this.reporting.getReportEntries(start, end, offset, count, start > 0);
      for (const record of page) if (!records.has(record.id)) records.set(record.id, record);
      if (page.length < count) break;
    }
    return [...records.values()].sort((a, b) => a.timestamp - b.timestamp);
  },
} satisfies ThisType<Model>;

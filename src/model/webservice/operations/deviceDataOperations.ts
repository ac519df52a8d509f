import type { DateTime } from '../../../core/date';
import { isTruthy, keep } from '../../../core/fields';
import type { LogRecord } from '../../../device/logRecord';
import type { StatisticsEntry } from '../../../device/reporting';
import { api } from '../api';
import type { RequestOptions } from '../client';
import type { WebService } from '../webservice';

/** Limits how much of a failed request is logged. These requests are large, and one of them uploads the log itself. */
const shortInLog: RequestOptions = { maxReportSize: 4096 };

/**
 * Returns the times of the records with microseconds. The last three digits keep the order of records that were written
 * in the same millisecond.
 */
function toTimeTexts(records: readonly LogRecord[]): string[] {
  let position = 0;
  return records.map(({ timestamp }, index) => {
    position = records[index - 1]?.timestamp === timestamp ? (position + 1) % 1000 : 0;
    return new Date(timestamp).toISOString().replace('Z', `${String(position).padStart(3, '0')}Z`);
  });
}

/** The data that a device reports about itself. */
export interface DeviceInfo {
  appVersion: string;
  /** Whether the app runs without an agent that manages the device. */
  appIsStandalone?: boolean;
  addAppInfos?: unknown;
  uniqueDeviceId?: string;
  alternativeUniqueDeviceId?: string;
  deviceDescription?: string;
  deviceSerialNumber?: string;
  osInformations?: unknown;
  btInformations?: unknown;
  navigationSwInformations?: unknown;
  transponderInformations?: unknown;
  navigationDeviceId?: string;
}

/** Operations that report data of the device, and send logs and files for support. */
export const deviceData = {
  async setQoreDeviceInfo(info: DeviceInfo): Promise<void> {
    const { deviceDescription, deviceSerialNumber } = info;
    const Reqdata = {
      QoreApkVersion: info.appVersion,
      IsStandalone: info.appIsStandalone ?? false,
      AddAppSoftwareInformations: info.addAppInfos,
      UniqueDeviceId: info.uniqueDeviceId,
      AlternativeUniqueDeviceId: info.alternativeUniqueDeviceId,
      ...keep(isTruthy, {
        DeviceDescription: deviceDescription,
        DeviceSerialNumber: deviceSerialNumber !== 'unknown' && deviceSerialNumber,
      }),
      OsInformations: info.osInformations,
      BtInformations: info.btInformations,
      NaviSwInformations: info.navigationSwInformations,
      TransponderInformations: info.transponderInformations,
      NavigationDeviceId: info.navigationDeviceId,
      AppVersion: '',
      AppVersionSuffix: '',
    };
    await this.client.request(api.DeviceConfig.SetQoreDeviceInfo, { Reqdata });
  },

  /** Reports the data lock to the back-end. Sent even if the lock is set. */
  async sendDataLock(uniqueDeviceNo: string, deviceNo: string, lock: boolean): Promise<void> {
    const Device = { No: deviceNo, UniqueNo: uniqueDeviceNo, Type: this.deviceType };
    const Reqdata = { Device, Lock: lock };
    await this.client.request(api.Registration.SetDeviceLocked, { Reqdata }, { force: true });
  },

  async sendReportEntries(deviceNo: string, time: DateTime, records: readonly LogRecord[]): Promise<void> {
    const times = toTimeTexts(records);
    const ReqData = {
      DeviceNumber: deviceNo,
      Timestamp: time,
      ReportedBy: this.app.type === 'VEHICLECHECK' ? 'QORVC' : this.deviceType,
      Attributes: ['TimeString', 'Level', 'Tags', 'Module', 'Function', 'Text', 'KeyValuePairs', 'ErrorCode'],
      Values: records.map((record, index) => [
        times[index],
        record.level,
        record.tags,
        record.module,
        record.function,
        record.text,
        record.values,
        record.errorCode,
      ]),
    };
    await this.client.request(api.Reporting.InsertLeanReport, { ReqData }, shortInLog);
  },

  async sendDeviceStats(
    deviceNo: string,
    time: DateTime,
    entries: readonly StatisticsEntry[],
  ): Promise<void> {
    const ReqData = {
      DeviceNumber: deviceNo,
      Timestamp: time,
      Attributes: ['TimeString', 'Reason', 'DeviceStats'],
      Values: entries.map(({ timestamp, reason, data }) => [new Date(timestamp), reason, data]),
    };
    await this.client.request(api.Reporting.InsertLeanDeviceStats, { ReqData }, shortInLog);
  },

  /** Saves a request that the app has given up, as a failed call at the back-end. */
  async saveFailedWebserviceCall(
    serviceName: string,
    methodName: string,
    requestParams: unknown,
  ): Promise<void> {
    const ReqData = { Service: serviceName, Method: methodName, Request: JSON.stringify(requestParams) };
    await this.client.request(api.Reporting.SaveFailedWebserviceCall, { ReqData }, shortInLog);
  },

  /** @param content in base64 */
  async saveFile(
    deviceNo: string,
    fileType: string,
    fileName: string,
    content: string,
    mimeType: string,
    fileTime?: DateTime | null,
    metaData?: unknown,
  ): Promise<void> {
    const Reqdata = {
      DeviceNo: deviceNo,
      FileType: fileType,
      FileName: fileName,
      Content: content,
      MimeType: mimeType,
      ...keep(isTruthy, { FileTime: fileTime, MetaData: metaData }),
    };
    await this.client.request(api.Mdm.SaveFile, { Reqdata }, shortInLog);
  },

  /** Calls an operation that the app itself does not use. Its name comes from the configuration of a company. */
  sendGenericRequest(serviceName: string, methodName: string, payload: object) {
    return this.client.request({ httpMethod: 'POST', serviceName, methodName }, payload);
  },
} satisfies ThisType<WebService>;

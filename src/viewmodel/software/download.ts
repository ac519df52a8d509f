import { Container } from '../../core/dependencyInjection';
import { type RequestDescription, WebServiceError } from '../../core/errors';
import { whileBusy } from '../../core/whileBusy';
import { File } from '../../device/file';
import type { LogValues } from '../../device/logRecord';
import { Reporting, ReportingLevel } from '../../device/reporting';
import { sendFromPage } from '../../model/webservice/transport';

const failures = {
  error: 'File download failed with error',
  timeout: 'File download failed with timeout',
  abort: 'File download was aborted',
};

function log(level: ReportingLevel, text: string, values: LogValues): void {
  const source = ['communication', 'viewmodel/softwareVm', 'downloadFile'] as const;
  Container.get(Reporting).report(level, ...source, text, values);
}

async function load(url: string): Promise<ArrayBuffer> {
  const answer = await sendFromPage({
    method: 'GET',
    url,
    headers: {},
    responseType: 'arraybuffer',
    timeout: 0,
  });
  const { outcome, readyState, status, statusText, response } = answer;
  const values = Object.entries({ readyState, status, statusText });
  const request: RequestDescription = { httpMethod: 'GET', serviceName: url, methodName: 'Download' };
  if (outcome !== 'done') {
    log(ReportingLevel.IMPORTANT, failures[outcome], values);
    const info = { type: outcome, readyState, status, statusText, response };
    throw WebServiceError.createAjaxError(request, undefined, info);
  }
  if (status < 200 || status > 299) {
    log(ReportingLevel.IMPORTANT, 'File download failed with unexpected status code', values);
    const info = { statusName: String(status), statusMessage: statusText, serverData: {} };
    throw WebServiceError.createServiceError(request, undefined, info);
  }
  log(ReportingLevel.NORMAL, 'File download successful', values);
  return response as ArrayBuffer;
}

/**
 * Downloads a file from the web and returns its address on the device. The file name may come from a message, so it
 * cannot lead out of the directory.
 *
 * @param directory if missing, the app's own folder
 */
export function downloadFile(
  url: string,
  directory?: string | null,
  fileName?: string | null,
): Promise<string> {
  return whileBusy(true, async () => {
    const file = Container.get(File);
    const folder = directory || file.getDataUri() || '';
    const filename = fileName || 'qore-download.tmp';
    const path = file.segmentsToUri([...file.uriToSegments(folder), ...file.uriToSegments(filename)]);
    log(ReportingLevel.NORMAL, 'Starting file download', Object.entries({ url, path, filename }));
    await file.writeFile(path, new Uint8Array(await load(url)));
    return path;
  });
}

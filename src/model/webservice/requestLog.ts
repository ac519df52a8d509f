/*
 * Writes the log records of one request and measures it on the way. The callbacks for the transfer
 * only store times and byte counts, which success and failure later add to their records. An
 * instance must not be reused, since its clock starts with its creation and the first times are
 * kept. Parameters and response texts are masked before they are logged.
 */
import { type RequestDescription, WebServiceError, type WebServiceErrorInfo } from '../../core/errors';
import type { LogValue } from '../../device/logRecord';
import { type Reporting, ReportingLevel } from '../../device/reporting';
import type { RequestOptions, ServerData } from './client';
import { maskSecrets } from './maskSecrets';
import type { TransferProgress } from './transport';

/**
 * Counted in characters of the JSON text, 524288 in all. The option maxReportSize replaces it.
 */
const MAX_PARAMS_LENGTH = 512 * 1024;

/** Values that are logged with a failed request, by the type of the error. */
const failureValues: Record<string, (info: WebServiceErrorInfo) => LogValue[]> = {
  AJAX_ERROR: ({ type, readyState, status, statusText, response }) => [
    ['type', type],
    ['readyState', readyState],
    ['status', status],
    ['statusText', statusText],
    ['response', maskSecrets(String(response))],
  ],
  // This error can come without a status, so 0 and an empty text stand in.
  RESPONSE_ERROR: ({ error, status, statusText, response }) => [
    ['error', error],
    ['status', status ?? 0],
    ['statusText', statusText ?? ''],
    ['response', maskSecrets(String(response))],
  ],
  AUTHENTICATION_ERROR: (info) => [['type', info.type], ...statusValues(info)],
  SERVICE_ERROR: statusValues,
};

/**
 * Has to remain a function declaration: the table above refers to it while the module loads, when
 * a constant defined here would not be initialised yet.
 */
function statusValues({ serverData, statusName, statusMessage }: WebServiceErrorInfo): LogValue[] {
  // Without server data, time and version are logged as undefined.
  const { DateTime, Version } = (serverData ?? {}) as ServerData;
  return [
    ['serverTime', DateTime],
    ['serverVersion', Version],
    ['statusName', statusName],
    ['statusMessage', statusMessage],
  ];
}

/** Logs the beginning and the outcome of one request. */
export class RequestLog implements TransferProgress {
  /**
   * Taken from performance.now(), so that a change of the device's clock does not distort the
   * durations.
   */
  private readonly start = performance.now();
  /** Milliseconds since the start of the request. */
  private readonly times: Partial<Record<'reqBegin' | 'reqEnd' | 'rspBegin' | 'rspEnd', number>> = {};
  private sentBytes = 0;
  private receivedBytes = 0;

  constructor(
    private readonly reporting: Reporting,
    private readonly description: RequestDescription,
    private readonly options: RequestOptions,
  ) {}

  sent(bytes: number): void {
    // The number is a total that replaces the last one, not an addition to it.
    this.sentBytes = bytes;
    // Only the first call with bytes sets the time. A call with 0 bytes does not count as the
    // beginning.
    if (bytes) this.times.reqBegin ??= this.getDuration();
  }

  allSent(): void {
    this.times.reqEnd = this.getDuration();
  }

  received(bytes: number): void {
    this.receivedBytes = bytes;
    // Like the time of sending, this is set once, by the first bytes that arrive.
    if (bytes) this.times.rspBegin ??= this.getDuration();
  }

  allReceived(): void {
    this.times.rspEnd = this.getDuration();
  }

  refused(): void {
    this.report(ReportingLevel.NORMAL, 'LOCKED_ERROR', this.getRequestValues());
  }

  /** @param timeout seconds */
  begin(length: number, timeout: number): void {
    this.report(ReportingLevel.NORMAL, 'BEGIN', [
      ...this.getRequestValues(),
      ['reqLength', length],
      ['timeout', `${timeout}s`],
    ]);
  }

  success(): void {
    this.report(ReportingLevel.NORMAL, 'SUCCESS', [
      ...this.getTimeValues(),
      ['rspLength', this.receivedBytes],
    ]);
  }

  /**
   * Accepts whatever was thrown. An error that is no WebServiceError is logged as UNKNOWN_ERROR,
   * without values of its own.
   */
  failure(error: unknown, url: string, params: object): void {
    const known = error instanceof WebServiceError ? error : undefined;
    const type = known?.toTypeString() ?? 'UNKNOWN_ERROR';
    // Masked before it is shortened, so that the cut cannot split a secret and leave a part that
    // is no longer recognised.
    const text = maskSecrets(JSON.stringify(params));
    // A maxReportSize of 0 is respected and leaves just "..." of the parameters.
    const maxLength = this.options.maxReportSize ?? MAX_PARAMS_LENGTH;
    // Relies on the order in which getRequestValues returns its entries.
    const [serviceName, methodName, options] = this.getRequestValues();
    this.report(ReportingLevel.IMPORTANT, type, [
      serviceName,
      methodName,
      // The parameters of a download follow the question mark. They are logged separately.
      ['url', url.split('?')[0]],
      options,
      ...this.getTimeValues(),
      ['reqLoaded', this.sentBytes],
      ['rspLoaded', this.receivedBytes],
      ['params', text.length > maxLength ? `${text.slice(0, maxLength)}...` : text],
      ...(known ? (failureValues[type]?.(known.info) ?? []) : []),
    ]);
  }

  private getDuration(): number {
    return Math.round(performance.now() - this.start);
  }

  private getRequestValues(): LogValue[] {
    const { serviceName, methodName } = this.description;
    // The provider is reduced to whether there is one, which keeps its content out of the log.
    const options = { ...this.options, authProvider: !!this.options.authProvider };
    return [
      ['serviceName', serviceName],
      ['methodName', methodName],
      ['options', JSON.stringify(options)],
    ];
  }

  private getTimeValues(): LogValue[] {
    const names = ['reqBegin', 'reqEnd', 'rspBegin', 'rspEnd'] as const;
    // A stage that was not reached appears as "-ms", for instance rspBegin after a timeout without
    // any response.
    const times = names.map((name): LogValue => [name, `${this.times[name] ?? '-'}ms`]);
    return [...times, ['duration', `${this.getDuration()}ms`]];
  }

  private report(level: ReportingLevel, text: string, values: LogValue[]): void {
    const { methodName } = this.description;
    const message = `webservice: ${methodName}: ${text}`;
    this.reporting.report(
      level,
      'communication',
      'model/webservice/client',
      'executeRequest',
      message,
      values,
    );
  }
}

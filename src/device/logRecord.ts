export enum ReportingLevel {
  VERBOSE = 1,
  BELOW_NORMAL = 3,
  NORMAL = 4,
  IMPORTANT = 7,
  CRITICAL = 8,
}

/** A record as the log store keeps it. */
export interface LogRecord {
  /** Epoch milliseconds. */
  timestamp: number;
  level: ReportingLevel;
  /** JSON text of a list of texts. */
  tags: string;
  module: string;
  function: string;
  text: string;
  errorCode: string;
  /** JSON text of a list of [key, value] pairs. */
  values: string;
  /** Assigned when the record is stored. */
  id?: number;
}

export type LogValue = readonly [key: string, value: unknown];

/** One pair or a list of pairs. */
export type LogValues = LogValue | readonly LogValue[];

export function toPairs(values?: LogValues): readonly LogValue[] {
  if (!values?.length) return [];
  return Array.isArray(values[0]) ? (values as readonly LogValue[]) : [values as LogValue];
}

/**
 * Makes errors readable in JSON, which otherwise shows them as empty objects. Leaves out the parameters of a failed
 * request, because those of a login contain the password.
 */
export function readableErrors(_key: string, value: unknown): unknown {
  if (!(value instanceof Error)) return value;
  return { ...value, name: value.name, message: value.message, stack: value.stack, params: undefined };
}

const channels: [fromLevel: number, channel: 'error' | 'warn' | 'info' | 'debug'][] = [
  [ReportingLevel.CRITICAL, 'error'],
  [ReportingLevel.IMPORTANT, 'warn'],
  [ReportingLevel.NORMAL, 'info'],
  [0, 'debug'],
];

export function printRecord(record: LogRecord, tags: readonly string[], values: readonly LogValue[]): void {
  const channel = channels.find(([fromLevel]) => record.level >= fromLevel)?.[1] ?? 'log';
  console[channel](
    `TRACE: tags: ${tags.join()}; source: ${record.module}, ${record.function}; message: "${record.text}"; ` +
      `errorCode: ${record.errorCode}; values: ${values.map((pair) => pair.join(':')).join()}`,
  );
}

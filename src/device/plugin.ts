import type { EventSource } from '../../platform/plugins';
import { Container } from '../core/dependencyInjection';
import { ignoreError } from '../core/ignoreError';
import { requirePlugin } from './error';
import type { LogValue } from './logRecord';
import { Reporting, ReportingLevel } from './reporting';

/** Listens to events of a plugin, by their names, for the life of the app. */
export function listenTo<Events>(
  plugin: EventSource<Events>,
  listeners: { [Name in keyof Events & string]?: (record: Events[Name]) => void },
): void {
  for (const name of Object.keys(listeners) as (keyof Events & string)[])
    plugin.addListener(name, listeners[name]!).catch(ignoreError);
}

// biome-ignore lint/suspicious/noExplicitAny: the operations differ in everything but being functions
type Operation = (...args: any[]) => Promise<any>;

/**
 * The operations of a table as a service offers them: without the plugin, which is the first parameter of each function
 * in the table.
 */
export type OperationsOf<Table> = {
  [Name in keyof Table]: Table[Name] extends (plugin: never, ...args: infer Args) => infer Result
    ? (...args: Args) => Result
    : never;
};

/** Adds the operations of a table to a service. If the plugin is missing, the operations reject. */
export function defineOperations<Service extends object, Plugin>(
  service: Service,
  table: Record<string, (plugin: Plugin, ...args: Parameters<Operation>) => Promise<unknown>>,
  getPlugin: (service: Service) => Plugin | undefined,
): void {
  for (const [name, run] of Object.entries(table)) {
    const operation: Operation = async function (this: Service, ...args) {
      return run(await requirePlugin(getPlugin(this)), ...args);
    };
    Object.defineProperty(service, name, { value: operation, configurable: true, writable: true });
  }
}

/** Adds operations to a service. Each operation calls the plugin's function with the same name. */
export function delegateToPlugin<Name extends string, Service extends Record<Name, Operation>>(
  service: Service,
  names: readonly Name[],
  getPlugin: (service: Service) => Record<Name, Operation> | undefined,
): void {
  const table: Record<string, Operation> = {};
  for (const name of names) table[name] = (plugin, ...args) => plugin[name](...args);
  defineOperations(service, table, getPlugin);
}

/**
 * Returns a function that logs the outcome of a call: "enableReader successful", or "enableReader failed" with the
 * error. The function resolves or rejects as the call does. A success without a text is not logged.
 *
 *     const logOutcome = createOutcomeLog('device/nfc');
 *     await logOutcome('enableReader', requirePlugin(this.plugin).then(…), [['type', type]]);
 */
export const createOutcomeLog =
  (module: string, tags: string | readonly string[] = 'software', failureLevel = ReportingLevel.CRITICAL) =>
  <T>(
    functionName: string,
    call: Promise<T>,
    values: readonly LogValue[] = [],
    texts: readonly (string | undefined)[] = [`${functionName} successful`, `${functionName} failed`],
    describeResult: (result: T) => readonly LogValue[] = () => [],
  ): Promise<T> => {
    const reporting = Container.get(Reporting);
    return call.then(
      (result) => {
        const [text] = texts;
        const details = [...describeResult(result), ...values];
        if (text) reporting.report(ReportingLevel.NORMAL, tags, module, functionName, text, details);
        return result;
      },
      (error) => {
        const details = [['error', error], ...values] as const;
        reporting.report(failureLevel, tags, module, functionName, texts[1], details);
        throw error;
      },
    );
  };

import { evaluateExpression } from '../../core/codeBinder';
import { readSetting } from './readSetting';

/** Data that the settings add to a status or an activity. */
export interface Anonymous extends Record<string, unknown> {
  listFromConfig?: Record<string, object>;
}

interface Reader {
  module: string;
  /** Of the log records for what cannot be evaluated, and for what cannot be parsed. */
  functionNames: readonly [evaluating: string, parsing: string];
  /** Stands behind the name of the entry, before the fault. */
  places: readonly [evaluating: string, parsing: string];
}

const isObject = (value: unknown): value is object => typeof value === 'object' && value !== null;

/**
 * The records that expressions give, as objects or as JSON, by the names of the expressions. A broken one is logged and
 * gives none.
 */
export function readAnonymousNodes(
  expressions: Iterable<readonly [name: string, expression?: string]>,
  inputs: Record<string, unknown>,
  { module, functionNames, places }: Reader,
): Record<string, object> {
  const nodes: Record<string, object> = {};
  for (const [name, expression] of expressions) {
    if (!expression) continue;
    const value: unknown = readSetting(
      functionNames[0],
      () => evaluateExpression(expression, inputs),
      (message) => `Function: ${name} - ${places[0]}(${message})`,
      module,
    );
    const node: unknown =
      value && !isObject(value)
        ? readSetting(
            functionNames[1],
            () => JSON.parse(String(value)),
            (message) => `Parse: ${name} - ${places[1]}(${message})`,
            module,
          )
        : value;
    if (isObject(node)) nodes[name] = node;
  }
  return nodes;
}

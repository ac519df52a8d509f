import { evaluateExpression } from '../../core/codeBinder';
import { readSetting } from './readSetting';

/** Data that the settings add to a status or an activity. */
export interface Anonymous extends Record<string, unknown> {
  listFromConfig?: Record<string, object>;
}

interface Reader {
  module: string;
  /** Function names for the log: one if an expression cannot be evaluated, one if its result cannot be parsed. */
  functionNames: readonly [evaluating: string, parsing: string];
  /** Texts for the same log records, between the name of the expression and the error. */
  places: readonly [evaluating: string, parsing: string];
}

const isObject = (value: unknown): value is object => typeof value === 'object' && value !== null;

/**
 * Evaluates named expressions of the settings. Returns their results by name: objects, or the content of JSON texts. If
 * an expression fails, this is logged and the result is left out.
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

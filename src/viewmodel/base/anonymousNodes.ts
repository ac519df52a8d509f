import { evaluateExpression } from '../../core/codeBinder';
import { readSetting } from './readSetting';

/** Data that the settings add to a status or an activity. */
export interface Anonymous extends Record<string, unknown> {
  listFromConfig?: Record<string, object>;
}

interface Reader {
  module: string;
  /**
   * Function names in the log. The first is used if an expression cannot be evaluated, the second if its result cannot
   * be parsed.
   */
  functionNames: readonly [evaluating: string, parsing: string];
  /** Texts for these two log records, such as TEXT in "Function: NAME OF THE EXPRESSION - TEXT(ERROR)". */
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

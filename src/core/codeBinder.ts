import { Service } from './dependencyInjection';

/**
 * Compiles the JavaScript expressions that settings, templates and workflow steps contain as text. No other file does
 * that. Only texts of the configuration may be compiled: a text from a driver, a scanner or a message is always passed
 * in as a value.
 */

// biome-ignore lint/suspicious/noExplicitAny: only the caller knows the parameters and the result of an expression
export type Evaluator = (...values: any[]) => any;

const compiled = new Map<string, Evaluator>();

/**
 * Blanks and comments at the beginning of an expression. They are removed, because a `return` before a line break
 * returns undefined.
 */
const LEADING_BLANKS_AND_COMMENTS = /^(?:\s+|\/\/.*|\/\*[\s\S]*?\*\/)+/;

/** Returns the `return` statement for an expression. Settings may contain a boolean or a number instead of a text. */
function toReturnStatement(expression: string | boolean | number): string {
  const isValue = typeof expression === 'boolean' || typeof expression === 'number';
  return `return ${isValue ? expression : expression.replace(LEADING_BLANKS_AND_COMMENTS, '')}`;
}

/** Returns a function with this body. It runs in sloppy mode, which the stored texts and `with` need. */
function compileBody(body: string, parameterNames: readonly string[]): Evaluator {
  const key = JSON.stringify([body, ...parameterNames]);
  let evaluator = compiled.get(key);
  if (!evaluator) {
    evaluator = new Function(...parameterNames, body) as Evaluator;
    compiled.set(key, evaluator);
  }
  return evaluator;
}

/**
 * Compiles an expression to a function: `compileExpression('a + b', ['a', 'b'])(1, 2)` is 3. All names except the
 * parameters are global. Throws the compiler's error if the text is no expression.
 */
export function compileExpression(text: string, parameterNames: readonly string[] = []): Evaluator {
  return compileBody(toReturnStatement(text), parameterNames);
}

/**
 * Returns the value of an expression, which can use the keys of `inputs` as variables:
 * `evaluateExpression('a + b', { a: 1, b: 2 })` is 3.
 */
export function evaluateExpression(
  text: string,
  inputs: Record<string, unknown> = {},
): ReturnType<Evaluator> {
  return compileExpression(text, Object.keys(inputs))(...Object.values(inputs));
}

/**
 * Adds the faulty expression to the message of a compiler's error, and the name of the setting or workflow that
 * contains it.
 */
export function nameBinding(error: unknown, expression: string, owner?: string): void {
  if (!(error instanceof Error)) return;
  const place = owner === undefined ? '' : ` (${owner})`;
  error.message = `CodeBinder: Unable to parse binding${place}: {${expression}}; - Message: "${error.message}`;
}

/** Binds expressions to objects, whose members they can use like variables. */
@Service()
export class CodeBinder {
  /**
   * Compiles an expression to a function. At each call, the function looks up names first among the parameters, then in
   * `scope`, then in `bindingContext`, then among the global names.
   *
   * @param returnsValue false if the text consists of statements that return nothing
   */
  createBinding(
    expression: string,
    bindingContext?: object | null,
    scope?: object | null,
    parameterNames: readonly string[] = [],
    returnsValue = true,
  ): Evaluator {
    try {
      const scopeNames = ['bindingContext', 'scope'];
      const bind = this.createBindingFunction(expression, parameterNames, returnsValue, scopeNames);
      return bind(bindingContext ?? {}, scope ?? {});
    } catch (error) {
      nameBinding(error, expression);
      throw error;
    }
  }

  /**
   * Compiles an expression. The returned function gets the scope objects, the outermost first, and returns the
   * evaluator, which computes the value of the expression.
   */
  createBindingFunction(
    expression: string,
    parameterNames: readonly string[],
    returnsValue: boolean,
    scopeNames: readonly string[],
  ): (...scopes: object[]) => Evaluator {
    const accessor = this.makeValueAccessor(expression, parameterNames, returnsValue);
    // The scope objects are passed as `this`, not as variables. A member of an outer scope could have the same name as
    // such a variable, and hide it.
    const body = scopeNames.reduceRight(
      (inner, _, index) => `with (this[${index}]) { ${inner} }`,
      `return ${accessor}`,
    );
    const bind = compileBody(body, scopeNames);
    return (...scopes) => bind.apply(scopes, scopes);
  }

  /** Returns the source code of the evaluator. */
  makeValueAccessor(expression: string, parameterNames: readonly string[], returnsValue: boolean): string {
    // The line break ends a comment at the end of the text.
    return `function (${parameterNames.join(', ')}) { ${returnsValue ? toReturnStatement(expression) : expression}\n}`;
  }
}

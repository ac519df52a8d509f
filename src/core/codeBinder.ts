import { Service } from './dependencyInjection';

/**
 * Settings, templates and workflow steps hold JavaScript expressions as text. This is the one place that compiles
 * them. Only texts of the configuration belong here; what a driver, a scanner or a message brings is passed in as
 * a value.
 */

// biome-ignore lint/suspicious/noExplicitAny: what an expression takes and gives is known to its reader only
export type Evaluator = (...values: any[]) => any;

const compiled = new Map<string, Evaluator>();

/** A `return` that is followed by a line break gives nothing. */
const LEADING_BLANKS_AND_COMMENTS = /^(?:\s+|\/\/.*|\/\*[\s\S]*?\*\/)+/;

/** Settings may hold a switch or a number in the place of a text that gives it. */
function returning(expression: string | boolean | number): string {
  const isValue = typeof expression === 'boolean' || typeof expression === 'number';
  return `return ${isValue ? expression : expression.replace(LEADING_BLANKS_AND_COMMENTS, '')}`;
}

/** Function bodies made from text run in sloppy mode, which the stored texts and `with` rely on. */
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
 * The function of an expression text: `compileExpression('a + b', ['a', 'b'])(1, 2)` gives 3. Names that are no
 * parameters are global ones. A text that is no expression throws the compiler's error.
 */
export function compileExpression(text: string, parameterNames: readonly string[] = []): Evaluator {
  return compileBody(returning(text), parameterNames);
}

/** The value of an expression text that names the keys of `inputs`: `evaluateExpression('a + b', { a: 1, b: 2 })`. */
export function evaluateExpression(
  text: string,
  inputs: Record<string, unknown> = {},
): ReturnType<Evaluator> {
  return compileExpression(text, Object.keys(inputs))(...Object.values(inputs));
}

/** Makes a compiler's error name the text that it is about, and whose text that is. */
export function nameBinding(error: unknown, expression: string, owner?: string): void {
  if (!(error instanceof Error)) return;
  const place = owner === undefined ? '' : ` (${owner})`;
  error.message = `CodeBinder: Unable to parse binding${place}: {${expression}}; - Message: "${error.message}`;
}

/** Binds expression texts to objects whose members they name like variables. */
@Service()
export class CodeBinder {
  /**
   * Names are looked up at each call: first the parameters, then the members of `scope`, then those of
   * `bindingContext`, then the global names.
   *
   * @param returnsValue false for a text of statements that run for their effect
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

  /** A function of the scope objects, the outermost first, that gives the evaluator. */
  createBindingFunction(
    expression: string,
    parameterNames: readonly string[],
    returnsValue: boolean,
    scopeNames: readonly string[],
  ): (...scopes: object[]) => Evaluator {
    const accessor = this.makeValueAccessor(expression, parameterNames, returnsValue);
    // An inner scope found by its name would be taken from the members of the outer one; `this` is never hidden.
    const body = scopeNames.reduceRight(
      (inner, _, index) => `with (this[${index}]) { ${inner} }`,
      `return ${accessor}`,
    );
    const bind = compileBody(body, scopeNames);
    return (...scopes) => bind.apply(scopes, scopes);
  }

  /** The text of the evaluator. */
  makeValueAccessor(expression: string, parameterNames: readonly string[], returnsValue: boolean): string {
    // The line break ends a comment at the end of the text.
    return `function (${parameterNames.join(', ')}) { ${returnsValue ? returning(expression) : expression}\n}`;
  }
}

import {
  type BindingAccessors,
  type BindingContext,
  type BindingOptions,
  bindingProvider,
  components,
  expressionRewriting,
  type IBindingProvider,
  unwrap,
} from 'knockout';
import { CodeBinder, type Evaluator } from '../codeBinder';
import { Container } from '../dependencyInjection';

interface ProviderOptions {
  /** The attribute that holds the classes. */
  attribute?: string;
  /** Gives the bindings that stand in no class. */
  fallbackProvider?: IBindingProvider;
  /** An expression; classes name the members of its value like variables. */
  defaultAccessor?: string;
}

/** Binding names with their expressions. */
type Bindings = Record<string, string>;

/** Where an expression finds its names, the last one first. */
const SCOPES = ['$names', '$bindingContext', '$viewmodel', '$defaults'];
type Scopes = [names: object, context: object, viewmodel?: unknown, defaults?: unknown];

const isElement = (node: Node): node is Element => node.nodeType === 1;

function explain(error: unknown, ...lines: string[]): void {
  if (error instanceof Error) error.message = [...lines, `Message: ${error.message}`].join('\n');
}

/**
 * Binds elements through classes: `data-bind-class="click: entry.click"` evaluates `entry.click`, mostly a path in
 * the settings of the module, and takes the text found there as the expression of the binding `click`. An empty text
 * leaves the binding out. So the settings decide what a button does.
 */
export class ClassBindingProvider extends bindingProvider {
  readonly attribute: string;
  readonly fallbackProvider?: IBindingProvider;
  readonly defaultAccessor?: (context: BindingContext) => unknown;
  private readonly compiled = new Map<string, (...scopes: object[]) => Evaluator>();

  constructor({ attribute = 'data-bind-class', fallbackProvider, defaultAccessor }: ProviderOptions = {}) {
    super();
    this.attribute = attribute;
    this.fallbackProvider = fallbackProvider;
    if (defaultAccessor) this.defaultAccessor = (context) => this.evaluate(defaultAccessor, [{}, context]);
  }

  override nodeHasBindings(node: Node): boolean {
    if (isElement(node) && (node.hasAttribute(this.attribute) || components.getComponentNameForNode(node)))
      return true;
    return !!this.fallbackProvider?.nodeHasBindings(node);
  }

  override getBindings(node: Node, context: BindingContext): object {
    return super.getBindings(node, context) ?? this.fallbackProvider?.getBindings?.(node, context);
  }

  override getBindingAccessors(node: Node, context: BindingContext): BindingAccessors {
    const own = super.getBindingAccessors(node, context);
    const others = this.fallbackProvider?.getBindingAccessors(node, context);
    return own && others ? { ...others, ...own } : ((own ?? others) as BindingAccessors);
  }

  override getBindingsString(node: Node): string {
    return (isElement(node) ? node.getAttribute(this.attribute) : null) as string;
  }

  override parseBindingsString(
    text: string,
    context: BindingContext,
    node: Node,
    options?: BindingOptions,
  ): object {
    const bindings: Bindings = {};
    for (const part of text.split(',')) {
      const className = part.trim();
      if (className) Object.assign(bindings, this.getBindingsForClass(className, context, node));
    }
    const list = Object.entries(bindings).map(([key, value]) => ({ key, value }));
    const cacheKey = JSON.stringify([list, !!options?.valueAccessors]);
    const names = { $context: context, $element: node };
    try {
      return this.evaluate(
        cacheKey,
        [names, context, context.$data],
        () => `{${expressionRewriting.preProcessBindings(list, options)}}`,
      );
    } catch (error) {
      explain(
        error,
        'Unable to parse class bindings.',
        `Class bindings value: ${list.map(({ key, value }) => `${key}: ${value}`).join(', ')}`,
        `Raw class bindings value: ${text}`,
      );
      throw error;
    }
  }

  /** @param className "name: expression", or a path whose last member names the binding */
  getBindingsForClass(className: string, context: BindingContext, node: Node): Bindings {
    const colon = className.indexOf(':');
    const name = colon < 0 ? /\.([^.]*)$/.exec(className)?.[1] : className.slice(0, colon).trim();
    const expression = className.slice(colon + 1).trim();

    const found = this.evaluateClass(expression, context, node);
    if (!found) return {};
    if (typeof found === 'string' && !name)
      throw new Error(`Unable to use class bindings.\nBindings value: ${expression}`);
    const bindings = typeof found === 'string' ? { [name as string]: found } : found;

    const texts: Bindings = {};
    for (const [key, value] of Object.entries(bindings)) {
      const text = String(value ?? '').trim();
      if (text) texts[key] = text;
    }
    return texts;
  }

  private evaluateClass(
    expression: string,
    context: BindingContext,
    node: Node,
  ): string | object | undefined {
    const defaults = this.getDefaults(context);
    const names = { $context: context, $element: node, defaultAccessor: defaults };
    try {
      return unwrap(this.evaluate(expression, [names, context, context.$data, defaults]));
    } catch (error) {
      explain(error, 'Unable to execute class bindings.', `Bindings value: ${expression}`);
      console.error(error);
      return undefined;
    }
  }

  private getDefaults(context: BindingContext): unknown {
    try {
      return unwrap(this.defaultAccessor?.(context));
    } catch {
      return undefined;
    }
  }

  private evaluate(key: string, scopes: Scopes, toExpression = () => key): ReturnType<Evaluator> {
    let bind = this.compiled.get(key);
    if (!bind) {
      bind = Container.get(CodeBinder).createBindingFunction(toExpression(), [], true, SCOPES);
      this.compiled.set(key, bind);
    }
    return bind(...SCOPES.map((_, index) => Object(scopes[index] ?? {})))();
  }
}

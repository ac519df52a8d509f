import {
  type BindingAccessors,
  type BindingContext,
  type BindingOptions,
  bindingProvider,
  components,
  computedContext,
  expressionRewriting,
  type IBindingProvider,
  unwrap,
} from 'knockout';
import { CodeBinder, type Evaluator } from '../codeBinder';
import { Container } from '../dependencyInjection';
import { reportSettingFault } from './settingFaults';

interface ProviderOptions {
  /** The attribute that contains the classes. */
  attribute?: string;
  /** Provides all other bindings, such as those in "data-bind". */
  fallbackProvider?: IBindingProvider;
  /**
   * An expression such as "$root.settings". Classes such as "entry.click" can use the members of its value like
   * variables.
   */
  defaultAccessor?: string;
}

/** Expressions by binding name. */
type Bindings = Record<string, string>;

/** The objects in which an expression looks up its names. The last one is searched first. */
const SCOPES = ['$names', '$bindingContext', '$viewmodel', '$defaults'];
type Scopes = [names: object, context: object, viewmodel?: unknown, defaults?: unknown];

const isElement = (node: Node): node is Element => node.nodeType === 1;

/** The name under which Knockout looks for functions that write into members without an observable. */
const WRITERS = '_ko_property_writers';

/**
 * The values with which these bindings change nothing on the element. For all other bindings, this value is undefined.
 */
const unbound: Record<string, unknown> = { visible: true, enable: true };

/**
 * Whether a binding has no effect until it gets a value. Without a value, other bindings would fail or remove the
 * content of the element.
 */
const canWait = (name: string, { firstChild }: Node): boolean =>
  /^(attr|css|class|style|color|visible|hidden|enable|disable|click|stepClick|event\..+)$/.test(name) ||
  (!firstChild && /^(i18n|text|html)$/.test(name));

type Accessor = () => unknown;

const placeOf = (name: string, text: string) => [
  'Unable to parse class bindings.',
  `Class bindings value: ${name}: ${text}`,
];

/**
 * Returns the accessor of a binding from the settings. If `read` is missing or fails, the accessor returns a value with
 * which the binding changes nothing.
 */
function settingAccessor(name: string, read?: Accessor, text = ''): Accessor {
  const accessor = () => {
    try {
      if (read) return read();
    } catch (error) {
      reportSettingFault(error, ...placeOf(name, text));
    }
    return unbound[name];
  };
  return Object.assign(accessor, { isFromSettings: true, toString: () => String(read) });
}

const classesOf = (text: string): string[] =>
  text
    .split(',')
    .map((part) => part.trim())
    .filter(Boolean);

/** Returns the binding's name: the text before the colon, or the last member of a path. */
function nameOf(className: string): string | undefined {
  const colon = className.indexOf(':');
  return colon < 0 ? /\.([^.]*)$/.exec(className)?.[1] : className.slice(0, colon).trim();
}

/**
 * Joins two sets of accessors. If both contain functions that write into members, the result contains the functions of
 * both.
 */
function joinAccessors(first: BindingAccessors, second: BindingAccessors): BindingAccessors {
  const joined = { ...first, ...second };
  if (WRITERS in first && WRITERS in second)
    joined[WRITERS] = () => ({ ...first[WRITERS](), ...second[WRITERS]() });
  return joined;
}

/**
 * Binds elements by classes, so that the settings decide what a button does. `data-bind-class="click: entry.click"`
 * evaluates `entry.click`, which is usually a path in the settings of the module. The text at this path is the
 * expression of the binding `click`. An empty text does nothing.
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
    const accessors = own && others ? joinAccessors(others, own) : ((own ?? others) as BindingAccessors);
    if (!own) return accessors;
    // Knockout only updates bindings that the element has from the beginning. So a binding is also added if the
    // settings contain no text for it yet.
    const empty: BindingAccessors = {};
    const isFirst = computedContext.isInitial();
    for (const name of classesOf(this.getBindingsString(node)).map(nameOf))
      if (name && (!isFirst || canWait(name, node))) empty[name] = settingAccessor(name);
    return { ...empty, ...accessors };
  }

  override getBindingsString(node: Node): string {
    return (isElement(node) ? node.getAttribute(this.attribute) : null) as string;
  }

  /** Returns the bindings of an element. A faulty text only affects its own binding. */
  override parseBindingsString(
    text: string,
    context: BindingContext,
    node: Node,
    options?: BindingOptions,
  ): object {
    const scopes: Scopes = [{ $context: context, $element: node }, context, context.$data];
    const bindings: Bindings = {};
    let accessors: BindingAccessors = {};
    for (const className of classesOf(text)) {
      try {
        Object.assign(bindings, this.getBindingsForClass(className, context, node));
      } catch (error) {
        reportSettingFault(error, 'Unable to parse class bindings.', `Class: ${className}`);
      }
    }
    for (const [name, value] of Object.entries(bindings))
      accessors = joinAccessors(accessors, this.compileBinding(name, value, scopes, options));
    if (options?.valueAccessors) return accessors;
    const values: Record<string, unknown> = {};
    for (const [name, read] of Object.entries(accessors)) values[name] = read();
    return values;
  }

  private compileBinding(
    name: string,
    text: string,
    scopes: Scopes,
    options?: BindingOptions,
  ): BindingAccessors {
    const compile = () => {
      const list = [{ key: name, value: text }];
      return `{${expressionRewriting.preProcessBindings(list, { ...options, valueAccessors: true })}}`;
    };
    let compiled: BindingAccessors;
    try {
      compiled = this.evaluate(JSON.stringify([name, text]), scopes, compile);
    } catch (error) {
      reportSettingFault(error, ...placeOf(name, text));
      return { [name]: settingAccessor(name) };
    }
    const accessors: BindingAccessors = {};
    for (const [key, read] of Object.entries(compiled))
      accessors[key] = settingAccessor(key, read as Accessor, text);
    return accessors;
  }

  /** @param className "name: expression", or a path whose last member names the binding */
  getBindingsForClass(className: string, context: BindingContext, node: Node): Bindings {
    const name = nameOf(className);
    const expression = className.slice(className.indexOf(':') + 1).trim();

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
      reportSettingFault(error, 'Unable to execute class bindings.', `Bindings value: ${expression}`);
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

/** Additions to Knockout's binding language for the markup of pages. */
import ko, { type BindingHandler, bindingHandlers } from 'knockout';

const PATH = /^(?!(?:true|false|null|undefined)$)[$_a-z][$\w]*(?:\s*\.\s*[$_a-z][$\w]*|\s*\[[^\]]*\])*$/i;

/** Lets `click: $root.next` call `next` as a method of `$root`. */
export const callOnOwner = (expression?: string): string | undefined =>
  expression && PATH.test(expression) ? `function () { return (${expression})(...arguments); }` : expression;

type Namespace = (name: string) => BindingHandler;

/** The bindings for a single event or attribute, such as `event.pageactive: …` and `attr.title: …`. */
const namespaces: Record<string, Namespace> = {
  event: (name) => ({
    preprocess: callOnOwner,
    init: (element, valueAccessor, ...others) =>
      bindingHandlers.event.init(element, () => ({ [name]: valueAccessor() }), ...others),
  }),
  attr: (name) => ({
    update: (element, valueAccessor) =>
      bindingHandlers.attr.update(element, () => ({ [name]: valueAccessor() })),
  }),
};

export function installNamespaces(): void {
  const getBindingHandler = ko.getBindingHandler;
  ko.getBindingHandler = (key) => {
    const [, namespace, name] = /^(event|attr)\.(.+)$/.exec(key) ?? [];
    if (name) bindingHandlers[key] ??= namespaces[namespace](name);
    return getBindingHandler(key);
  };
}

/**
 * Turns `title="{{ name }}"` into a binding. If there is a binding with the same name as the attribute, that binding is
 * used, otherwise `attr`.
 *
 * Only called for templates, before they are bound. A text that a binding writes into an attribute later may have been
 * typed by somebody, and is never evaluated.
 */
export function bindAttributeExpressions(elements: readonly Element[]): void {
  for (const element of elements)
    for (const { name, value } of Array.from(element.attributes)) {
      if (name.startsWith('data-bind') || !value.includes('{{')) continue;
      // Every second part is an expression.
      const parts = value.split(/\{\{([\s\S]*?)\}\}/);
      if (parts.length === 1) continue;
      const isWhole = parts.length === 3 && !parts[0].trim() && !parts[2].trim();
      const text = parts.map((part, index) =>
        index % 2 ? `$context.ko.unwrap(${part})` : JSON.stringify(part),
      );
      // The binding `style` expects an object, so it is not used for a text that consists of several parts.
      const hasBinding = ko.getBindingHandler(name) && (isWhole || name !== 'style');
      const binding = `'${hasBinding ? name : `attr.${name}`}': ${isWhole ? parts[1] : `[${text}].join('')`}`;
      const others = element.getAttribute('data-bind');
      element.setAttribute('data-bind', others ? `${binding}, ${others}` : binding);
      element.removeAttribute(name);
    }
}

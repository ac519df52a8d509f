type Values = Record<string, unknown>;

const isSet = (value: unknown): boolean => value !== undefined && value !== null;

const isRecord = (value: unknown): value is Values =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

function toBindingText(value: unknown): string {
  return isRecord(value) ? `{ ${stringifyDataBind(value)} }` : String(value).trim();
}

/** The text of an attribute "data-bind"; bindings with an empty expression are left out. */
export function stringifyDataBind(bindings: Values): string {
  return Object.entries(bindings)
    .map(([name, value]) => [name, toBindingText(value)])
    .filter(([, text]) => text !== '')
    .map(([name, text]) => `'${name}': ${text}`)
    .join(', ');
}

/** Returns the bindings, overridden by `own`. Empty expressions in `own` change nothing. */
export function mergeBindings(bindings: Values | undefined, own: Values): Values {
  const merged = { ...bindings };
  for (const [name, value] of Object.entries(own)) if (value !== '') merged[name] = value;
  return merged;
}

function setStyle({ style }: HTMLElement, properties: Values): void {
  for (const [name, value] of Object.entries(properties)) {
    const property = name.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`);
    if (isSet(value)) style.setProperty(property, String(value));
  }
}

function setAttribute(element: HTMLElement, name: string, value: unknown): void {
  if (name === 'style' && isRecord(value)) setStyle(element, value);
  else if (name === 'class' && Array.isArray(value)) element.className = value.filter(Boolean).join(' ');
  else if (name === 'class' && isRecord(value))
    element.className = Object.keys(value)
      .filter((key) => value[key])
      .join(' ');
  else if (name === 'data-bind' && isRecord(value)) element.setAttribute(name, stringifyDataBind(value));
  else if (name.startsWith('on') && typeof value === 'function')
    element.addEventListener(name.slice(2), value as EventListener);
  else if (isSet(value)) element.setAttribute(name, value === true ? '' : String(value));
}

/**
 * Appends a child. Lists are appended entry by entry, and "<!-- … -->" as a comment. Undefined, null and booleans are
 * ignored.
 */
export function appendChild(parent: Node, child: unknown): void {
  if (!isSet(child) || typeof child === 'boolean') return;
  if (Array.isArray(child)) {
    for (const entry of child) appendChild(parent, entry);
  } else if (child instanceof Node) {
    parent.appendChild(child);
  } else {
    const text = String(child);
    const comment = /^<!--([\s\S]*)-->$/.exec(text);
    parent.appendChild(comment ? document.createComment(comment[1]) : document.createTextNode(text));
  }
}

/**
 * Creates an element. "style" can be an object, "class" a list or an object of flags, "data-bind" an object of
 * expressions, and "on…" a listener.
 */
export function createElement(
  tagName: string,
  attributes?: Values | null,
  ...children: unknown[]
): HTMLElement {
  const element = document.createElement(tagName);
  for (const [name, value] of Object.entries(attributes ?? {})) setAttribute(element, name, value);
  appendChild(element, children);
  return element;
}

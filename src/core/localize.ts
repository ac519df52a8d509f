import { ignoreError } from './ignoreError';
import { escapeTyped, sanitizeMarkup } from './sanitizeMarkup';

/** Returns the text of a key, with the escaped values of the options. A text that is no key is returned unchanged. */
export type Translate = (key: string, options?: Record<string, unknown>) => string;

const HINT = '[placeholder]';

function readOptions(element: Element): Record<string, unknown> | undefined {
  try {
    return JSON.parse(element.getAttribute('data-i18n-options') ?? '{}');
  } catch (error) {
    ignoreError(error);
    return undefined;
  }
}

function localizeElement(element: Element, translate: Translate): void {
  const named = element.getAttribute('data-i18n') ?? '';
  const isHint = named.startsWith(HINT) && 'placeholder' in element;
  const key = isHint ? named.slice(HINT.length) : named;
  const found = translate(key, readOptions(element));
  const text = found === key ? escapeTyped(key) : found;
  const isPlain = !/[<&]/.test(text);
  if (isHint) element.setAttribute('placeholder', isPlain ? text : (sanitizeMarkup(text).textContent ?? ''));
  else if (isPlain) element.textContent = text;
  else {
    element.textContent = '';
    element.appendChild(sanitizeMarkup(text));
  }
}

/**
 * Shows the texts of elements and their descendants. The attribute "data-i18n" contains the key, and
 * "data-i18n-options" the values. With "[placeholder]" before the key, the text becomes the placeholder of an input
 * instead of its content.
 */
export function localize(elements: Element | ArrayLike<Element>, translate: Translate): void {
  for (const root of elements instanceof Element ? [elements] : Array.from(elements)) {
    const named = Array.from(root.querySelectorAll('[data-i18n]'));
    for (const element of root.hasAttribute('data-i18n') ? [root, ...named] : named)
      localizeElement(element, translate);
  }
}

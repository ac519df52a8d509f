import createPurifier, { type DOMPurify } from 'dompurify';

/** The markup that a translated text may contain: paragraphs, lists, bold words, and the direction of its script. */
const ALLOWED_TAGS = ['div', 'strong', 'br', 'ul', 'ol', 'li', 'p'];
const ALLOWED_STYLES: Record<string, RegExp> = {
  'text-align': /^(?:left|right|center|justify|start|end)$/,
  direction: /^(?:ltr|rtl)$/,
};

function keepAllowedStyles(element: Element): void {
  const { style } = element as HTMLElement;
  if (!element.hasAttribute('style')) return;
  const kept = Object.keys(ALLOWED_STYLES)
    .filter((name) => ALLOWED_STYLES[name].test(style.getPropertyValue(name)))
    .map((name) => `${name}: ${style.getPropertyValue(name)}`);
  if (kept.length > 0) element.setAttribute('style', kept.join('; '));
  else element.removeAttribute('style');
}

/** A "<" that begins no tag, as in "Profile <minimum". If it were read as a tag, the rest of the text would be lost. */
const UNCLOSED_TAG = /<(?![^<>]*>)/g;

/** Tags that only format a text. Those that are not allowed are removed, but their content stays. */
const SHAPING_TAGS = `${ALLOWED_TAGS.join('|')}|a|b|big|center|em|font|h[1-6]|hr|i|small|span|sub|sup|u`;
const OTHER_BRACKET = new RegExp(`<(?!/?(?:${SHAPING_TAGS})(?:[\\s/][^<>]*)?>)`, 'gi');

/**
 * Escapes a text that somebody may have typed, except for tags that only format it. In "Profile <minimum> left", the
 * brackets belong to the text.
 */
export const escapeTyped = (text: string): string => text.replace(OTHER_BRACKET, '&lt;');

let purifier: DOMPurify | undefined;

function getPurifier(): DOMPurify {
  if (!purifier) {
    purifier = createPurifier(window);
    purifier.addHook('afterSanitizeAttributes', keepAllowedStyles);
  }
  return purifier;
}

/**
 * Returns the harmless part of a text with markup. Every translated text with markup has to pass through here, because
 * it may come from the back-end or contain something that was typed.
 */
export function sanitizeMarkup(markup: string): DocumentFragment {
  const fragment = getPurifier().sanitize(markup.replace(UNCLOSED_TAG, '&lt;'), {
    ALLOWED_TAGS,
    ALLOWED_ATTR: ['style'],
    ALLOW_DATA_ATTR: false,
    ALLOW_ARIA_ATTR: false,
    RETURN_DOM_FRAGMENT: true,
  });
  return fragment ?? document.createDocumentFragment();
}

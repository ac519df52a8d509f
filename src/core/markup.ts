const ENTITIES: Record<string, string> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  '\u00a0': '&nbsp;',
};

/** Escapes a text for the content of an element. */
export const escapeText = (text: string): string =>
  text.replace(/[&<>\u00a0]/g, (character) => ENTITIES[character]);

/** Escapes a text for an attribute in double quotes. */
export const escapeAttribute = (text: string): string =>
  text.replace(/[&<>"\u00a0]/g, (character) => ENTITIES[character]);

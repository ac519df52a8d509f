export abstract class LanguageModule {
  /** The display language, such as "en". */
  abstract get(): string;
  /** The language that the driver chose. */
  abstract getUserLang(): string;
  /** The text of a key in the display language; the key itself where there is none. */
  abstract translate(key: string, options?: Record<string, unknown>): string;
  /** Follows switches of the display language; the same pair of listener and context is kept once. */
  abstract addListener(listener: (language: string) => unknown, context?: unknown): void;
  abstract removeListener(listener: (language: string) => unknown, context?: unknown): void;
  /** Follows the driver's choice. */
  abstract addUserListener(listener: (language: string) => unknown, context?: unknown): void;
  /** Translates elements and what is in them from their attributes "data-i18n" and "data-i18n-options". */
  abstract translateDOMElement(elements: Element | ArrayLike<Element>): void;
}

export abstract class LanguageModule {
  /** The display language, such as "en". */
  abstract get(): string;
  /** The language that the driver chose. */
  abstract getUserLang(): string;
  /** Returns the text of a key in the display language, or the key itself if there is no text. */
  abstract translate(key: string, options?: Record<string, unknown>): string;
  /**
   * Adds a listener for changes of the display language or its texts. The same pair of listener and context is only
   * added once.
   */
  abstract addListener(listener: (language: string) => unknown, context?: unknown): void;
  abstract removeListener(listener: (language: string) => unknown, context?: unknown): void;
  /** Adds a listener for changes of the driver's language. */
  abstract addUserListener(listener: (language: string) => unknown, context?: unknown): void;
  /** Translates elements and their descendants by the attributes "data-i18n" and "data-i18n-options". */
  abstract translateDOMElement(elements: Element | ArrayLike<Element>): void;
}

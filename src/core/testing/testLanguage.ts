/*
 * Stands in for the app's language module in tests: importing it registers one shared instance in
 * the container, and a test calls `switchTo` on that instance to change the language for all
 * listeners.
 */
import { LanguageModule } from '../../contracts/languageModule';
import { Container } from '../dependencyInjection';
import { localize } from '../localize';
import { Signal } from '../signal';

/** Has no texts. Shows each key with the present language instead, such as "save (en)". */
export class TestLanguage extends LanguageModule {
  private readonly changed = new Signal<[language: string]>();
  private language = 'en';

  get(): string {
    return this.language;
  }

  getUserLang(): string {
    return this.language;
  }

  translate(key: string): string {
    return `${key} (${this.language})`;
  }

  /**
   * Both kinds of listeners share one signal, so `switchTo` reaches them all and `removeListener`
   * can remove either kind.
   */
  addUserListener(listener: (language: string) => unknown, context?: unknown): void {
    this.changed.add(listener, context);
  }

  addListener(listener: (language: string) => unknown, context?: unknown): void {
    this.changed.add(listener, context);
  }

  removeListener(listener: (language: string) => unknown, context?: unknown): void {
    this.changed.remove(listener, context);
  }

  translateDOMElement(elements: Element | ArrayLike<Element>): void {
    localize(elements, (key) => this.translate(key));
  }

  switchTo(language: string): void {
    // The language is set before the dispatch, so listeners that translate again already get the
    // new one.
    this.language = language;
    this.changed.dispatch(language);
  }
}

export const language = new TestLanguage();
Container.provide(LanguageModule, () => language);

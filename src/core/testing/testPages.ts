/*
 * Importing this registers a template store and a language in the container, so that code under
 * test gets them in place of the real ones. Tests change them through `set` and `switchTo`, which
 * store the new value first and then dispatch a signal to the listeners. At the start there are no
 * templates, and the language is "en".
 */
import { LanguageModule } from '../../contracts/languageModule';
import { MdTemplates } from '../../contracts/mdTemplates';
import { Container } from '../dependencyInjection';
import { Signal } from '../signal';

/** Templates of the settings, as a test writes them. */
export class TestTemplates extends MdTemplates {
  readonly onTemplatesChanged = new Signal<[names: string[]]>();
  private readonly texts = new Map<string, string>();

  getTemplate(name: string): string | null {
    // A missing template gives null, on which the template engine turns to the package's own
    // template. An empty text still counts as a text.
    return this.texts.get(name) ?? null;
  }

  /** Tells those who use the template. */
  set(name: string, text: string): void {
    this.texts.set(name, text);
    this.onTemplatesChanged.dispatch([name]);
  }
}

/** Shows each key with the language that is set. */
export class TestLanguage extends LanguageModule {
  private readonly changed = new Signal<[language: string]>();
  private language = 'en';

  readonly get = () => this.language;
  readonly getUserLang = () => this.language;
  readonly addUserListener = this.changed.add;

  addListener(listener: (language: string) => unknown, context?: unknown): void {
    this.changed.add(listener, context);
  }

  removeListener(listener: (language: string) => unknown, context?: unknown): void {
    this.changed.remove(listener, context);
  }

  translateDOMElement(elements: Element | ArrayLike<Element>): void {
    for (const element of elements instanceof Element ? [elements] : Array.from(elements)) {
      // The search covers descendants, not the element itself. The key stays in its attribute, so
      // the same element can be translated again after each switch.
      for (const text of element.querySelectorAll('[data-i18n]'))
        text.textContent = `${text.getAttribute('data-i18n')} (${this.language})`;
    }
  }

  switchTo(language: string): void {
    this.language = language;
    this.changed.dispatch(language);
  }
}

export const templates = new TestTemplates();
export const language = new TestLanguage();
Container.provide(MdTemplates, () => templates);
Container.provide(LanguageModule, () => language);

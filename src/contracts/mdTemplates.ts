import type { Signal } from '../core/signal';

/** The templates that come with the settings. */
export abstract class MdTemplates {
  /** Dispatched with the names of templates whose text has changed. */
  abstract readonly onTemplatesChanged: Signal<[names: string[]]>;
  /**
   * Returns the text of a template, which may be empty. Null if there is none, undefined if the settings cannot be
   * read.
   */
  abstract getTemplate(name: string): string | null | undefined;
  /**
   * Called with the templates of a page that cannot be shown. If the configuration has replaced any of them, the app's
   * own ones are used again.
   *
   * @returns whether any template was replaced by the app's own one
   */
  abstract replaceFaulty(names: Iterable<string>): boolean;
}

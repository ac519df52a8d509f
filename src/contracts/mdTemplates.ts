import type { Signal } from '../core/signal';

/** The templates that come with the settings. */
export abstract class MdTemplates {
  /** Names of templates whose text is another one now. */
  abstract readonly onTemplatesChanged: Signal<[names: string[]]>;
  /** The text of a template, an empty one too; null or nothing when there is none. */
  abstract getTemplate(name: string): string | null | undefined;
  /**
   * No page can be made of these: where the configuration has replaced one, the app's own counts again.
   *
   * @returns whether there is such a one
   */
  abstract replaceFaulty(names: Iterable<string>): boolean;
}

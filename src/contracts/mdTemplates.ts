import type { Signal } from '../core/signal';

/** The templates that come with the settings. */
export abstract class MdTemplates {
  /** Names of templates whose text is another one now. */
  abstract readonly onTemplatesChanged: Signal<[names: string[]]>;
  /** The text of a template, an empty one too; null or nothing when there is none. */
  abstract getTemplate(name: string): string | null | undefined;
}

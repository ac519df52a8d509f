import type { MdTemplates as Contract } from '../contracts/mdTemplates';
import { Service } from '../core/dependencyInjection';
import { Signal } from '../core/signal';
import { MdSettingsManager } from './mdSettingsManager';

type TemplateText = string | null;

const isText = (value: unknown): value is string => typeof value === 'string';
const pathOf = (name: string): string => `masterData.templates.${name.replace(/\//g, '.')}`;

/** The templates that come with the settings. The back-end can replace them at any time. */
@Service()
export class MdTemplates extends MdSettingsManager implements Contract {
  readonly onTemplatesChanged = new Signal<[names: string[]]>();
  /** The templates that pages have asked for, by name. Null if there is no template with this name. */
  private readonly texts = new Map<string, TemplateText>();
  /** Templates of the configuration that cannot be shown. */
  private readonly faulty = new Set<string>();

  getTemplate(name: string): TemplateText | undefined {
    return this.texts.get(name) ?? this.read(name);
  }

  replaceFaulty(names: Iterable<string>): boolean {
    let isReplaced = false;
    for (const name of names) {
      const text = this.mdSettings.getSettings<unknown>(pathOf(name), true);
      if (!isText(text) || this.faulty.has(text)) continue;
      this.faulty.add(text);
      if (this.read(name)) isReplaced = true;
      else this.faulty.delete(text);
    }
    return isReplaced;
  }

  protected update(): void {
    const changed = [...this.texts].filter(([name, text]) => this.read(name) !== text).map(([name]) => name);
    if (changed.length > 0) this.onTemplatesChanged.dispatch(changed);
  }

  /** Reads a template from the settings. Returns null if there is none, and undefined if reading fails. */
  private read(name: string): TemplateText | undefined {
    try {
      const isUsable = (value: unknown): value is string => isText(value) && !this.faulty.has(value);
      const text = this.mdSettings.getUsable(pathOf(name), isUsable) ?? null;
      this.texts.set(name, text);
      return text;
    } catch (error) {
      this.texts.delete(name);
      this.errorHandler.notifyError(error as Error);
      return undefined;
    }
  }
}

import type { MdTemplates as Contract } from '../contracts/mdTemplates';
import { Service } from '../core/dependencyInjection';
import { Signal } from '../core/signal';
import { MdSettingsManager } from './mdSettingsManager';

type TemplateText = string | null;

const isText = (value: unknown): value is string => typeof value === 'string';

/** The templates that come with the settings. The back-end can replace them at any time. */
@Service()
export class MdTemplates extends MdSettingsManager implements Contract {
  readonly onTemplatesChanged = new Signal<[names: string[]]>();
  /** The templates that somebody asked for; null where there was none. */
  private readonly texts = new Map<string, TemplateText>();

  getTemplate(name: string): TemplateText | undefined {
    return this.texts.get(name) ?? this.read(name);
  }

  protected update(): void {
    const changed = [...this.texts].filter(([name, text]) => this.read(name) !== text).map(([name]) => name);
    if (changed.length > 0) this.onTemplatesChanged.dispatch(changed);
  }

  /** Gives nothing when the settings cannot be read. */
  private read(name: string): TemplateText | undefined {
    try {
      const path = `masterData.templates.${name.replace(/\//g, '.')}`;
      const text = this.mdSettings.getUsable(path, isText) ?? null;
      this.texts.set(name, text);
      return text;
    } catch (error) {
      this.texts.delete(name);
      this.errorHandler.notifyError(error as Error);
      return undefined;
    }
  }
}

import { MdTemplates } from '../../contracts/mdTemplates';
import { Container } from '../dependencyInjection';
import { Signal } from '../signal';

/** Templates of the settings, which a test defines. */
export class TestTemplates extends MdTemplates {
  readonly onTemplatesChanged = new Signal<[names: string[]]>();
  private readonly texts = new Map<string, string>();

  getTemplate(name: string): string | null {
    return this.texts.get(name) ?? null;
  }

  replaceFaulty(): boolean {
    return false;
  }

  /** Sets the text of a template and notifies its users. */
  set(name: string, text: string): void {
    this.texts.set(name, text);
    this.onTemplatesChanged.dispatch([name]);
  }
}

export const templates = new TestTemplates();
Container.provide(MdTemplates, () => templates);

import { LanguageModule } from '../contracts/languageModule';
import { Container } from '../core/dependencyInjection';

/**
 * Returns the translation of a master data entry, or its own text if there is none. Only some companies translate their
 * master data.
 */
export function textOfEntry(group: string, id: string, ownText: string): string {
  const key = `${group}.${id}`;
  const text = id ? Container.get(LanguageModule).translate(key) : key;
  return text === key ? ownText : text;
}

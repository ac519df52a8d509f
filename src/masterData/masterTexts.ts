import { LanguageModule } from '../contracts/languageModule';
import { Container } from '../core/dependencyInjection';

/** The text of an entry of the master data. Only companies that need it translate theirs. */
export function textOfEntry(group: string, id: string, ownText: string): string {
  const key = `${group}.${id}`;
  const text = id ? Container.get(LanguageModule).translate(key) : key;
  return text === key ? ownText : text;
}

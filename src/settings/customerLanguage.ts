import { languageEntry } from './forms/language';
import { menu } from './forms/menu';

export const customerLanguage = () => ({
  customerLanguage: menu("'customerLanguagePage.title'", [
    languageEntry('Customer', 'Deutsch', 'de'),
    languageEntry('Customer', 'English', 'en'),
    languageEntry('Customer', 'Cesky', 'cs'),
  ]),
});

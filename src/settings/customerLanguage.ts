import { languageEntry } from './builders/language';
import { menu } from './builders/menu';

export const customerLanguage = () => ({
  customerLanguage: menu("'customerLanguagePage.title'", [
    languageEntry('Customer', 'Deutsch', 'de'),
    languageEntry('Customer', 'English', 'en'),
    languageEntry('Customer', 'Cesky', 'cs'),
  ]),
});

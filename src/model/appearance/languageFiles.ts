import { mox } from '../../contracts/mox';
import { tryStorage } from '../../core/pageStorage';
import { languages, type Translation } from '../../translations/languages';

const LAST_LANGUAGE = 'lastLanguage';

const loading = new Map<string, Promise<void>>();

/**
 * Loads a script. The texts are scripts, because the page of an installed app does not come from a server, and then
 * cannot load files of other kinds.
 */
function loadScript(address: string): Promise<void> {
  return new Promise((resolve, reject) => {
    const script = document.createElement('script');
    script.src = address;
    script.onload = () => resolve();
    script.onerror = () => reject(new Error(`${address} did not arrive`));
    document.head.appendChild(script);
  });
}

/** Returns the built-in texts of a language, and loads them if necessary. The English ones are always there. */
export async function loadTexts(language: string): Promise<Translation> {
  // The language may come from the back-end or the settings, which must not be able to run other scripts.
  if (!languages.includes(language)) throw new Error(`The app has no texts in '${language}'`);
  if (!mox.languages?.[language]) {
    const script = loading.get(language) ?? loadScript(`languages/${language}.js`);
    loading.set(language, script);
    try {
      await script;
    } finally {
      loading.delete(language);
    }
  }
  return mox.languages![language].texts;
}

/** Returns the last language of the driver, if there is one. */
export const getLastLanguage = (): string | null | undefined =>
  tryStorage((storage) => storage.getItem(LAST_LANGUAGE));

/**
 * Begins to load the language that the start will probably need, while the database is being opened. Must not be called
 * while the app's script runs: the browser records which place in the code adds a script, and would read the whole app
 * again to find this place.
 */
export function loadLastLanguage(): void {
  // The start loads the texts again when it needs them, and reports if that fails.
  loadTexts(getLastLanguage() ?? (/^de/i.test(navigator.language) ? 'de' : 'en')).catch(() => undefined);
}

/**
 * Loads the language of the browser, for a page that cannot store anything and so does not know the driver's language.
 */
export async function loadBrowserLanguage(): Promise<void> {
  const [language = ''] = navigator.language.split('-');
  await loadTexts(/^n[bn]$/.test(language) ? 'no' : language);
}

export function keepLastLanguage(language: string): void {
  tryStorage((storage) => storage.setItem(LAST_LANGUAGE, language));
}

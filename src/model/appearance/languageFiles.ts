import { mox } from '../../contracts/mox';
import { tryStorage } from '../../core/pageStorage';
import { languages, type Translation } from '../../translations/languages';

const LAST_LANGUAGE = 'lastLanguage';

const loading = new Map<string, Promise<void>>();

/** A page that comes from a package, without a server, can load scripts and nothing else. */
function loadScript(address: string): Promise<void> {
  return new Promise((resolve, reject) => {
    const script = document.createElement('script');
    script.src = address;
    script.onload = () => resolve();
    script.onerror = () => reject(new Error(`${address} did not arrive`));
    document.head.appendChild(script);
  });
}

/** The texts that the app comes with in a language. English ones are there from the start. */
export async function loadTexts(language: string): Promise<Translation> {
  // The back-end and the settings name languages, too. They do not choose what else is run.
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

/** That of the driver, once he has had one. */
export const getLastLanguage = (): string | null | undefined =>
  tryStorage((storage) => storage.getItem(LAST_LANGUAGE));

/**
 * Begins to load the language that the start will most likely ask for, while the database is being opened. Not to be
 * called while the app's script runs: the browser notes where a script was added, and would read all of the app again.
 */
export function loadLastLanguage(): void {
  // Whoever needs the texts asks again, and reports that there are none.
  loadTexts(getLastLanguage() ?? (/^de/i.test(navigator.language) ? 'de' : 'en')).catch(() => undefined);
}

/** For a page that may keep nothing, and so never knows the driver's choice. */
export async function loadBrowserLanguage(): Promise<void> {
  const [language = ''] = navigator.language.split('-');
  await loadTexts(/^n[bn]$/.test(language) ? 'no' : language);
}

export function keepLastLanguage(language: string): void {
  tryStorage((storage) => storage.setItem(LAST_LANGUAGE, language));
}

import i18next, { type i18n } from 'i18next';
import type { LanguageModule as Contract } from '../../contracts/languageModule';
import { mox } from '../../contracts/mox';
import { type DateTime, moment, setDateLanguage } from '../../core/date';
import { Container, Inject, Service } from '../../core/dependencyInjection';
import { FirstPage } from '../../core/firstPage';
import { ignoreError } from '../../core/ignoreError';
import { localize } from '../../core/localize';
import { escapeAttribute } from '../../core/markup';
import { Signal } from '../../core/signal';
import { waitAtMost } from '../../core/waitAtMost';
import { Reporting, ReportingLevel } from '../../device/reporting';
import { MdSettings } from '../../masterData/mdSettings';
import { MdStorage } from '../../masterData/mdStorage';
import { mergeSettings } from '../../settings/builders/merge';
import { languages, type Translation } from '../../translations/languages';
import { OnlineTaskCategory } from '../onlineTaskCategory';
import type { OnlineTasks } from '../sending/onlineTasks';
import { keepLastLanguage, loadTexts } from './languageFiles';

/** The version of a language on the device. */
export interface LanguageVersion {
  code: string;
  lastRequestTime?: DateTime;
}

export interface FetchedTranslation {
  code: string;
  requestTime: DateTime;
  content: Translation;
}

/** The members of the model that the language service needs. */
export interface LanguageModel {
  readonly onlineTasks: Pick<OnlineTasks, 'set' | 'clear'>;
  loadPersistantData(name: string): Promise<string | undefined>;
  savePersistantData(name: string, text: string): Promise<void>;
  /** Returns the translations that are newer than these versions. */
  requestTranslations(
    versions: LanguageVersion[],
    includeUnspecified?: boolean,
  ): Promise<FetchedTranslation[]>;
}

const FALLBACK = 'en';
/**
 * Milliseconds that the start waits for texts. After that, it goes on in English, and shows the driver's texts when
 * they arrive.
 */
const LOAD_TIMEOUT = 5000;
const ELEMENT_PREFIX = 'translation.';

/** The locales of the languages. All others use "en-GB". */
const locales: Record<string, string> = {
  cs: 'cs-CZ',
  de: 'de-DE',
  es: 'es-ES',
  fr: 'fr-FR',
  it: 'it-IT',
  nl: 'nl-NL',
  pl: 'pl-PL',
};

/** Whether the value is the code of a language, such as "de" or "pt-BR". */
const isCode = (code: unknown): code is string =>
  typeof code === 'string' && /^[a-z]{2,3}(-[a-z\d]+)*$/i.test(code);

const merge = (base?: Translation, overlay?: Translation): Translation | undefined =>
  base && overlay ? (mergeSettings(base, overlay) as Translation) : (base ?? overlay);

/** Converts the version of a translation to a time. Returns undefined if the version is not a time. */
function toRequestTime(version?: string): DateTime | undefined {
  const time = version && version !== '0' ? moment(version, moment.ISO_8601) : undefined;
  return time?.isValid() ? time : undefined;
}

/** Chooses the language of the screens, and provides their texts. */
@Service()
export class LanguageModule implements Contract {
  @Inject(() => MdSettings) private readonly mdSettings!: MdSettings;
  @Inject(() => MdStorage) private readonly mdStorage!: MdStorage;
  @Inject(() => Reporting) private readonly reporting!: Reporting;

  private readonly languageChanged = new Signal<[language: string]>();
  readonly addListener = this.languageChanged.add;
  readonly removeListener = this.languageChanged.remove;
  private readonly userLanguageChanged = new Signal<[language: string]>();
  readonly addUserListener = this.userLanguageChanged.add;
  readonly removeUserListener = this.userLanguageChanged.remove;
  private readonly customerLanguageChanged = new Signal<[language: string]>();
  readonly addCustomerListener = this.customerLanguageChanged.add;
  readonly removeCustomerListener = this.customerLanguageChanged.remove;

  private model!: LanguageModel;
  private library?: i18n;
  private starting?: Promise<void>;
  private browserLanguage = '';
  private language = '';
  private userLanguage = '';
  private customerLanguage = '';
  private isCustomerMode = false;

  constructor() {
    Container.fillInjectionsOf(this);
  }

  async initialize(model: LanguageModel): Promise<void> {
    this.model = model;
    this.mdSettings.addListener(() => {
      this.chooseLanguages().catch(ignoreError);
    });
    await this.chooseLanguages();
    // Without any texts the driver would see their keys.
    await loadTexts(FALLBACK);
    this.starting = this.startLibrary();
    await this.starting;
  }

  /** Returns the language of the screens. */
  get(): string {
    return this.language;
  }

  set(language: string): void {
    if (language === this.language) return;
    this.language = language;
    // The web view needs the language to hyphenate words that are too long for their line.
    document.documentElement.lang = language;
    this.switchLibrary().catch(ignoreError);
  }

  getUserLang(): string {
    return this.userLanguage;
  }

  getCustomerLang(): string {
    return this.customerLanguage;
  }

  setUserLang(language: string, noSave = false): void {
    if (!language) return;
    if (language !== this.userLanguage) {
      this.userLanguage = language;
      keepLastLanguage(language);
      if (!noSave) this.model.savePersistantData('langUser', language).catch(ignoreError);
      this.userLanguageChanged.dispatch(language);
    }
    if (!this.isCustomerMode) this.set(language);
  }

  setCustomerLang(language: string, noSave = false): void {
    if (!language) return;
    if (language !== this.customerLanguage) {
      this.customerLanguage = language;
      if (!noSave) this.model.savePersistantData('langCustomer', language).catch(ignoreError);
      this.customerLanguageChanged.dispatch(language);
    }
    if (this.isCustomerMode) this.set(language);
  }

  switchToUserLang(): void {
    this.isCustomerMode = false;
    this.set(this.userLanguage);
  }

  switchToCustomerLang(): void {
    this.isCustomerMode = true;
    this.set(this.customerLanguage);
  }

  /** Returns "de" or "en". */
  getBrowserLanguage(): string {
    return this.browserLanguage;
  }

  getLocale(): string {
    return locales[this.language] ?? 'en-GB';
  }

  /**
   * Returns the text of a key, with the values of the options escaped. A key without a text is returned unchanged,
   * because many screens pass on typed texts.
   */
  translate(key: string, options: Record<string, unknown> = {}): string {
    const hasText = this.library?.exists(key, { ...options, returnObjects: false });
    return hasText ? this.library!.t(key, { ...options, nest: false }) : key;
  }

  translateDOMElement(elements: Element | ArrayLike<Element>): void {
    localize(elements, (key, options) => this.translate(key, options));
  }

  /** Returns the versions of all languages. A language that only has built-in texts has no time. */
  async getLanguageVersions(): Promise<LanguageVersion[]> {
    const versions: LanguageVersion[] = [];
    for (const { mdType, version } of await this.mdStorage.listFromDB(`${ELEMENT_PREFIX}%`)) {
      const [, code, ...rest] = mdType.split('.');
      if (!code || rest.length > 0) continue;
      const lastRequestTime = toRequestTime(version);
      versions.push(lastRequestTime ? { code, lastRequestTime } : { code });
    }
    const stored = versions.map(({ code }) => code);
    const builtIn = languages.filter((code) => !stored.includes(code));
    return [...versions, ...builtIn.map((code) => ({ code }))];
  }

  /** Stores a translation and shows it. */
  async setTranslation(code: string, version: string, content: Translation): Promise<void> {
    await this.getElement(code).save(null, version, null, content);
    await this.reloadLibrary([code]);
  }

  /** Loads newer translations from the back-end. A failed attempt is repeated until it succeeds. */
  async reloadLanguages(): Promise<void> {
    const { onlineTasks } = this.model;
    const category = OnlineTaskCategory.CATEGORY_TRANSLATIONUPD;
    const entry = await onlineTasks.set(category, true);
    // If another reload is already running, waits for its end instead of starting a second one.
    entry.promise ??= this.reloadLanguagesSync().then(() => onlineTasks.clear(category));
    await entry.promise;
  }

  /** Loads newer translations from the back-end. A failed attempt is not repeated. */
  async reloadLanguagesSync(noReload = false): Promise<void> {
    const fetched = await this.model.requestTranslations(await this.getLanguageVersions(), true);
    if (fetched.length === 0) return;
    await Promise.all(fetched.map((translation) => this.store(translation)));
    if (!noReload) await this.reloadLibrary();
  }

  async reloadLanguageFromServer(code: string): Promise<void> {
    const element = this.getElement(code);
    await element.initialize(true);
    const lastRequestTime = element.getContent() && toRequestTime(element.getVersion());
    const version = lastRequestTime ? { code, lastRequestTime } : { code };
    const [fetched] = await this.model.requestTranslations([version]);
    if (!fetched) return;
    await this.store(fetched);
    await this.reloadLibrary([code]);
  }

  /** Sets the languages: the chosen ones, else the defaults of the settings, else the language of the web view. */
  private async chooseLanguages(): Promise<void> {
    const browserLanguage = navigator.language.slice(0, 2).toLowerCase();
    this.browserLanguage = browserLanguage === 'de' ? 'de' : 'en';
    const defaultUserLanguage = this.mdSettings.getUsable('core.language.defaultUserLanguage', isCode);
    const defaultCustomerLanguage = this.mdSettings.getUsable(
      'core.language.defaultCustomerLanguage',
      isCode,
    );
    const [storedUser, storedCustomer] = await Promise.all([
      this.model.loadPersistantData('langUser'),
      this.model.loadPersistantData('langCustomer'),
    ]);
    this.setUserLang(storedUser || defaultUserLanguage || this.browserLanguage, true);
    this.setCustomerLang(storedCustomer || defaultCustomerLanguage || this.userLanguage, true);
  }

  private async startLibrary(): Promise<void> {
    // Uses the global instance, because `getTextGroup` reads the same texts.
    const library = i18next;
    library.use({
      type: 'backend' as const,
      read: (code: string, namespace: string, callback: (error: unknown, table?: Translation) => void) => {
        this.loadLanguage(code, namespace).then((table) => callback(null, table), callback);
      },
    });
    await library.init({
      lng: this.language,
      fallbackLng: FALLBACK,
      load: 'currentOnly',
      // A colon in a typed text does not separate a namespace from a key.
      nsSeparator: false,
      keySeparator: '.',
      interpolation: { prefix: '__', suffix: '__', escape: (value) => escapeAttribute(String(value)) },
    });
    this.library = library;
    moment.defaultFormat = 'L LT';
    moment.defaultFormatUtc = moment.defaultFormat;
    // The language may have changed while the texts were loading.
    await this.switchLibrary();
    // Texts are sent to the back-end in its own language. No screen needs this language, so it is loaded after the
    // first page.
    const hostLanguage = this.mdSettings.getUsable('core.language.defaultHostLanguage', isCode);
    if (hostLanguage)
      Container.get(FirstPage).afterwards(() => library.loadLanguages(hostLanguage).catch(ignoreError));
  }

  /** Returns the texts of a language: the built-in ones, with the translations of the back-end on top. */
  private async loadLanguage(code: string, namespace: string): Promise<Translation> {
    let fault: unknown;
    const [builtIn, stored] = await Promise.all([
      this.waitForTexts(code, loadTexts(code)).catch((error) => {
        fault = error;
        return undefined;
      }),
      this.waitForTexts(code, this.loadStoredTranslation(code)).catch(() => undefined),
    ]);
    if (!stored || fault)
      this.reporting.report(
        ReportingLevel.CRITICAL,
        'application',
        'model/languageModule',
        '_initi18n',
        'Failed to load language',
        [
          ['language', code],
          ['namespace', namespace],
          ...(fault ? [['error', fault] as [string, unknown]] : []),
        ],
      );
    const texts = merge(builtIn, stored);
    // After this error, the library shows English texts.
    if (!texts) throw new Error(`Error loading language ${code}, namespace ${namespace}`);
    return texts;
  }

  private async waitForTexts(
    code: string,
    texts: Promise<Translation | undefined>,
  ): Promise<Translation | undefined> {
    const found = await waitAtMost(LOAD_TIMEOUT, texts, null);
    if (found !== null) return found;
    const show = async () => {
      if (!(await texts)) return;
      await this.starting;
      await this.reloadLibrary([code]);
    };
    show().catch(ignoreError);
    return undefined;
  }

  private async loadStoredTranslation(code: string): Promise<Translation | undefined> {
    const element = this.getElement(code);
    await element.initialize(true);
    const content = element.getContent();
    if (content) return content;
    const [fetched] = await this.model.requestTranslations([{ code }]);
    if (fetched) await this.store(fetched);
    return fetched?.content;
  }

  private getElement(code: string) {
    return this.mdStorage.getElement<Translation>(ELEMENT_PREFIX + code);
  }

  private store({ code, requestTime, content }: FetchedTranslation): Promise<void> {
    return this.getElement(code).save(null, requestTime.toISOString(), null, content);
  }

  private async reloadLibrary(languages?: string[]): Promise<void> {
    await this.library?.reloadResources(languages);
    await this.switchLibrary();
  }

  private async switchLibrary(): Promise<void> {
    const { language, library } = this;
    if (!library) return;
    await library.changeLanguage(language);
    // Another language may have been chosen while the texts were loading.
    if (language !== this.language) return;
    const formats = library.t('dateTime', { returnObjects: true }) as unknown;
    if (typeof formats === 'object' && formats)
      setDateLanguage(language, formats, mox.languages?.[language]?.addDateNames);
    this.languageChanged.dispatch(language);
  }
}

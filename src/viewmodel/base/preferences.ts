import type { Observable } from 'knockout';
import type { BaseVm } from '../baseVm';
import { subscribe } from './subscriptions';

/** Whether the value is a number in this range. An empty field is not, although `Number('')` is 0. */
const isWithin = (value: number | string, min: number, max: number): boolean =>
  value !== '' && Number(value) >= min && Number(value) <= max;

/** Calls the listener at once, because the page that writes the value may be closed in the same moment. */
const onWrite = <T>(value: Observable<T>, listener: (value: T) => void) =>
  value.subscribe(listener, null, 'spectate');

/** The driver's preferences: languages, theme, font size and brightness. */
export const preferences = {
  /** Switches between the language of the driver and the language of the customer. */
  toggleLanguage(): string {
    const { languageModule } = this;
    if (languageModule.get() === languageModule.getUserLang()) languageModule.switchToCustomerLang();
    else languageModule.switchToUserLang();
    return languageModule.get();
  },

  /** @param noSave uses the language only until the app ends */
  setUserLanguage(code?: string, noSave?: boolean): string {
    if (code) this.userLanguage(code);
    this.languageModule.setUserLang(this.userLanguage(), noSave);
    return this.userLanguage();
  },

  switchToUserLang(): string {
    this.languageModule.switchToUserLang();
    return this.languageModule.get();
  },

  setCustomerLanguage(code?: string): string {
    if (code) this.customerLanguage(code);
    this.languageModule.setCustomerLang(this.customerLanguage());
    return this.customerLanguage();
  },

  switchToCustomerLang(): string {
    this.languageModule.switchToCustomerLang();
    return this.languageModule.getCustomerLang();
  },

  getBrowserLanguage(): string {
    return this.languageModule.getBrowserLanguage();
  },

  /** Applies the theme that a page has written into `theme`. */
  setTheme(): void {
    this.themeModule.setTheme(this.theme());
  },

  /** Shows changed preferences, and applies the font size and the brightness that a page writes, if they are valid. */
  _followPreferences(): void {
    const { languageModule, themeModule } = this;
    subscribe(this, languageModule.addListener, languageModule.removeListener, (code) => this.language(code));
    subscribe(this, languageModule.addUserListener, languageModule.removeUserListener, (code) =>
      this.userLanguage(code),
    );
    subscribe(this, languageModule.addCustomerListener, languageModule.removeCustomerListener, (code) =>
      this.customerLanguage(code),
    );
    this.subscriptions.push(
      onWrite(this.fontSize, (size) => {
        if (isWithin(size, 75, 150)) themeModule.setSize(size);
      }),
      onWrite(this.brightnessAutomaticMode, (isAutomatic) => themeModule.setBrightnessMode(!!isAutomatic)),
      onWrite(this.screenBrightness, (level) => {
        if (isWithin(level, 0, 1000)) themeModule.setBrightnessLevel(Number(level));
      }),
    );
    subscribe(
      this,
      themeModule.addListener,
      themeModule.removeListener,
      (theme, size, level, isAutomatic) => {
        this.theme(theme);
        this.fontSize(size);
        this.screenBrightness(level);
        this.brightnessAutomaticMode(isAutomatic);
      },
    );
  },
} satisfies ThisType<BaseVm>;

import type { Observable } from 'knockout';
import type { BaseVm } from '../baseVm';
import { follow } from './subscriptions';

/** An emptied field holds no number. */
const isWithin = (value: number | string, min: number, max: number): boolean =>
  value !== '' && Number(value) >= min && Number(value) <= max;

/** At once: the page that writes may be left in the same moment. */
const onWrite = <T>(value: Observable<T>, listener: (value: T) => void) =>
  value.subscribe(listener, null, 'spectate');

/** How the driver wants the app to look and to speak. */
export const preferences = {
  /** Changes between the language of the driver and that of his customer. */
  toggleLanguage(): string {
    const { languageModule } = this;
    if (languageModule.get() === languageModule.getUserLang()) languageModule.switchToCustomerLang();
    else languageModule.switchToUserLang();
    return languageModule.get();
  },

  /** @param noSave for this run of the app only */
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

  /** Puts the theme in effect that a page has written into `theme`. */
  setTheme(): void {
    this.themeModule.setTheme(this.theme());
  },

  /** What a page writes takes effect at once, as far as it makes sense. */
  _followPreferences(): void {
    const { languageModule, themeModule } = this;
    follow(this, languageModule.addListener, languageModule.removeListener, (code) => this.language(code));
    follow(this, languageModule.addUserListener, languageModule.removeUserListener, (code) =>
      this.userLanguage(code),
    );
    follow(this, languageModule.addCustomerListener, languageModule.removeCustomerListener, (code) =>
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
    follow(this, themeModule.addListener, themeModule.removeListener, (theme, size, level, isAutomatic) => {
      this.theme(theme);
      this.fontSize(size);
      this.screenBrightness(level);
      this.brightnessAutomaticMode(isAutomatic);
    });
  },
} satisfies ThisType<BaseVm>;

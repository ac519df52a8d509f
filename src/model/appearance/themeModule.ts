/*
 * Keeps the look of the screens and the brightness in four fields, and carries them to the page,
 * the device and the listeners. At the start and after each change of the settings, the fields are
 * filled from the stored choice, then from the settings, then from a fallback. The setters take
 * the other direction: they change one field, apply it, save all four values as JSON and notify.
 * The model has to be provided before the start, because the stored choice is loaded through it.
 */
import { Model } from '../../contracts/model';
import { Container, Inject, Service } from '../../core/dependencyInjection';
import { ErrorHandler } from '../../core/errorHandler';
import { ignoreError } from '../../core/ignoreError';
import { Signal } from '../../core/signal';
import { Device } from '../../device/device';
import { Mdm } from '../../device/mdm';
import { MdSettings } from '../../masterData/mdSettings';

/** The brightness of the app's window that leaves the brightness of the device unchanged. */
const NO_OVERRIDE = -1;
/**
 * Also the last resort when neither the storage nor the settings have a level. Theme, size and
 * mode keep their current value in that case.
 */
const DEFAULT_BRIGHTNESS = 500;

/** Whether the value can be a theme. Its name becomes a class of the page, which cannot contain blanks. */
const isTheme = (name: unknown): name is string => typeof name === 'string' && /^\S+$/.test(name);

/**
 * The JSON saved under "theme". All members are optional, because an empty or unreadable text is
 * read as an empty object.
 */
interface StoredTheme {
  theme?: string;
  size?: number | string;
  brightness?: number;
  brightnessAutomaticMode?: boolean;
}

/**
 * The theme, font size and brightness of the screens. What the driver has chosen takes precedence over the settings.
 */
@Service()
export class ThemeModule {
  @Inject(() => Model) private readonly model!: Model;
  @Inject(() => MdSettings) private readonly mdSettings!: MdSettings;
  @Inject(() => Device) private readonly device!: Device;
  @Inject(() => ErrorHandler) private readonly errorHandler!: ErrorHandler;
  @Inject(() => Mdm) private readonly mdm!: Mdm;

  /**
   * Listeners get all four values, whichever of them has changed.
   */
  private readonly changed = new Signal<
    [theme: string, size: number | string, brightness: number, automatic: boolean]
  >();
  readonly addListener = this.changed.add;
  readonly removeListener = this.changed.remove;

  private theme = 'mox-theme-a';
  /** In percent. A text if it was typed. */
  private fontSize: number | string = 95;
  /** From 0 to 1000. */
  private brightnessLevel = DEFAULT_BRIGHTNESS;
  private brightnessAutomaticMode = true;

  constructor() {
    Container.fillInjectionsOf(this);
  }

  async initialize(): Promise<void> {
    // Registered before the first load, so that a change of the settings during that load is not
    // missed.
    this.mdSettings.addListener(() => {
      this.applySettings().catch(ignoreError);
    });
    await this.applySettings();
  }

  getTheme(): string {
    return this.theme;
  }

  getSize(): number | string {
    return this.fontSize;
  }

  getBrightnessLevel(): number {
    return this.brightnessLevel;
  }

  getBrightnessMode(): boolean {
    return this.brightnessAutomaticMode;
  }

  setTheme(theme: string): void {
    // An unchanged value ends here, so it causes neither a save nor a notification. The other
    // setters do the same.
    if (theme === this.theme) return;
    this.theme = theme;
    this.applyToPage();
    this.keep();
  }

  setSize(size: number | string): void {
    if (size === this.fontSize) return;
    this.fontSize = size;
    this.applyToPage();
    this.keep();
  }

  setBrightnessMode(automatic: boolean): void {
    if (automatic === this.brightnessAutomaticMode) return;
    this.brightnessAutomaticMode = automatic;
    this.applyBrightness(true);
    this.keep();
  }

  setBrightnessLevel(level: number): void {
    if (level === this.brightnessLevel) return;
    this.brightnessLevel = level;
    // The mode has not changed, so the agent is not told about it again.
    this.applyBrightness(false);
    this.keep();
  }

  private async applySettings(): Promise<void> {
    const stored = this.parse(await this.model.loadPersistantData('theme'));
    // The settings are read after the wait, because they may have changed again meanwhile.
    const settings = this.mdSettings.getGroup('core.theme');
    const defaultTheme = this.mdSettings.getUsable('core.theme.defaultTheme', isTheme);
    // A stored theme is checked again here, whereas the default has already passed the same check
    // in `getUsable`.
    this.theme = isTheme(stored.theme) ? stored.theme : (defaultTheme ?? this.theme);
    // A size of 0 or an empty text counts as missing: stored 0 with a default of 80 gives 80. The
    // brightness below uses `??` instead, so a stored level of 0 stays 0, and a stored false for
    // the mode beats a default of true.
    this.fontSize = stored.size || settings.defaultSize || this.fontSize;
    this.brightnessLevel = stored.brightness ?? settings.defaultBrightnessLevel ?? DEFAULT_BRIGHTNESS;
    this.brightnessAutomaticMode =
      stored.brightnessAutomaticMode ??
      settings.defaultBrightnessAutomaticMode ??
      this.brightnessAutomaticMode;
    this.applyBrightness(true);
    this.applyToPage();
    // Notifies without saving. Otherwise the defaults would be stored as if the driver had chosen
    // them, and later settings would have no effect.
    this.notify();
  }

  private parse(text?: string): StoredTheme {
    try {
      // Missing or empty text, and also the JSON text "null", give an empty object.
      return (text && JSON.parse(text)) || {};
    } catch (error) {
      this.errorHandler.notifyError(error as Error);
      return {};
    }
  }

  private applyToPage(): void {
    const { classList } = document.body;
    // Iterates over a copy, because the class list is live and removing from it during the loop
    // would skip entries.
    for (const name of Array.from(classList)) if (name.startsWith('mox-theme-')) classList.remove(name);
    classList.add(this.theme);
    document.documentElement.style.fontSize = `${this.fontSize}%`;
  }

  /**
   * With the agent, the level goes to the agent and the window's override is lifted, so that it
   * cannot hide that level. Without it, the window itself carries the level, but only in manual
   * mode: level 300 gives 300 in manual mode and -1 in automatic mode.
   */
  private applyBrightness(withMode: boolean): void {
    const { device, mdm, brightnessLevel, brightnessAutomaticMode } = this;
    const calls = mdm.isInstalled()
      ? [
          mdm.setScreenBrightnessLevel(brightnessLevel),
          withMode && mdm.setScreenAutoBrightnessEnabled(brightnessAutomaticMode),
          device.setWindowBrightnessOverwriteLevel(NO_OVERRIDE),
        ]
      : [device.setWindowBrightnessOverwriteLevel(brightnessAutomaticMode ? NO_OVERRIDE : brightnessLevel)];
    // Without the mode, the list contains false, which is skipped. Each call has its own catch, so
    // one failure does not affect the others.
    for (const call of calls) if (call) call.catch(ignoreError);
  }

  /**
   * Writes all four values together, so after the first choice the other three also come from the
   * storage instead of the settings. Listeners are called without waiting for the save.
   */
  private keep(): void {
    const stored: StoredTheme = {
      theme: this.theme,
      size: this.fontSize,
      brightness: this.brightnessLevel,
      brightnessAutomaticMode: this.brightnessAutomaticMode,
    };
    this.model.savePersistantData('theme', JSON.stringify(stored)).catch(ignoreError);
    this.notify();
  }

  private notify(): void {
    this.changed.dispatch(this.theme, this.fontSize, this.brightnessLevel, this.brightnessAutomaticMode);
  }
}

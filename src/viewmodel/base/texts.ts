import mustache from 'mustache';
import { moment, parseDateTime } from '../../core/date';
import type { BaseVm } from '../baseVm';

type RenderSection = (text: string) => string;

const toDateTime = (value: string) =>
  Number.isNaN(Number(value)) ? parseDateTime(value) : moment(Number(value));

/** Formats a time. The text contains the time and its format: "2024-05-01T10:00|DD.MM." */
function formatDateTime(text: string): string {
  const separator = text.indexOf('|');
  if (separator < 0) return text;
  const [value, format] = [text.slice(0, separator), text.slice(separator + 1)];
  return value && format ? toDateTime(value).format(format) : '';
}

/** Translations, text templates and speech. */
export const texts = {
  /** Returns the translation of a key. A text that is no key is returned unchanged. */
  i18nTranslate(key?: string | null, options?: Record<string, unknown>): string {
    return key ? this.languageModule.translate(key, options) : '';
  },

  i18nTranslateDom(element: Element): void {
    this.languageModule.translateDOMElement(element);
  },

  /**
   * Fills a text template of the settings. It can use the given data and two sections: `i18n` around a translation key,
   * and `formatDateTime` around a time, "|" and a format.
   *
   * @param kind only "mustache" is supported
   */
  async renderTemplate(name: string, kind: string, data?: object): Promise<string> {
    const template = kind === 'mustache' && this.mdTemplates.getTemplate(name);
    if (!template) return '';
    const section =
      (convert: (text: string) => string) => () => (text: string, renderSection: RenderSection) =>
        convert(renderSection(text));
    return mustache.render(template, {
      ...data,
      i18n: section((key) => this.i18nTranslate(key)),
      formatDateTime: section(formatDateTime),
    });
  },

  /** Resolves when the text was spoken, or at once if the device cannot speak. */
  async speak(text: string): Promise<void> {
    if (this.tts.isAvailable()) await this.tts.speak({ text, language: this.languageModule.getLocale() });
  },

  /** Starts or stops the speech recognition. The callback gets each text that is recognised. */
  async speechRecognition(isOn: boolean, callback?: (text: string) => unknown): Promise<void> {
    if (!isOn) {
      this.speechToTextPending = false;
      this.speechToTextCb = undefined;
      await this.speechToText.stopRecognition();
      return;
    }
    this.speechToTextCb = callback;
    await this._requestPermission('microphone');
    // While the driver was asked for the permission, the recognition may have been stopped.
    if (this.speechToTextCb !== callback) return;
    await this.speechToText.startRecognition();
    this.speechToTextPending = true;
  },

  _onSpeechRecognized(text: string): void {
    if (this.speechToTextPending) this.speechToTextCb?.(text);
  },
} satisfies ThisType<BaseVm>;

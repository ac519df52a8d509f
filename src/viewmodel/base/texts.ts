import mustache from 'mustache';
import { moment, parseDateTime } from '../../core/date';
import type { BaseVm } from '../baseVm';

type RenderSection = (text: string) => string;

const toDateTime = (value: string) =>
  Number.isNaN(Number(value)) ? parseDateTime(value) : moment(Number(value));

/** "2024-05-01T10:00|DD.MM." */
function formatDateTime(text: string): string {
  const separator = text.indexOf('|');
  if (separator < 0) return text;
  const [value, format] = [text.slice(0, separator), text.slice(separator + 1)];
  return value && format ? toDateTime(value).format(format) : '';
}

/** What the driver reads and hears, in his language. */
export const texts = {
  /** The text of a key; what is no key comes back as it is. */
  i18nTranslate(key?: string | null, options?: Record<string, unknown>): string {
    return key ? this.languageModule.translate(key, options) : '';
  },

  i18nTranslateDom(element: Element): void {
    this.languageModule.translateDOMElement(element);
  },

  /**
   * Fills a text template of the settings. Besides the data it can use the sections `i18n`, around a key, and
   * `formatDateTime`, around a time, "|" and a format.
   *
   * @param kind "mustache" is the only one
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

  /** Completes when the text was spoken, where the device can speak. */
  async speak(text: string): Promise<void> {
    if (this.tts.isAvailable()) await this.tts.speak({ text, language: this.languageModule.getLocale() });
  },

  /** Each text that is understood goes to the callback, until the recognition is stopped. */
  async speechRecognition(isOn: boolean, callback?: (text: string) => unknown): Promise<void> {
    if (!isOn) {
      this.speechToTextPending = false;
      this.speechToTextCb = undefined;
      await this.speechToText.stopRecognition();
      return;
    }
    this.speechToTextCb = callback;
    await this._requestPermission('microphone');
    // Nobody may be listening any more when the driver has answered.
    if (this.speechToTextCb !== callback) return;
    await this.speechToText.startRecognition();
    this.speechToTextPending = true;
  },

  _onSpeechRecognized(text: string): void {
    if (this.speechToTextPending) this.speechToTextCb?.(text);
  },
} satisfies ThisType<BaseVm>;

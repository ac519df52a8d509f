import type { PluginFactory } from '../bridge';

/** Speaks texts with the web view. `speak` resolves when the whole text has been spoken. */
export const textToSpeech: PluginFactory = () => ({
  speak: ({ text, lang }: { text: string; lang?: string }) =>
    new Promise<void>((resolve, reject) => {
      const utterance = new SpeechSynthesisUtterance(text);
      if (lang) utterance.lang = lang;
      utterance.onend = () => resolve();
      utterance.onerror = (event) => reject(new Error(`Speech failed: ${event.error}`));
      speechSynthesis.speak(utterance);
    }),
});

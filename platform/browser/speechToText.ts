/*
 * Turns speech into `speechRecognized` events until the app stops it. `configure` sets the
 * language that the next `listen` uses, and `listen` resolves when the browser has started.
 * `current` holds the recognition that should be running: handlers compare themselves with it to
 * decide whether an end means a restart or a stop.
 */
import type { PluginFactory } from '../bridge';

interface SpeechRecognition {
  lang: string;
  continuous: boolean;
  onstart: () => void;
  onend: () => void;
  onerror: (event: { error: string }) => void;
  onresult: (event: SpeechRecognitionEvent) => void;
  start(): void;
  stop(): void;
}

type RecognitionClass = new () => SpeechRecognition;

const { SpeechRecognition, webkitSpeechRecognition } = window as {
  SpeechRecognition?: RecognitionClass;
  webkitSpeechRecognition?: RecognitionClass;
};
const Recognition = SpeechRecognition ?? webkitSpeechRecognition;

/** Speech recognition. Undefined in browsers that have none. */
export const speechToText: PluginFactory | undefined =
  Recognition &&
  ((emit) => {
    let language = '';
    /** The running recognition. */
    let current: SpeechRecognition | undefined;

    const listen = () =>
      new Promise<void>((resolve, reject) => {
        const recognition = new Recognition();
        current = recognition;
        recognition.lang = language;
        recognition.continuous = true;
        recognition.onstart = resolve;
        recognition.onresult = ({ results, resultIndex }) => {
          // Results before `resultIndex` were handled by earlier events. With three results and
          // index 2, only the third is looked at, and interim ones are skipped.
          for (const result of Array.from(results).slice(resultIndex))
            if (result.isFinal) emit('speechRecognized', { text: result[0].transcript.trim() });
        };
        recognition.onerror = ({ error }) => {
          // `current` stays set, so the end that follows starts a new recognition.
          if (error === 'no-speech') return;
          // Prevents the restart in `onend` and lets `startRecognition` work again.
          if (current === recognition) current = undefined;
          reject(new Error(`Speech recognition failed: ${error}`));
        };
        // Browsers stop after a silence, so the recognition is started again.
        recognition.onend = () => {
          if (current === recognition) listen().catch(() => undefined);
          else reject(new Error('Speech recognition was stopped'));
        };
        recognition.start();
      });

    return {
      configure(request: { language: string }) {
        language = request.language;
      },
      startRecognition: () => (current ? undefined : listen()),
      stopRecognition() {
        const stopped = current;
        // Must be cleared before `stop`, or `onend` would restart the recognition.
        current = undefined;
        stopped?.stop();
      },
    };
  });

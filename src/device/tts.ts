/*
 * Speaks texts through the plugin of the platform and logs how a request ended; initialize has to
 * supply the plugin first.
 */
import type { TextToSpeechPlugin } from '../../platform/plugins';
import { Service } from '../core/dependencyInjection';
import { requirePlugin, wrapPlugin } from './error';
import { createOutcomeLog } from './plugin';

const logOutcome = createOutcomeLog('device/tts');

@Service()
export class TextToSpeech {
  private plugin?: TextToSpeechPlugin;

  initialize(plugin?: TextToSpeechPlugin): void {
    this.plugin = wrapPlugin(plugin);
  }

  isAvailable(): boolean {
    return !!this.plugin;
  }

  /** @param request the language as a locale such as "de-DE" */
  speak(request: { text: string; language: string }): Promise<void> {
    // The log wraps the lookup of the plugin as well as the speaking, so a failure of either takes
    // the same path.
    return logOutcome(
      'speak',
      requirePlugin(this.plugin).then((plugin) => plugin.speak(request)),
      [],
      ['speak request successful', 'tts failed to speak'],
    );
  }
}

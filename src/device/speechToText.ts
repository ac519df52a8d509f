/*
 * Connects the app with the plugins for the keyboard and for speech recognition. In both classes,
 * initialize stores the wrapped plugin and turns its events into typed events of the class, while
 * operations go to the plugin and return promises. Without a plugin, initialize stops early and
 * later operations reject.
 */
import type { KeyboardPlugin, SpeechToTextPlugin } from '../../platform/plugins';
import { LanguageModule } from '../contracts/languageModule';
import { Container, Inject, Service } from '../core/dependencyInjection';
import { TypedEventEmitter } from '../core/events';
import { ignoreError } from '../core/ignoreError';
import { requirePlugin, wrapPlugin } from './error';
import { createOutcomeLog, delegateToPlugin, listenTo } from './plugin';

const logOutcome = createOutcomeLog('device/speechToText');

/**
 * Merges with the class of the same name and gives it the types of the methods that the static
 * block adds at run time. Both lists of names have to agree.
 */
export interface Keyboard extends Pick<KeyboardPlugin, 'onInputFocus' | 'setLanguage' | 'setSelector'> {}

/** The keyboard on the screen. */
@Service()
export class Keyboard {
  private readonly onVisibilityChangedEmitter = new TypedEventEmitter<boolean>();
  readonly onVisibilityChanged = this.onVisibilityChangedEmitter.event;

  private plugin?: KeyboardPlugin;
  private visible = false;

  readonly isVisible = () => this.visible;

  static {
    const operations = ['onInputFocus', 'setLanguage', 'setSelector'] as const;
    // The methods sit on the prototype, before any instance has a plugin, so the plugin is looked
    // up through a function.
    delegateToPlugin(Keyboard.prototype, operations, (keyboard) => keyboard.plugin);
  }

  initialize(entry?: KeyboardPlugin): void {
    this.plugin = wrapPlugin(entry);
    if (!this.plugin) return;
    const store = (visible: boolean) => () => {
      // Stored before emitting, so that a listener which calls isVisible gets the new value.
      this.visible = visible;
      this.onVisibilityChangedEmitter.emit(visible);
    };
    listenTo(this.plugin, { keyboardVisible: store(true), keyboardHidden: store(false) });
  }
}

/** Recognises what the driver says, in the language of the app. */
@Service()
export class SpeechToText {
  @Inject(() => LanguageModule) private readonly languageModule!: LanguageModule;

  private readonly onSpeechRecognizedEmitter = new TypedEventEmitter<string>();
  readonly onSpeechRecognized = this.onSpeechRecognizedEmitter.event;

  private plugin?: SpeechToTextPlugin;

  constructor() {
    Container.fillInjectionsOf(this);
  }

  initialize(entry?: SpeechToTextPlugin): void {
    this.plugin = wrapPlugin(entry);
    if (!this.plugin) return;
    listenTo(this.plugin, { speechRecognized: ({ text }) => this.onSpeechRecognizedEmitter.emit(text) });
    // The current language is sent at once, because the listener below hears of later changes
    // only.
    this.configure(this.languageModule.get());
    // The method is passed unbound, so the instance goes along for use as its this.
    this.languageModule.addListener(this.configure, this);
  }

  configure(language: string): void {
    const configuring = requirePlugin(this.plugin).then((plugin) => plugin.configure({ language }));
    // Callers get no promise, so a failure ends here after logging instead of becoming an
    // unhandled rejection.
    logOutcome('configure', configuring, [['language', language]]).catch(ignoreError);
  }

  startRecognition(): Promise<void> {
    return logOutcome(
      'startRecognition',
      requirePlugin(this.plugin).then((plugin) => plugin.startRecognition()),
    );
  }

  stopRecognition(): Promise<void> {
    return logOutcome(
      'stopRecognition',
      requirePlugin(this.plugin).then((plugin) => plugin.stopRecognition()),
    );
  }
}

/*
 * Drives SpeechToText and Keyboard through a test platform, which records the plugin calls and
 * emits plugin events on demand.
 */
import { expect, test, vi } from 'vitest';
import { createTestPlatform } from '../../platform/testing/plugins';
import { LanguageModule } from '../contracts/languageModule';
import { Container } from '../core/dependencyInjection';
import { Signal } from '../core/signal';
import { Keyboard, SpeechToText } from './speechToText';

test('speech is recognised in the language of the app', async () => {
  const languageChanged = new Signal<[string]>();
  // Provided before SpeechToText is created, because its constructor fills the injections from the
  // container.
  Container.provide(
    LanguageModule,
    () => ({ get: () => 'de', addListener: languageChanged.add }) as unknown as LanguageModule,
  );
  const { platform, plugins } = createTestPlatform({ SpeechToText: {} });
  const speech = new SpeechToText();
  const onSpeech = vi.fn();
  speech.onSpeechRecognized(onSpeech);
  speech.initialize(platform.speechToText);
  // The first configure call takes 'de' from get during initialize. This dispatch causes the
  // second one, with 'en', through the listener.
  languageChanged.dispatch('en');
  await speech.startRecognition();
  plugins.SpeechToText.emit('speechRecognized', { text: 'seven' });
  expect(plugins.SpeechToText.calls).toEqual([
    { operation: 'configure', args: { language: 'de' } },
    { operation: 'configure', args: { language: 'en' } },
    { operation: 'startRecognition' },
  ]);
  expect(onSpeech.mock.calls).toEqual([['seven']]);
});

test('the keyboard reports when it is shown and hidden', async () => {
  const { platform, plugins } = createTestPlatform({ Keyboard: {} });
  const keyboard = new Keyboard();
  keyboard.initialize(platform.keyboard);
  // Reading isVisible within the callback shows that the new state is stored before listeners are
  // told.
  const onChange = vi.fn(() => keyboard.isVisible());
  keyboard.onVisibilityChanged(onChange);
  // The repeated keyboardHidden is reported again, since events are passed on without comparing
  // them with the current state.
  for (const event of ['keyboardVisible', 'keyboardHidden', 'keyboardHidden']) plugins.Keyboard.emit(event);
  expect(onChange.mock.calls).toEqual([[true], [false], [false]]);
  expect(onChange.mock.results.map(({ value }) => value)).toEqual([true, false, false]);
  await expect(new Keyboard().setLanguage('de')).rejects.toThrow('Plugin not available');
});

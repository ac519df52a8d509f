/*
 * Tests the plugins for sounds, notifications and speech through `window.mox.platform`, the way
 * the app reaches them. Sounds are really played, whereas notifications and speech recognition are
 * replaced by small fakes that record their calls. The fakes are installed by a script that runs
 * before those of the page, so the plugins find them when they start. Each test collects its
 * results in the page and compares them in one go.
 */
import { core } from '../../src/settings/core';
import { expect, test } from './browserTest';

test('every sound in the settings exists and can be played', async ({ openApp }) => {
  const page = await openApp();
  // The browser plays no sounds before the first touch.
  await page.mouse.click(5, 5);
  // The set keeps a file that several sounds share from being played twice, and the filter skips
  // sources without a file.
  const files = new Set(
    Object.values(core.audio.sources).filter((source) => typeof source === 'string' && source),
  );
  // Without a fixed number, the test would also pass if no files were found. It has to be changed
  // together with the settings.
  expect(files.size).toBe(6);
  const played = await page.evaluate(
    (uris) =>
      Promise.all(
        uris.map(async (uri) => {
          const sound = await window.mox.platform.audio!.open(uri);
          // The listener is added before the sound starts, so that the end of a very short one is
          // not missed. A file that cannot be opened or played rejects the whole call.
          const end = new Promise<void>((resolve) => {
            sound.addListener('ended', resolve);
          });
          await sound.play();
          await end;
          await sound.close();
          return uri;
        }),
      ),
    [...files] as string[],
  );
  expect(played).toEqual([...files]);
});

test('a sound that was played once can be played again without a network', async ({ openApp }) => {
  const page = await openApp();
  await page.mouse.click(5, 5);
  const play = () =>
    page.evaluate(async () => {
      const sound = await window.mox.platform.audio!.open('media/popup.mp3');
      await sound.play({ loop: true });
      await sound.close();
      // Playing after `close` is meant to fail. The error becomes a text here, while a failure of
      // the lines above still rejects the call.
      return sound.play().then(() => 'played', String);
    });
  expect(await play()).toContain('The sound is closed');
  await page.route('**/*.mp3', (route) => route.abort());
  // Now that requests for sounds are aborted, this passes only if opening and playing work without
  // them.
  await play();
});

test('the volume of all sounds can be changed', async ({ openApp }) => {
  const page = await openApp();
  const volumes = await page.evaluate(async () => {
    const made: HTMLAudioElement[] = [];
    // The subclass remembers each element that is made, since the plugin does not hand them out.
    // It has to be in place before the sound is opened.
    window.Audio = class extends Audio {
      constructor(uri?: string) {
        super(uri);
        made.push(this);
      }
    } as typeof Audio;
    const audio = window.mox.platform.audio!;
    await audio.open('media/popup.mp3');
    const heard: unknown[] = [];
    // 50 is taken as it is, 101 raises the volume by a step of 10 and -1 lowers it by one, hence
    // 50, 60, 50, 40.
    for (const volume of [50, 101, -1, -1]) {
      await audio.setVolume({ stream: 'music', volume });
      // An element counts its volume from 0 to 1, and rounding removes the errors of the
      // fractions.
      heard.push(Math.round(made[0].volume * 100));
    }
    return [...heard, await audio.setVolume({ stream: 'ring', volume: 1 }).catch((error) => error.message)];
  });
  expect(volumes).toEqual([50, 60, 50, 40, 'Not available in a browser']);
});

test('the driver is asked for permission before a notification, which replaces the last one of its type', async ({
  openApp,
  page,
}) => {
  await page.addInitScript(() => {
    const log: string[] = [];
    class FakeNotification {
      static answer = 'denied';
      static async requestPermission() {
        log.push('asked');
        return FakeNotification.answer;
      }
      constructor(readonly title: string) {
        log.push(`shows ${title}`);
      }
      close() {
        log.push(`closes ${this.title}`);
      }
    }
    Object.assign(window, { Notification: FakeNotification, log });
  });
  await openApp();
  const log = await page.evaluate(async () => {
    const { log } = window as unknown as { log: string[] };
    const notification = window.mox.platform.notification!;
    const show = (title: string) => notification.showNotification({ type: 'ORDER', title, message: '' });
    // Forgets what the start of the app may have logged. The array must stay the same one, because
    // the fake writes to it.
    log.length = 0;
    await show('A').catch((error) => log.push(error.message));
    Object.assign(Notification, { answer: 'granted' });
    await show('B');
    await show('C');
    // Nothing of this type is shown, so this call must leave no trace in the log.
    await notification.cancelNotification({ type: 'MESSAGE' });
    await notification.cancelNotification({ type: 'ORDER' });
    return log;
  });
  // The first two rows belong to one call each. The last one covers the third notification, which
  // closes B before it appears, and the two cancellations.
  expect(log).toEqual([
    ...['asked', 'Notifications are not allowed'],
    ...['asked', 'shows B'],
    ...['asked', 'closes B', 'shows C', 'closes C'],
  ]);
});

test('speech recognition continues after a silence until it is stopped', async ({ openApp, page }) => {
  await page.addInitScript(() => {
    // Keeps each recognizer that was started, so its length tells how often recognition began.
    const started: object[] = [];
    class SpeechRecognition {
      onstart?: () => void;
      onend?: () => void;
      start() {
        started.push(this);
        setTimeout(() => this.onstart?.());
      }
      stop() {
        setTimeout(() => this.onend?.());
      }
    }
    Object.assign(window, { SpeechRecognition, started });
  });
  await openApp();
  const outcome = await page.evaluate(async () => {
    type Started = {
      lang: string;
      onresult(event: object): void;
      onend(): void;
      onerror(event: object): void;
    };
    const { started } = window as unknown as { started: Started[] };
    const speech = window.mox.platform.speechToText!;
    const texts: string[] = [];
    speech.addListener('speechRecognized', ({ text }) => texts.push(text));
    // The result at index 0 is an empty object and `resultIndex` is 1, so a plugin that read from
    // the beginning would find no transcript there.
    const say = (transcript: string, isFinal: boolean) =>
      started[started.length - 1].onresult({
        resultIndex: 1,
        results: [{}, Object.assign([{ transcript }], { isFinal })],
      });

    await speech.configure({ language: 'de' });
    await speech.startRecognition();
    // This text is not final and must not be reported. The next one is, without its leading space.
    say('sie', false);
    say(' sieben', true);
    started[0].onerror({ error: 'no-speech' });
    // The end after a silence must start a second recognizer at once, because the next text is
    // sent to the latest one.
    started[0].onend();
    say('acht', true);
    await speech.stopRecognition();
    // Gives the `onend` of the stopped recognizer time to run. If it caused another start, the
    // count below would be wrong.
    await new Promise((resolve) => setTimeout(resolve, 20));

    // Not awaited yet, because the refusal is only sent by the following lines. After it, the end
    // must not lead to a new start, so the count stays at three.
    const starting = speech.startRecognition().catch((error) => error.message);
    started[2].onerror({ error: 'not-allowed' });
    started[2].onend();
    return { texts, language: started[0].lang, starts: started.length, refused: await starting };
  });
  expect(outcome).toEqual({
    texts: ['sieben', 'acht'],
    language: 'de',
    starts: 3,
    refused: 'Speech recognition failed: not-allowed',
  });
});

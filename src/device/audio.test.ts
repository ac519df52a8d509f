import { expect, test, vi } from 'vitest';
import { type Answers, createTestPlatform } from '../../platform/testing/plugins';
import { AudioManager } from './audio';

function start(answers: Answers = {}) {
  let id = 0;
  const { platform, plugins } = createTestPlatform({ Audio: { open: () => ({ id: ++id }), ...answers } });
  const audio = new AudioManager();
  audio.initialize(platform.audio);
  const nextTurn = () => new Promise((resolve) => setTimeout(resolve));
  /** Returns the latest calls of the plugin, each with the id or address of its sound. */
  const takeCalls = async () => {
    await nextTurn();
    return plugins.Audio.calls.splice(0).map(({ operation, args }) => `${operation} ${args.id ?? args.uri}`);
  };
  const follow = async (playing: Promise<void>) => {
    const onEnd = vi.fn();
    playing.then(onEnd);
    await nextTurn();
    return onEnd;
  };
  return { audio, emit: plugins.Audio.emit, takeCalls, follow };
}

test('a sound that is played again replaces the first one, even while that is being opened', async () => {
  const { audio, takeCalls } = start();
  await Promise.all([audio.play('scanner', { wait: true }), audio.play('scanner')]);
  expect((await takeCalls()).sort()).toEqual([
    'close 1',
    'open media/scanner_ok.mp3',
    'open media/scanner_ok.mp3',
    'play 2',
  ]);
  await audio.play('scanner');
  expect((await takeCalls())[0]).toBe('close 2');
});

test('a caller can wait until a sound has ended or is stopped', async () => {
  const { audio, emit, takeCalls, follow } = start();
  const popup = await follow(audio.play('popup', { wait: true }));
  const alarm = await follow(audio.play('newmessage', { wait: true, loop: true }));
  expect([popup, alarm].map(({ mock }) => mock.calls.length)).toEqual([0, 0]);
  emit('ended', { id: 1 });
  expect([await follow(Promise.resolve()), popup, alarm].map(({ mock }) => mock.calls.length)).toEqual([
    1, 1, 0,
  ]);
  expect([audio.stop('newmessage'), audio.stop('newmessage'), audio.stop('popup')]).toEqual([
    true,
    false,
    false,
  ]);
  await follow(Promise.resolve());
  expect(alarm).toHaveBeenCalled();
  expect((await takeCalls()).slice(-2)).toEqual(['close 1', 'close 2']);
});

test('playing rejects if the sound, its output or the plugin is missing', async () => {
  const { audio } = start({
    play() {
      throw { message: 'no output' };
    },
  });
  await expect(audio.play('customer1')).rejects.toThrow('Sound not found');
  await expect(audio.play('popup')).rejects.toMatchObject({ name: 'PlatformError', message: 'no output' });
  await expect(new AudioManager().play('popup')).rejects.toThrow('Plugin not available');
});

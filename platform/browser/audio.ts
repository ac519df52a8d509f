/*
 * Keeps each audio element in one of two maps: by id while it is open, and by address after it was
 * closed, so that opening the address again reuses it. Every opening gets a new id, and using an
 * id after closing fails. One volume is shared by all open sounds and also given to those opened
 * later.
 */
import type { PluginFactory } from '../bridge';
import { throwUnavailable } from './unsupported';

const VOLUME_STEP = 0.1;

/** Plays sounds with audio elements. A sound that was played once can be played again without a network. */
export const audio: PluginFactory = (emit) => {
  const opened = new Map<number, HTMLAudioElement>();
  const idle = new Map<string, HTMLAudioElement>();
  let lastId = 0;
  let volume = 1;

  const find = ({ id }: { id: number }): HTMLAudioElement => {
    const sound = opened.get(id);
    if (!sound) throw new Error('The sound is closed');
    return sound;
  };
  const stop = (sound: HTMLAudioElement) => {
    sound.pause();
    sound.currentTime = 0;
  };

  return {
    open({ uri }: { uri: string }) {
      const sound = idle.get(uri) ?? new Audio(uri);
      // Without this, opening the same address twice would give two ids to one element, and
      // closing one would stop the other.
      idle.delete(uri);
      const id = ++lastId;
      opened.set(id, sound);
      sound.volume = volume;
      sound.onended = () => emit('ended', { id });
      return { id, duration: sound.duration };
    },
    play(request: { id: number; loop?: boolean }) {
      const sound = find(request);
      sound.loop = !!request.loop;
      return sound.play();
    },
    pause: (request: { id: number }) => find(request).pause(),
    stop: (request: { id: number }) => stop(find(request)),
    close(request: { id: number }) {
      const sound = find(request);
      opened.delete(request.id);
      stop(sound);
      // The attribute holds the address as passed to `open`, whereas `src` would return it
      // resolved. A failed element is dropped, so the next opening loads afresh.
      if (!sound.error) idle.set(sound.getAttribute('src')!, sound);
    },
    /** Sets the volume of all sounds, which belong to the stream "music". A page cannot change other volumes. */
    setVolume(request: { stream: string; volume: number }) {
      if (request.stream !== 'music') throwUnavailable();
      const steps: Record<number, number> = { 101: VOLUME_STEP, [-1]: -VOLUME_STEP };
      const step = steps[request.volume];
      // A request of 50 gives 0.5, while 101 at a volume of 0.95 gives 1.05, which is cut to 1.
      volume = Math.min(1, Math.max(0, step ? volume + step : request.volume / 100));
      for (const sound of opened.values()) sound.volume = volume;
    },
  };
};

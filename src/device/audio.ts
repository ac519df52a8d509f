import type { AudioHandle, AudioPlugin } from '../../platform/plugins';
import { Container, Inject, Service } from '../core/dependencyInjection';
import { ignoreError } from '../core/ignoreError';
import { PromiseHolder } from '../core/promiseHolder';
import { MdSettings } from '../masterData/mdSettings';
import { PlatformError, requirePlugin, wrapPlugin } from './error';

/** A sound that is being opened or played. */
interface Playback {
  /** Missing while the sound is being opened. */
  handle?: AudioHandle;
  end: PromiseHolder;
}

/** Plays the sounds that the settings name. */
@Service()
export class AudioManager {
  @Inject(() => MdSettings) private readonly mdSettings!: MdSettings;

  private plugin?: AudioPlugin;
  private readonly playing = new Map<string, Playback>();

  constructor() {
    Container.fillInjectionsOf(this);
  }

  initialize(plugin?: AudioPlugin): void {
    this.plugin = wrapPlugin(plugin);
  }

  /**
   * @param stream the kind of sounds whose volume is set, such as "music"
   * @param volume 1 to 100; 101 is one step up, -1 one step down
   * @param showUI shows the volume control of the system
   * @param playSound lets the driver hear the new volume
   */
  async setVolume(stream: string, volume: number, showUI?: boolean, playSound?: boolean): Promise<void> {
    await (await requirePlugin(this.plugin)).setVolume({ stream, volume, showUI, playSound });
  }

  /**
   * Resolves when the sound has started; with `wait`, when it has ended or was stopped. A sound replaces another one
   * that plays under the same name.
   */
  async play(name: string, { loop = false, wait = false } = {}): Promise<void> {
    const uri: unknown = this.mdSettings.getSettings('core.audio.sources')?.[name];
    if (typeof uri !== 'string' || !uri) throw new PlatformError('Sound not found');
    this.stop(name);
    const playback: Playback = { end: new PromiseHolder() };
    this.playing.set(name, playback);
    const isWanted = () => this.playing.get(name) === playback;
    try {
      const handle = wrapPlugin(await (await requirePlugin(this.plugin)).open(uri));
      playback.handle = handle;
      if (!isWanted()) return this.close(playback);
      await handle.addListener('ended', () => isWanted() && this.stop(name));
      await handle.play({ loop });
    } catch (error) {
      // A sound that was stopped before it began has not failed.
      if (!isWanted()) return;
      if (!playback.handle) this.stop(name);
      throw error;
    }
    if (wait) await playback.end.promise;
  }

  /** Returns whether there was a sound to stop. */
  stop(name: string): boolean {
    const playback = this.playing.get(name);
    if (!playback) return false;
    this.playing.delete(name);
    this.close(playback);
    return true;
  }

  private close({ handle, end }: Playback): void {
    handle?.close().catch(ignoreError);
    end.resolve();
  }
}

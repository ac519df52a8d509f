import type { ListenerHandle, PluginHandle } from './bridge';
import type { AudioHandle } from './plugins';

/**
 * An opened sound. The plugin sends the same event "ended" for all sounds, so each sound compares the id in the event
 * with its own id.
 */
export class OpenedSound implements AudioHandle {
  private listeners: ListenerHandle[] = [];

  constructor(
    private readonly plugin: PluginHandle,
    readonly id: number,
    readonly duration: number,
  ) {}

  play(options?: { loop?: boolean }): Promise<void> {
    return this.plugin.call('play', { id: this.id, loop: options?.loop });
  }

  pause(): Promise<void> {
    return this.plugin.call('pause', { id: this.id });
  }

  stop(): Promise<void> {
    return this.plugin.call('stop', { id: this.id });
  }

  async close(): Promise<void> {
    const listeners = this.listeners;
    this.listeners = [];
    for (const listener of listeners) listener.remove();
    return this.plugin.call('close', { id: this.id });
  }

  async addListener(_eventName: string, listener: () => void): Promise<ListenerHandle> {
    const handle = await this.plugin.addListener('ended', (event: { id: number }) => {
      if (event.id === this.id) listener();
    });
    this.listeners.push(handle);
    return handle;
  }
}

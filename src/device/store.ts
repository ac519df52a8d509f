import type { StorePlugin } from '../../platform/plugins';
import { Service } from '../core/dependencyInjection';
import { requirePlugin, wrapPlugin } from './error';

/** The store app, which on some devices provides the device number, the device's key and the settings. */
@Service()
export class Store {
  private plugin?: StorePlugin;

  initialize(plugin?: StorePlugin): void {
    this.plugin = wrapPlugin(plugin);
  }

  isAvailable(): boolean {
    return !!this.plugin;
  }

  async getDeviceNo(): Promise<string> {
    return (await requirePlugin(this.plugin)).getDeviceNo();
  }

  /** The device's signing key. */
  async getJWK(): Promise<JsonWebKey> {
    return (await requirePlugin(this.plugin)).getJWK();
  }

  async getSettings(): Promise<Record<string, unknown> | undefined> {
    return (await requirePlugin(this.plugin)).getSettings();
  }

  async setSettings(settings: object): Promise<void> {
    await (await requirePlugin(this.plugin)).setSettings(settings);
  }

  /** Lets the store app install a version of this app. */
  async startUpdate(version: string, force: boolean): Promise<void> {
    await (await requirePlugin(this.plugin)).startUpdate({ version, force });
  }
}

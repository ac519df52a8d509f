import { Container } from '../core/dependencyInjection';
import { MdSettings } from '../masterData/mdSettings';
import type { SettingsTree } from '../masterData/settingsTree';

/**
 * Fetches the configuration once without the back-end addresses of single networks, which may be what keeps the device
 * from its back-end.
 */
export async function fixConnection(backendUrl?: string): Promise<void> {
  const settings = Container.get(MdSettings);
  const configuration = settings.getSettings<SettingsTree>(undefined, true);
  const { backendCommunication = {}, ...core } = (configuration.core ?? {}) as Partial<SettingsTree>;
  const { wifi: _, ...general } = backendCommunication as SettingsTree;
  const connection = backendUrl ? { ...general, backendUrl } : general;
  settings.setTemporarySettings({ ...configuration, core: { ...core, backendCommunication: connection } });
  try {
    await settings.requestSettings();
  } finally {
    settings.revertTemporarySettings();
  }
}

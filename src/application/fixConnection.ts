import { Container } from '../core/dependencyInjection';
import { MdSettings } from '../masterData/mdSettings';
import type { SettingsTree } from '../masterData/settingsTree';

/**
 * Fetches the configuration without the special back-end addresses for single networks, because they may be the reason
 * why the device does not reach its back-end.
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

/*
 * Runs a measurement through the plugin and logs how it ends; until `initialize` has supplied a
 * plugin, `measure` rejects with a `PlatformError`.
 */
import type { DimensioningPlugin, OpaqueRecord } from '../../platform/plugins';
import { Service } from '../core/dependencyInjection';
import { requirePlugin, wrapPlugin } from './error';
import { createOutcomeLog } from './plugin';

const logOutcome = createOutcomeLog('device/dimensioning');

/** A device that measures parcels. */
@Service()
export class Dimensioning {
  private plugin?: DimensioningPlugin;

  initialize(plugin?: DimensioningPlugin): void {
    this.plugin = wrapPlugin(plugin);
  }

  /**
   * The check for the plugin is part of the logged promise, so a missing plugin is logged like a
   * failed measurement.
   */
  measure(): Promise<OpaqueRecord> {
    return logOutcome(
      'measure',
      requirePlugin(this.plugin).then((plugin) => plugin.measure()),
    );
  }
}

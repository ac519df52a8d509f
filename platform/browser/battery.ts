/*
 * Translates the browser's battery manager into state records, which are emitted on changes of
 * charging or level and returned on request. Both ways share one manager, requested when the
 * plugin is created.
 */
import type { PluginFactory } from '../bridge';
import type { BatteryState } from '../plugins';

interface BatteryManager extends EventTarget {
  charging: boolean;
  /** The charge, from 0 to 1. */
  level: number;
}

const { getBattery } = navigator as Navigator & { getBattery?(): Promise<BatteryManager> };

const toStatus = ({ charging, level }: BatteryManager): string => {
  if (!charging) return 'discharging';
  return level === 1 ? 'full' : 'charging';
};

const toState = (battery: BatteryManager): BatteryState => ({
  present: true,
  level: Math.round(battery.level * 100),
  status: toStatus(battery),
  plugged: battery.charging ? 'ac' : 'not-plugged',
  health: 'unknown',
  temperature: -1,
  voltage: -1,
});

/** The state of the battery. Undefined in browsers that do not report it. */
export const battery: PluginFactory | undefined =
  getBattery &&
  ((emit) => {
    // The method was taken off `navigator` above and would fail without it as `this`.
    const reading = getBattery.call(navigator);
    const follow = (battery: BatteryManager) => {
      for (const change of ['chargingchange', 'levelchange'])
        battery.addEventListener(change, () => emit('state', toState(battery)));
    };
    // Ignores a rejection only for the events; `getState` awaits the same promise and still
    // rejects.
    reading.then(follow, () => undefined);
    return { getState: async () => toState(await reading) };
  });

import type { BatteryPlugin, BatteryState } from '../../platform/plugins';
import { Service } from '../core/dependencyInjection';
import { TypedEventEmitter } from '../core/events';
import { ignoreError } from '../core/ignoreError';
import { wrapPlugin } from './error';
import { listenTo } from './plugin';

@Service()
export class Battery {
  private readonly onStateChangedEmitter = new TypedEventEmitter<BatteryState>();
  readonly onStateChanged = this.onStateChangedEmitter.event;

  private state: BatteryState = {
    present: false,
    level: -1,
    status: 'unknown',
    plugged: 'unknown',
    health: 'unknown',
    temperature: -1,
    voltage: -1,
  };

  async initialize(entry?: BatteryPlugin): Promise<void> {
    const plugin = wrapPlugin(entry);
    if (!plugin) return;
    const store = (state: BatteryState) => {
      this.state = state;
      this.onStateChangedEmitter.emit(state);
    };
    listenTo(plugin, { state: store });
    await plugin.getState().then(store).catch(ignoreError);
  }

  getState(): BatteryState {
    return this.state;
  }
}

import type { LocationFix, LocationPlugin, LocationState } from '../../platform/plugins';
import { Service } from '../core/dependencyInjection';
import { TypedEventEmitter } from '../core/events';
import { ignoreError } from '../core/ignoreError';
import { requirePlugin, wrapPlugin } from './error';
import { listenTo } from './plugin';

/** Reports the positions of the device, and the state of the receiver that measures them. */
@Service()
export class Location {
  private readonly onStateChangedEmitter = new TypedEventEmitter<LocationState>();
  readonly onStateChanged = this.onStateChangedEmitter.event;
  private readonly onLocationEmitter = new TypedEventEmitter<LocationFix>();
  readonly onLocation = this.onLocationEmitter.event;

  private plugin?: LocationPlugin;
  private state: LocationState = {
    providerState: 'unknown',
    enabledState: 'unknown',
    activityState: 'unknown',
    timeToFirstFix: -1,
  };

  async initialize(entry?: LocationPlugin): Promise<void> {
    const plugin = wrapPlugin(entry);
    this.plugin = plugin;
    if (!plugin) return;
    const store = (state: LocationState) => {
      this.state = state;
      this.onStateChangedEmitter.emit(state);
    };
    listenTo(plugin, { state: store, location: (fix) => this.onLocationEmitter.emit(fix) });
    await plugin.getState().then(store).catch(ignoreError);
  }

  getState(): LocationState {
    return this.state;
  }

  async start(powerSavingEnabled: boolean): Promise<void> {
    await (await requirePlugin(this.plugin)).start({ powerSavingEnabled });
  }

  async stop(): Promise<void> {
    await (await requirePlugin(this.plugin)).stop();
  }
}

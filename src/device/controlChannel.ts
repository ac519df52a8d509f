import type { ListenerHandle } from '../../platform/bridge';
import type {
  ControlChannelConfiguration,
  ControlChannelMessage,
  ControlChannelPlugin,
  ControlChannelState,
} from '../../platform/plugins';
import { deepEquals } from '../core/deepEquals';
import { Service } from '../core/dependencyInjection';
import { TypedEventEmitter } from '../core/events';
import { ignoreError } from '../core/ignoreError';
import { requirePlugin, wrapPlugin } from './error';
import { createOutcomeLog } from './plugin';

const logOutcome = createOutcomeLog('device/controlChannel', 'communication');

/** The connection over which the back-end pushes records. */
@Service()
export class ControlChannel {
  private readonly onStateChangedEmitter = new TypedEventEmitter();
  readonly onStateChanged = this.onStateChangedEmitter.event;
  private readonly onMessageReceivedEmitter = new TypedEventEmitter<ControlChannelMessage>();
  readonly onMessageReceived = this.onMessageReceivedEmitter.event;

  private plugin?: ControlChannelPlugin;
  private state: ControlChannelState = { state: 'disconnected', webSocketUrl: '', hostAddress: '' };
  private subscriptions: Promise<ListenerHandle>[] = [];

  /** "connected" while there is a connection. */
  readonly getState = () => this.state.state;
  readonly getWebSocketUrl = () => this.state.webSocketUrl;
  readonly getHostAddress = () => this.state.hostAddress;
  readonly isAvailable = () => !!this.plugin;

  initialize(plugin?: ControlChannelPlugin): void {
    this.plugin = wrapPlugin(plugin);
  }

  start(): void {
    if (!this.plugin) return;
    const follow = (state: ControlChannelState) => this.onStateEvent(state);
    this.subscriptions = [
      this.plugin.addListener('state', follow),
      this.plugin.addListener('message', (message) => this.onMessageReceivedEmitter.emit(message)),
    ];
    this.plugin.getState().then(follow).catch(ignoreError);
  }

  /** Stops the events, so that the app receives no more pushes. */
  stop(): void {
    for (const subscription of this.subscriptions.splice(0))
      subscription.then((handle) => handle.remove()).catch(ignoreError);
  }

  configure(configuration: ControlChannelConfiguration): Promise<void> {
    const { servers, uniqueDeviceNo, deviceNo } = configuration;
    return logOutcome(
      'configure',
      requirePlugin(this.plugin).then((plugin) => plugin.configure(configuration)),
      [
        ['servers', JSON.stringify(servers)],
        ['uniqueDeviceNo', uniqueDeviceNo],
        ['deviceNo', deviceNo],
      ],
    );
  }

  private onStateEvent({ state, webSocketUrl, hostAddress }: ControlChannelState): void {
    const before = this.state;
    this.state = { state, webSocketUrl, hostAddress };
    if (!deepEquals(before, this.state)) this.onStateChangedEmitter.emit();
  }
}

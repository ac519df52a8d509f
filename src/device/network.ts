import type { NetworkPlugin } from '../../platform/plugins';
import { Container, Inject, Service } from '../core/dependencyInjection';
import { ignoreError } from '../core/ignoreError';
import { Signal } from '../core/signal';
import { wrapPlugin } from './error';
import { listenTo } from './plugin';
import { Reporting, ReportingLevel } from './reporting';

/** The connection as the web view reports it. Some web views leave out the type. */
interface NetworkInformation extends EventTarget {
  type?: string;
}

/** Returns undefined in tests that run without a web view. */
const getWebView = (): (Navigator & { connection?: NetworkInformation }) | undefined => globalThis.navigator;

const connectionTypes: Partial<Record<string, string>> = {
  ethernet: 'ethernet',
  wifi: 'wifi',
  cellular: 'wwan',
  '2g': 'wwan',
  '3g': 'wwan',
  '4g': 'wwan',
  vpn: 'vpn',
  bluetooth: 'bluetooth',
};

/** Reports whether the device is online, and by which kind of connection. Without the plugin, the web view is asked. */
@Service()
export class Network {
  readonly CONNECTION_TYPE_NONE = 'none';
  readonly CONNECTION_TYPE_ETHERNET = 'ethernet';
  readonly CONNECTION_TYPE_WIFI = 'wifi';
  readonly CONNECTION_TYPE_WWAN = 'wwan';
  readonly CONNECTION_TYPE_BLUETOOTH = 'bluetooth';
  readonly CONNECTION_TYPE_VPN = 'vpn';
  readonly CONNECTION_TYPE_UNKNOWN = 'unknown';

  @Inject(() => Reporting) private readonly reporting!: Reporting;

  private plugin?: NetworkPlugin;
  private pluginType = 'unknown';
  private readonly changed = new Signal<[isOnline: boolean]>();
  private signalled?: { isOnline: boolean; type: string };

  /** Listeners get the online flag whenever this flag or the kind of connection has changed. */
  readonly addListener = this.changed.add;
  readonly removeListener = this.changed.remove;

  constructor() {
    Container.fillInjectionsOf(this);
  }

  async initialize(plugin?: NetworkPlugin): Promise<void> {
    this.plugin = wrapPlugin(plugin);
    const signalChange = () => this.signalChange();
    globalThis.addEventListener?.('offline', signalChange);
    globalThis.addEventListener?.('online', signalChange);
    getWebView()?.connection?.addEventListener('change', signalChange);
    if (!this.plugin) return;
    const storeType = (type: string) => {
      this.pluginType = type;
      this.signalChange();
    };
    listenTo(this.plugin, { type: ({ type }) => storeType(type) });
    await this.plugin.getType().then(storeType).catch(ignoreError);
  }

  isOnline(): boolean {
    const type = this.getReportedType();
    return type ? type !== 'none' : (getWebView()?.onLine ?? true);
  }

  /** Returns one of the connection types above. */
  getConnectionType(): string {
    const type = this.getReportedType();
    return type ? (connectionTypes[type] ?? this.CONNECTION_TYPE_UNKNOWN) : this.getTypeByOnlineFlag();
  }

  /** Returns the type as the platform calls it, or "none" if the device is offline. */
  getConnectionTypeString(): string {
    return this.getReportedType() || this.getTypeByOnlineFlag();
  }

  private getReportedType(): string | undefined {
    return this.plugin ? this.pluginType : getWebView()?.connection?.type;
  }

  private getTypeByOnlineFlag(): string {
    const isOnline = getWebView()?.onLine;
    if (isOnline === undefined) return this.CONNECTION_TYPE_UNKNOWN;
    return isOnline ? this.CONNECTION_TYPE_WWAN : this.CONNECTION_TYPE_NONE;
  }

  private signalChange(): void {
    const isOnline = this.isOnline();
    const type = this.getConnectionTypeString();
    if (this.signalled?.isOnline === isOnline && this.signalled.type === type) return;
    this.signalled = { isOnline, type };
    this.reporting.report(
      ReportingLevel.NORMAL,
      ['communication', 'monitoring'],
      'device/network',
      '_signalChange',
      'network online state changed',
      [
        ['online', isOnline],
        ['network name', type],
      ],
    );
    this.changed.dispatch(isOnline);
  }
}

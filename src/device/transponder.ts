/*
 * Keeps the last known data of the USB transponder and tells the log and listeners when they
 * change. The data come in two ways, by one read during initialize and by the plugin's "info"
 * events, and both end in onInfoEvent, which drops repeats. Listeners have to subscribe before
 * initialize to hear of the first data.
 */
import type { TransponderInfo, TransponderPlugin } from '../../platform/plugins';
import { deepEquals } from '../core/deepEquals';
import { Container, Inject, Service } from '../core/dependencyInjection';
import { TypedEventEmitter } from '../core/events';
import { ignoreError } from '../core/ignoreError';
import { wrapPlugin } from './error';
import { delegateToPlugin, listenTo } from './plugin';
import { Reporting, ReportingLevel } from './reporting';

export interface Transponder extends Pick<TransponderPlugin, 'setPowerEnabled'> {}

/** The transponder at the USB port. */
@Service()
export class Transponder {
  @Inject(() => Reporting) private readonly reporting!: Reporting;

  private readonly onInfoChangedEmitter = new TypedEventEmitter<TransponderInfo>();
  readonly onInfoChanged = this.onInfoChangedEmitter.event;

  private plugin?: TransponderPlugin;
  private info: TransponderInfo = {
    deviceName: '',
    vendorId: -1,
    productId: -1,
    manufacturerName: '',
    productName: '',
    serialNumber: '',
  };

  /** The serial number is empty while there is no transponder. */
  readonly getInfo = () => this.info;

  static {
    // Runs before an instance exists, so the plugin is looked up through a function.
    delegateToPlugin(Transponder.prototype, ['setPowerEnabled'], (transponder) => transponder.plugin);
  }

  constructor() {
    Container.fillInjectionsOf(this);
  }

  async initialize(entry?: TransponderPlugin): Promise<void> {
    const plugin = wrapPlugin(entry);
    this.plugin = plugin;
    if (!plugin) return;
    const onInfo = (info: TransponderInfo) => this.onInfoEvent(info);
    // Listening starts before the read, so that a change during the read is not missed.
    listenTo(plugin, { info: onInfo });
    await plugin.getInfo().then(onInfo).catch(ignoreError);
  }

  private onInfoEvent(info: TransponderInfo): void {
    if (deepEquals(info, this.info)) return;
    // Stored before the event, because listeners may call getInfo and must get the new data.
    this.info = info;
    const { deviceName, vendorId, productId, manufacturerName, productName, serialNumber } = info;
    this.reporting.report(
      ReportingLevel.NORMAL,
      'monitoring',
      'device/transponder',
      'onInfoEvent',
      'USB transponder changed',
      Object.entries({ deviceName, vendorId, productId, manufacturerName, productName, serialNumber }),
    );
    this.onInfoChangedEmitter.emit(info);
  }
}

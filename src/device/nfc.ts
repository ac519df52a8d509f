import type { NfcPlugin, NfcReading } from '../../platform/plugins';
import { Container, Inject, Service } from '../core/dependencyInjection';
import { ignoreError } from '../core/ignoreError';
import { requirePlugin, wrapPlugin } from './error';
import { createOutcomeLog, listenTo } from './plugin';
import { Reporting, ReportingLevel } from './reporting';

type ReadCallback = (reading: NfcReading) => unknown;

const logOutcome = createOutcomeLog('device/nfc');

/** Reads cards and tags that are held to the device, and lets the device act as a card. */
@Service()
export class NFC {
  @Inject(() => Reporting) private readonly reporting!: Reporting;

  private plugin?: NfcPlugin;
  private readCallback?: ReadCallback;

  constructor() {
    Container.fillInjectionsOf(this);
  }

  initialize(entry?: NfcPlugin): void {
    const plugin = wrapPlugin(entry);
    this.plugin = plugin;
    if (!plugin) return;
    listenTo(plugin, { read: (reading) => this.onRead(reading) });
    // If the app was killed, the reader may still be on, and the device may still act as a card.
    plugin.disableReader().catch(ignoreError);
    plugin.disableHCE().catch(ignoreError);
  }

  isAvailable(): boolean {
    return !!this.plugin;
  }

  /** Switches the reader on. The callback gets everything that is read until the reader is switched off. */
  async enableReader(options: { type: string }, callback: ReadCallback): Promise<void> {
    this.readCallback = callback;
    const enabling = requirePlugin(this.plugin).then((plugin) => plugin.enableReader({ ...options }));
    try {
      await logOutcome('enableReader', enabling, [['type', options.type]]);
    } catch (error) {
      if (this.readCallback === callback) this.readCallback = undefined;
      throw error;
    }
  }

  disableReader(): Promise<void> {
    this.readCallback = undefined;
    return logOutcome(
      'disableReader',
      requirePlugin(this.plugin).then((plugin) => plugin.disableReader()),
    );
  }

  /** Lets the device act as a card with this data. */
  enableHCE(options: { type: string; data: unknown }): Promise<void> {
    const { type, data } = options;
    const enabling = requirePlugin(this.plugin).then((plugin) => plugin.enableHCE(options));
    return logOutcome('enableHCE', enabling, Object.entries({ type, data }));
  }

  disableHCE(): Promise<void> {
    return logOutcome(
      'disableHCE',
      requirePlugin(this.plugin).then((plugin) => plugin.disableHCE()),
    );
  }

  private onRead(reading: NfcReading): void {
    const { type, id, data } = reading;
    this.reporting.report(
      ReportingLevel.NORMAL,
      'software',
      'device/nfc',
      'initialize',
      'Received NFC result',
      Object.entries({ type, id, data }),
    );
    this.readCallback?.(reading);
  }
}

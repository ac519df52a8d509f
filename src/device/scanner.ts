import type { Scan, ScannerPlugin } from '../../platform/plugins';
import { Container, Inject, Service } from '../core/dependencyInjection';
import { ignoreError } from '../core/ignoreError';
import { Signal } from '../core/signal';
import { MdSettings } from '../masterData/mdSettings';
import { Device } from './device';
import { PlatformError, requirePlugin, wrapPlugin } from './error';
import type { LogValue } from './logRecord';
import { listenTo } from './plugin';
import { Reporting, type ReportingLevel } from './reporting';
import { ScannerEngine } from './scannerEngine';

/**
 * Milliseconds that the app waits after it was resumed before it opens the engine, because the engine may start by
 * itself.
 */
const PAUSE_AFTER_RESUME = 2000;

/**
 * Reads barcodes with the scanner engine of the device or with its camera. Only one screen at a time gets the scans.
 */
@Service()
export class Scanner {
  @Inject(() => Reporting) private readonly reporting!: Reporting;
  @Inject(() => MdSettings) private readonly mdSettings!: MdSettings;
  @Inject(() => Device) private readonly device!: Device;

  private readonly readyStatus = new Signal<[isReady: boolean]>();
  readonly addScannerReadyStatusListener = this.readyStatus.add;
  readonly removeScannerReadyStatusListener = this.readyStatus.remove;

  private plugin?: ScannerPlugin;
  private engine?: ScannerEngine;
  private libraryVersion = '';
  private isSupported = false;
  private scanCallback?: (scan: Scan) => void;

  readonly getLibraryVersion = () => this.libraryVersion;
  /** Whether the device has a scanner engine. */
  readonly isAvailable = () => this.isSupported;
  /** Whether the engine can scan. */
  readonly isReady = () => this.isSupported && !!this.engine?.isReady && this.engine.isOpen;

  constructor() {
    Container.fillInjectionsOf(this);
  }

  async initialize(entry?: ScannerPlugin): Promise<void> {
    const plugin = wrapPlugin(entry);
    this.plugin = plugin;
    if (!plugin) return;
    const engine = new ScannerEngine(plugin, this.reporting, () => this.readyStatus.dispatch(this.isReady()));
    engine.isWantedEnabled = !!this.scanCallback;
    this.engine = engine;
    this.device.addOnResumeListener(this.onResume, this);
    this.report(this.reporting.LEVEL_NORMAL, 'initialize', 'initializing scanner ..');
    const followEngine = () => {
      if (this.isSupported && engine.isReady) this.resumeEngine('configure', 'open');
    };
    listenTo(plugin, {
      scan: (scan) => this.onScanDone(scan),
      providerReady: () => {
        engine.isReady = true;
        followEngine();
      },
    });
    this.mdSettings.addListener(this.readSettings, this);
    this.readSettings();
    const reading = [
      plugin.getLibVersion().then((version) => {
        this.libraryVersion = version;
      }),
      plugin.isSupported().then((isSupported) => {
        this.isSupported = isSupported;
        followEngine();
      }),
      plugin.isReady().then((isReady) => {
        // The event `providerReady` may arrive before this answer. The answer is then out of date, and must not set
        // `isReady` to false.
        engine.isReady ||= isReady;
        followEngine();
      }),
    ];
    await Promise.all(reading.map((read) => read.catch(ignoreError)));
  }

  /** Passes all scans to this callback from now on. An earlier callback gets no more scans. */
  enable<Parameters>(
    callback: (scan: Scan, parameters: Parameters) => unknown,
    context?: unknown,
    parameters?: Parameters,
  ): void {
    this.setReceiver((scan) => callback.call(context, scan, parameters as Parameters));
  }

  disable(): void {
    this.setReceiver(undefined);
  }

  /** Sets whether the engine continues to scan after each barcode. */
  setMultiBarcodeEnabled(isMultiBarcode: boolean): void {
    if (!this.engine) return;
    this.engine.wanted = { ...this.engine.wanted, isMultiBarcode };
    this.resumeEngine('configure');
  }

  async startScanning(): Promise<void> {
    const plugin = this.requireEnabled();
    this.report(this.reporting.LEVEL_VERBOSE, 'startScanning', 'start scanning');
    await plugin.startScanning();
  }

  async stopScanning(): Promise<void> {
    const plugin = this.requireEnabled();
    this.report(this.reporting.LEVEL_VERBOSE, 'stopScanning', 'stop scanning');
    await plugin.stopScanning();
  }

  /** Scans with the camera. The callback of `enable` gets these scans, too. */
  async startCameraScanner(options: Parameters<ScannerPlugin['startCameraScanner']>[0]): Promise<void> {
    await (await requirePlugin(this.plugin)).startCameraScanner(options);
  }

  /** Handles a scan. Tests call this to simulate one. */
  onScanDone(scan: Scan): void {
    const data = scan.data.split('\0').join('\\x00');
    this.report(this.reporting.LEVEL_VERBOSE, 'onScanDone', `scan result: ${data}`, [
      ['type', scan.type],
      ['data', data],
    ]);
    this.scanCallback?.(scan);
  }

  private setReceiver(scanCallback?: (scan: Scan) => void): void {
    this.scanCallback = scanCallback;
    if (!this.engine) return;
    this.engine.isWantedEnabled = !!scanCallback;
    this.resumeEngine('enable');
  }

  private readSettings(): void {
    if (!this.engine) return;
    const config =
      this.mdSettings.getSettings<Record<string, unknown>>('hardware.config.scanner.config') ?? {};
    const audioFeedbackMode = this.mdSettings.getSettings('core.scanner.audio.feedbackmode') ?? 0;
    this.engine.wanted = { ...this.engine.wanted, audioFeedbackMode, config };
    this.resumeEngine('configure');
  }

  private onResume(): void {
    if (!this.engine?.isReady || this.engine.isOpen) return;
    setTimeout(() => this.resumeEngine('configure', 'open'), PAUSE_AFTER_RESUME);
  }

  private resumeEngine(...steps: Parameters<ScannerEngine['resume']>): void {
    this.engine?.resume(...steps).catch(ignoreError);
  }

  private requireEnabled(): ScannerPlugin {
    if (!this.plugin || !this.engine?.isEnabled) throw new PlatformError('Scanner is not enabled');
    return this.plugin;
  }

  private report(level: ReportingLevel, functionName: string, text: string, values?: LogValue[]): void {
    this.reporting.report(level, 'scanner', 'device/scanner', functionName, text, values);
  }
}

/*
 * Offers printing through the plugin and passes on the plugin's `state` events as changes of a
 * print job.
 */
import type { OpaqueRecord, PrinterPlugin } from '../../platform/plugins';
import { Service } from '../core/dependencyInjection';
import { TypedEventEmitter } from '../core/events';
import { wrapPlugin } from './error';
import { delegateToPlugin, listenTo } from './plugin';

/**
 * Merges with the class below and gives `print` its type; the static block adds the function.
 */
export interface Printer extends Pick<PrinterPlugin, 'print'> {}

@Service()
export class Printer {
  private readonly onJobStateChangedEmitter = new TypedEventEmitter<OpaqueRecord>();
  readonly onJobStateChanged = this.onJobStateChangedEmitter.event;

  private plugin?: PrinterPlugin;

  /**
   * Runs once, for the prototype. The plugin is looked up at each call, so `print` rejects until
   * `initialize` has stored one.
   */
  static {
    delegateToPlugin(Printer.prototype, ['print'], (printer) => printer.plugin);
  }

  initialize(entry?: PrinterPlugin): void {
    this.plugin = wrapPlugin(entry);
    if (this.plugin) listenTo(this.plugin, { state: (job) => this.onJobStateChangedEmitter.emit(job) });
  }
}

/*
 * Passes requests to open, write and close a serial port to the plugin, logs their outcomes, and
 * hands received data to the callback of the latest open call. The initialize method has to run
 * first, because it stores the wrapped plugin and registers the listeners. There is one callback
 * for the whole service, not one for each device name.
 */
import type { SerialPortPlugin } from '../../platform/plugins';
import { Container, Service } from '../core/dependencyInjection';
import { requirePlugin, wrapPlugin } from './error';
import type { LogValue } from './logRecord';
import { createOutcomeLog, listenTo } from './plugin';
import { Reporting, ReportingLevel } from './reporting';

const MODULE = 'device/serialPort';
const logOutcome = createOutcomeLog(MODULE, 'communication');

/** A serial line of the device. Data are Base64 texts. */
@Service()
export class SerialPort {
  private plugin?: SerialPortPlugin;
  private readCallback?: (data: string) => void;

  initialize(entry?: SerialPortPlugin): void {
    this.plugin = wrapPlugin(entry);
    if (!this.plugin) return;
    const report = (level: ReportingLevel, text: string, ...values: LogValue[]) =>
      Container.get(Reporting).report(level, 'software', MODULE, 'initialize', text, values);
    listenTo(this.plugin, {
      // The callback is looked up at each event, so listeners registered once also serve later
      // calls of open. While no callback is set, data are dropped.
      read: ({ data }) => this.readCallback?.(data),
      error: ({ deviceName, error }) =>
        report(
          ReportingLevel.CRITICAL,
          'A serialport error occurred',
          ['deviceName', deviceName],
          ['error', error],
        ),
      close: ({ deviceName }) =>
        report(ReportingLevel.NORMAL, 'The serialport was closed', ['deviceName', deviceName]),
    });
  }

  async open(
    deviceName: string,
    baudrate: number,
    dataBits: number,
    parity: unknown,
    stopBits: number,
    readCallback: (data: string) => void,
  ): Promise<void> {
    // Set before the plugin is called, so that data arriving before the opening promise settles
    // still reach the caller.
    this.readCallback = readCallback;
    const request = { deviceName, baudrate, dataBits, parity, stopBits };
    const opening = requirePlugin(this.plugin).then((plugin) => plugin.open(request));
    try {
      await logOutcome('open', opening, Object.entries(request));
    } catch (error) {
      this.readCallback = undefined;
      throw error;
    }
  }

  async write(deviceName: string, data: string): Promise<void> {
    const values: LogValue[] = [['deviceName', deviceName]];
    const writing = requirePlugin(this.plugin).then((plugin) => plugin.write({ deviceName, data }));
    await logOutcome('write', writing, values, [undefined, 'write failed']);
    const { VERBOSE } = ReportingLevel;
    Container.get(Reporting).report(VERBOSE, 'communication', MODULE, 'write', 'write successful', values);
  }

  close(deviceName: string): Promise<void> {
    // Cleared before the plugin is called, so data that arrive during closing are dropped. It
    // stays cleared even if closing fails.
    this.readCallback = undefined;
    const closing = requirePlugin(this.plugin).then((plugin) => plugin.close({ deviceName }));
    return logOutcome('close', closing, [['deviceName', deviceName]]);
  }
}

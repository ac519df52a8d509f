import { type DateTime, moment } from '../../core/date';
import { Container, Inject, Service } from '../../core/dependencyInjection';
import { PlatformError } from '../../core/errors';
import { ignoreError } from '../../core/ignoreError';
import { PromiseHolder } from '../../core/promiseHolder';
import { elapsedTime } from '../../core/time';
import { MdSettings } from '../../masterData/mdSettings';
import type { LogValue } from '../logRecord';
import { Reporting, ReportingLevel } from '../reporting';
import { SerialPort } from '../serialPort';
import { FrameReader, fromBase64, toBase64, writeFrame } from './scaleFrames';

export const ScaleCommand = {
  None: '',
  AlibiClear: 'ALIBI_CLEAR',
  DelTotal: 'DEL_TOTAL',
  Finish: 'FINISH',
  Rad2: 'RAD2',
  SetDatetime: 'SET_DATETIME',
  StdbyOff: 'STDBY_OFF',
  Storno: 'STORNO',
  Version: 'VERSION',
  VersionProtocol: 'VERSION_PROTOCOL',
  Zero: 'ZERO',
} as const;
export type ScaleCommand = (typeof ScaleCommand)[keyof typeof ScaleCommand];

/** How many times longer than other commands these may take. */
const timeoutFactors: Partial<Record<ScaleCommand, number>> = { ALIBI_CLEAR: 10, DEL_TOTAL: 2 };

/** The status that is shown if the scale does not answer. */
const SILENT = 'MOXOFL';
const STANDBY = 'S';

/** Gets the values that the scale shows. Their meaning depends on the scale. */
export type WeighingCallback = (
  status: string,
  value8: number,
  value0: number,
  value5: number,
  time: DateTime | undefined,
  value2: number,
  text: string,
) => void;

interface Pending extends PromiseHolder<string> {
  command: ScaleCommand;
  timer: ReturnType<typeof setTimeout>;
}

const readNumber = (field: string | undefined) => (field ? Number.parseFloat(field.replace(',', '.')) : 0);

/** The load scale of a wheel loader. It answers one command at a time: the others wait in line. */
@Service()
export class ShovelScale {
  @Inject(() => SerialPort) private readonly serialPort!: SerialPort;
  @Inject(() => MdSettings) private readonly mdSettings!: MdSettings;
  @Inject(() => Reporting) private readonly reporting!: Reporting;

  private readonly reader = new FrameReader();
  private deviceName = '/dev/ttyS0';
  private responseTimeout = 1500;
  private weighingInterval = 500;
  private deleteAlibiMemory = false;
  private isOpen = false;

  private pending?: Pending;
  private line: Promise<unknown> = Promise.resolve();

  private isWeighing = false;
  private weighingTimer?: ReturnType<typeof setInterval>;
  private weighingCallback?: WeighingCallback;
  private nextCommand: ScaleCommand = ScaleCommand.Rad2;
  private lastSent = 0;
  private lastStatus = '';

  /** Returns the frame of a command as a Base64 text. */
  static generateScaleMessage(command: ScaleCommand, parameter?: string): string {
    return toBase64(writeFrame(parameter ? `${command};${parameter}` : command));
  }

  constructor() {
    Container.fillInjectionsOf(this);
  }

  async open(): Promise<void> {
    const {
      deviceName = '/dev/ttyS0',
      baudrate = 19_200,
      dataBits = 8,
      parity = 0,
      stopBits = 1,
      responseTimeout = 1500,
      weighingInterval = 500,
      deleteAlibiMemory = false,
    } = this.mdSettings.getSettings('core.scale.shovelScale') ?? {};
    Object.assign(this, { deviceName, responseTimeout, weighingInterval, deleteAlibiMemory });
    this.reader.reset();
    const take = (data: string) => this.handleReceivedData(data);
    await this.serialPort.open(deviceName, baudrate, dataBits, parity, stopBits, take);
    this.isOpen = true;
  }

  async close(): Promise<void> {
    await this.serialPort.close(this.deviceName);
    this.isOpen = false;
  }

  /** Sends a command after all earlier ones have ended. Resolves with the scale's answer. */
  sendScaleCommand(command: ScaleCommand, parameter?: string): Promise<string> {
    const sending = this.line.then(() => this.send(command, parameter));
    this.line = sending.catch(ignoreError);
    return sending;
  }

  async prepareWeighing(): Promise<void> {
    const standby = await this.sendScaleCommand(ScaleCommand.StdbyOff);
    const version = await this.sendScaleCommand(ScaleCommand.Version);
    const versionProtocol = await this.sendScaleCommand(ScaleCommand.VersionProtocol);
    const time = moment().format('YYYYMMDDHHmmss');
    const timeCorrected = await this.sendScaleCommand(ScaleCommand.SetDatetime, time);
    const delTotal = await this.sendScaleCommand(ScaleCommand.DelTotal);
    const answers = { standby, version, versionProtocol, timeCorrected, time, delTotal };
    const values: LogValue[] = Object.entries(answers);
    if (this.deleteAlibiMemory)
      values.push(['alibiClear', await this.sendScaleCommand(ScaleCommand.AlibiClear)]);
    this.report(ReportingLevel.NORMAL, 'prepareWeighing', 'successful', ...values);
  }

  /** Begins to pass the values that the scale shows to the callback. Resolves after the first values. */
  async startWeighing(callback: WeighingCallback): Promise<void> {
    await this.line;
    if (!this.isOpen) {
      this.report(ReportingLevel.NORMAL, 'startWeighing', 'interface is not opened');
      throw new PlatformError('Interface is not opened');
    }
    this.stopTimer();
    this.nextCommand = ScaleCommand.Rad2;
    this.weighingCallback = callback;
    this.isWeighing = true;
    this.lastSent = elapsedTime();
    if (this.weighingInterval)
      this.weighingTimer = setInterval(() => this.weighingIntervalFunc(), this.weighingInterval);
    await this.sendScaleCommand(ScaleCommand.Rad2);
  }

  stopWeighing(): void {
    this.isWeighing = false;
    this.stopTimer();
  }

  async setZero(): Promise<void> {
    await this.sendScaleCommand(ScaleCommand.Zero);
  }

  async shovelStorno(): Promise<void> {
    await this.sendScaleCommand(ScaleCommand.Storno);
  }

  private async send(command: ScaleCommand, parameter?: string): Promise<string> {
    if (!this.isOpen) throw new PlatformError('Interface is not opened');
    const delay = this.responseTimeout * (timeoutFactors[command] ?? 1);
    const pending: Pending = Object.assign(new PromiseHolder<string>(), {
      command,
      timer: setTimeout(() => this.onResponseTimeout(pending), delay),
    });
    this.pending = pending;
    this.serialPort.write(this.deviceName, ShovelScale.generateScaleMessage(command, parameter)).then(
      () => {
        const text = parameter ? `${command};${parameter}` : command;
        this.report(ReportingLevel.BELOW_NORMAL, 'sendScaleCommand', text);
      },
      (error) => this.end(pending)?.reject(error),
    );
    return pending.promise;
  }

  /** Ends a command and returns it. Returns undefined if the command had ended before. */
  private end(pending: Pending | undefined): Pending | undefined {
    if (!pending || pending !== this.pending) return undefined;
    clearTimeout(pending.timer);
    this.pending = undefined;
    return pending;
  }

  private handleReceivedData(data: string): void {
    this.report(ReportingLevel.BELOW_NORMAL, 'handleReceivedData (Base64 encoded)', data);
    for (const byte of fromBase64(data)) {
      const received = this.reader.take(byte);
      if (!received) continue;
      if ('payload' in received) {
        this.evaluateScaleResponse(received.payload);
        continue;
      }
      const values: LogValue[] =
        'calculated' in received
          ? [
              ['calculated CRC16', received.calculated],
              ['received CRC16', received.received],
            ]
          : [];
      this.report(ReportingLevel.NORMAL, 'handleReceivedData', received.fault, ...values);
      if (values.length > 0) this.end(this.pending)?.reject(new PlatformError(received.fault));
    }
  }

  private evaluateScaleResponse(response: string): void {
    const ended = this.end(this.pending);
    const report = (level: ReportingLevel, text: string, command: string) =>
      this.report(level, 'evaluateScaleResponse', text, ['command', command], ['response', response]);
    if (!ended) {
      report(ReportingLevel.NORMAL, 'unexpected received response', '');
      return;
    }
    ended.resolve(response);
    if (ended.command !== ScaleCommand.Rad2) {
      report(ReportingLevel.NORMAL, 'successfully received response', ended.command);
      return;
    }
    const status = this.showValues(response);
    const isNews = status !== undefined && status !== this.lastStatus;
    this.lastStatus = status ?? this.lastStatus;
    const level = isNews ? ReportingLevel.NORMAL : ReportingLevel.BELOW_NORMAL;
    report(level, 'successfully received RAD2 response', '');
    this.weighingIntervalFunc();
  }

  /** Passes the values of an answer to the callback. Returns the status of the scale, if the answer has one. */
  private showValues(response: string): string | undefined {
    const fields = response.split(';');
    if (!this.weighingCallback || fields.length < 8) return undefined;
    const [value0, text = '', value2, , status = '', value5, date, time] = fields;
    if (status === STANDBY) this.nextCommand = ScaleCommand.StdbyOff;
    this.weighingCallback(
      status,
      readNumber(fields[8]),
      readNumber(value0),
      readNumber(value5),
      date === time ? undefined : moment(`${date}T${time}`),
      readNumber(value2),
      text,
    );
    return status;
  }

  private onResponseTimeout(pending: Pending): void {
    const ended = this.end(pending);
    if (!ended) return;
    const command: LogValue = ['pending command', ended.command];
    this.report(ReportingLevel.CRITICAL, 'onResponseTimeout', 'unexpected response timeout', command);
    this.weighingCallback?.(SILENT, 0, 0, 0, undefined, 0, '');
    this.reader.reset();
    ended.reject(new PlatformError('Response timeout'));
  }

  private weighingIntervalFunc(): void {
    if (!this.isOpen || !this.isWeighing) {
      this.stopWeighing();
      return;
    }
    const spacing = Math.max(5, this.weighingInterval - 5);
    if (this.pending || elapsedTime() - this.lastSent < spacing) return;
    this.lastSent = elapsedTime();
    const command = this.nextCommand;
    this.nextCommand = ScaleCommand.Rad2;
    this.sendScaleCommand(command).catch(ignoreError);
  }

  private stopTimer(): void {
    clearInterval(this.weighingTimer);
    this.weighingTimer = undefined;
  }

  private report(level: ReportingLevel, functionName: string, text: string, ...values: LogValue[]): void {
    this.reporting.report(level, 'communication', 'shovelScale', functionName, text, values);
  }
}

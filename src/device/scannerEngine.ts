import type { ScannerPlugin } from '../../platform/plugins';
import { deepEquals } from '../core/deepEquals';
import type { LogValue } from './logRecord';
import { type Reporting, ReportingLevel } from './reporting';

type Config = Record<string, unknown>;

/** How often a failing step is tried until `resume` allows new attempts. */
const ATTEMPTS = 5;

const oneShotProfile: Config = {
  scanning_mode: 1,
  instant_reporting_enable: 'false',
  TRIG_SCAN_MODE: 'oneShot',
  DEC_WINDOW_MODE: true,
};
const multiBarcodeProfile: Config = {
  scanning_mode: 3,
  instant_reporting_enable: 'true',
  TRIG_SCAN_MODE: 'continuous',
  DEC_WINDOW_MODE: false,
};

/** How the engine scans. */
interface Setup {
  audioFeedbackMode: number;
  config: Config;
  isMultiBarcode: boolean;
}

/** A call of the plugin that brings the engine closer to the wanted condition. */
interface Step {
  counter: 'configure' | 'open' | 'enable';
  /** For the log, such as "opening scanner". */
  text: string;
  values?: LogValue[];
  run(plugin: ScannerPlugin): Promise<void>;
  onEnd(isDone: boolean): void;
}

/**
 * Brings the scanner engine of the device into the wanted condition (configured, opened, enabled or disabled), one
 * step at a time.
 */
export class ScannerEngine {
  wanted: Setup = { audioFeedbackMode: 0, config: {}, isMultiBarcode: false };
  isWantedEnabled = false;
  /** Whether the engine accepts commands. */
  isReady = false;
  isOpen = false;
  isEnabled = false;
  private setup?: Setup;
  private isBusy = false;
  private readonly tries = { configure: 0, open: 0, enable: 0 };

  constructor(
    private readonly plugin: ScannerPlugin,
    private readonly reporting: Reporting,
    private readonly onOpenEnd: () => void,
  ) {}

  /**
   * Continues with the steps that are needed. The given steps get new attempts, because the engine or its wanted
   * condition has changed.
   */
  async resume(...counters: Step['counter'][]): Promise<void> {
    for (const counter of counters) this.tries[counter] = 0;
    if (!this.isReady || this.isBusy) return;
    this.isBusy = true;
    try {
      for (let step = this.findStep(); step; step = this.findStep()) await this.take(step);
    } finally {
      this.isBusy = false;
    }
  }

  private findStep(): Step | undefined {
    const needed = [this.findConfigureStep(), this.findOpenStep(), this.findEnableStep()];
    return needed.find((step) => step && this.tries[step.counter] < ATTEMPTS);
  }

  private async take({ counter, text, values = [], run, onEnd }: Step): Promise<void> {
    const report = (level: ReportingLevel, text: string, values: LogValue[] = []) =>
      this.reporting.report(level, 'scanner', 'device/scanner', 'checkState', text, values);
    report(ReportingLevel.VERBOSE, text, values);
    this.tries[counter] += 1;
    const error = await run(this.plugin).then(
      () => undefined,
      (error: Error) => error,
    );
    if (error) report(ReportingLevel.IMPORTANT, `${text} failed`, [...values, ['error', error]]);
    else report(ReportingLevel.NORMAL, `${text} succeeded`);
    onEnd(!error);
  }

  private findConfigureStep(): Step | undefined {
    const { setup, wanted } = this;
    const { audioFeedbackMode, config, isMultiBarcode } = wanted;
    const multiBarcode = isMultiBarcode ? multiBarcodeProfile : {};
    const onEnd = (isDone: boolean) => {
      if (isDone) this.setup = wanted;
    };
    if (setup?.audioFeedbackMode !== audioFeedbackMode || !deepEquals(setup.config, config))
      return {
        counter: 'configure',
        text: 'preparing scanner',
        values: [
          ['audioFeedbackMode', audioFeedbackMode],
          ['multiBarcodeState', isMultiBarcode],
        ],
        run: (plugin) => plugin.prepare({ audioFeedbackMode, config: { ...config, ...multiBarcode } }),
        onEnd,
      };
    if (setup.isMultiBarcode !== isMultiBarcode)
      return {
        counter: 'configure',
        text: 'modifying scanner parameters',
        values: [['multiBarcodeState', isMultiBarcode]],
        run: (plugin) => plugin.modifyProfile({ config: { ...oneShotProfile, ...config, ...multiBarcode } }),
        onEnd,
      };
    return undefined;
  }

  private findOpenStep(): Step | undefined {
    if (!this.setup || this.isOpen) return undefined;
    return {
      counter: 'open',
      text: 'opening scanner',
      run: (plugin) => plugin.open(),
      onEnd: (isDone) => {
        this.isOpen = isDone;
        this.onOpenEnd();
      },
    };
  }

  private findEnableStep(): Step | undefined {
    const enabled = this.isWantedEnabled;
    if (!this.isOpen || this.isEnabled === enabled) return undefined;
    return {
      counter: 'enable',
      text: enabled ? 'enabling scanner' : 'disabling scanner',
      run: (plugin) => (enabled ? plugin.enable() : plugin.disable()),
      // If the engine cannot be disabled, it still counts as disabled, because nobody gets its scans.
      onEnd: (isDone) => {
        this.isEnabled = enabled && isDone;
      },
    };
  }
}

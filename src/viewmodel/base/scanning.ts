import { isWriteableObservable, type Observable } from 'knockout';
import type { Scan } from '../../../platform/plugins';
import { PlatformError } from '../../core/errors';
import { ignoreError } from '../../core/ignoreError';
import { setObjectValueCheckKo } from '../../core/objectPath';
import { ViewStep } from '../../core/steps/viewStep';
import type { BaseVm } from '../baseVm';
import { runInBackground } from './runInBackground';

/** Options for the handling of a scan. */
export interface ScanParameters {
  /** The receiver of the scanned text: an observable, or a path in the view model. */
  setResult?: Observable<string> | string | false;
  /** The result that the current step gets, with the scan as additional information. */
  resolveStep?: unknown;
  playAudio?: boolean;
  vibration?: boolean;
  multiBarcode?: boolean;
  /**
   * Whether scans are kept while another step runs behind the page of this step. They are handled when this step is the
   * current one again.
   */
  viewQueue?: boolean;
  queue?: Scan[];
  /** The parameters that the step had before `enableScanner`. `disableScanner` restores them. */
  prevScanDoneParams?: ScanParameters;
}

type ScanTable = Record<string, ScanParameters | undefined>;

/** The only view model that gets scans at the moment. */
let owner: BaseVm | undefined;

/**
 * Enables the scanner for a module and handles its scans. All modules share one scanner. Scan parameters apply to a
 * step of the workflow, to a field while it has the focus, or to the next scan only.
 */
export const scanning = {
  /**
   * Enables the scanner until `disableScanner` is called, for example while a field has the focus. If the current step
   * has scan parameters, they are replaced meanwhile.
   */
  enableScanner(params: ScanParameters = {}): true {
    const replaced = this._getTopStepParams();
    if (replaced) {
      this._scannerEnabledForStepsParam[this.workflow.innerMostStep()] = {
        ...params,
        prevScanDoneParams: replaced,
      };
      this._checkScannerEnableForSteps();
    } else {
      this._takeScanner(params, params);
    }
    return true;
  },

  /** Undoes the last `enableScanner`. */
  disableScanner(): true {
    const replaced = this._getTopStepParams()?.prevScanDoneParams;
    if (replaced) {
      this._scannerEnabledForStepsParam[this.workflow.innerMostStep()] = replaced;
      this._checkScannerEnableForSteps();
    } else {
      this._releaseScanner();
    }
    return true;
  },

  addScannerEnableForWfSteps(table: ScanTable): true {
    Object.assign(this._scannerEnabledForStepsParam, table);
    this._checkScannerEnableForSteps();
    return true;
  },

  removeScannerEnableForWfSteps(steps: readonly string[] | object): true {
    for (const stepId of Array.isArray(steps) ? steps : Object.keys(steps))
      delete this._scannerEnabledForStepsParam[stepId];
    this._checkScannerEnableForSteps();
    return true;
  },

  removeAllScannerEnableForWfSteps(): true {
    return this.removeScannerEnableForWfSteps(this._scannerEnabledForStepsParam);
  },

  startScanning(): Promise<void> {
    return this.scanner.startScanning();
  },

  stopScanning(): Promise<void> {
    return this.scanner.stopScanning();
  },

  /**
   * Scans with the camera. The parameters apply to this scan only, and are dropped if the driver cancels it or it
   * fails.
   */
  startCameraScanner(params?: ScanParameters): true {
    if (params) {
      this._cameraScannerParams = params;
      if (owner !== this) this._takeScanner();
    }
    const scan = async () => {
      await this._requestPermission('camera');
      const { cameraScannerOrientation, cameraScannerTorch } = this.getSettings('core.scanner');
      const isFixed = ['landscape', 'portrait'].includes(cameraScannerOrientation);
      await this.scanner.startCameraScanner({
        orientation: isFixed ? cameraScannerOrientation : undefined,
        torchButton: true,
        torchEnabled: cameraScannerTorch,
      });
    };
    return runInBackground(
      scan().catch((error) => {
        if (this._cameraScannerParams === params) this._cameraScannerParams = undefined;
        throw error;
      }),
    );
  },

  /** Asks for a permission. A refusal is only reported, and the caller continues without the permission. */
  async _requestPermission(name: string): Promise<void> {
    try {
      if (!(await this.device.requestPermissions([name]))) throw new PlatformError(`No permission: ${name}`);
    } catch (error) {
      ignoreError(error);
    }
  },

  _getTopStepParams(): ScanParameters | undefined {
    return this.module.isTopModule()
      ? this._scannerEnabledForStepsParam[this.workflow.innerMostStep()]
      : undefined;
  },

  /**
   * Returns the scan parameters of the step whose page the driver sees, if these have `viewQueue`. Another step may be
   * running behind the page.
   */
  _findShownQueue(): ScanParameters | undefined {
    const [, params] =
      Object.entries(this._scannerEnabledForStepsParam).find(([stepId, params]) => {
        const step = params?.viewQueue && this.module.workflow.getStep(stepId);
        return step instanceof ViewStep && step.getView()?.isTopMost();
      }) ?? [];
    return params;
  },

  /** Enables or disables the scanner for the current step, and handles a scan that has waited for it. */
  _checkScannerEnableForSteps(): void {
    if (Object.keys(this._scannerEnabledForStepsParam).length === 0) return;
    const wanted = this._getTopStepParams() ?? this._findShownQueue();
    if (!wanted) {
      this._releaseScanner();
      return;
    }
    const current = this._scannerEnabledForStepsParam[this.workflow.innerMostStep()];
    const waiting = this.workflow.stepState() === 'executing' && current?.viewQueue && current.queue?.shift();
    if (waiting) this._handleScanResult(waiting, current);
    if (owner !== this) this._takeScanner(wanted);
  },

  /** @param scanParams passed to `_onScanDone` with every scan */
  _takeScanner({ multiBarcode }: ScanParameters = {}, scanParams?: ScanParameters): void {
    this.scanner.setMultiBarcodeEnabled(!!multiBarcode);
    this.scanner.enable(this._onScanDone, this, scanParams);
    owner = this;
  },

  _releaseScanner(): void {
    if (owner !== this) return;
    this.scanner.disable();
    owner = undefined;
  },

  _onScanDone(scan: Scan, ownParams?: ScanParameters): void {
    if (ownParams && !this.module.isTopModule()) return;
    let params = this._cameraScannerParams ?? ownParams;
    this._cameraScannerParams = undefined;
    if (!params && this.isModuleActive())
      params = this._scannerEnabledForStepsParam[this.workflow.innerMostStep()];
    const waiting = params ? undefined : this._findShownQueue();
    if (waiting) waiting.queue = [...(waiting.queue ?? []), scan];
    else this._handleScanResult(scan, params);
  },

  _handleScanResult(scan: Scan, params: ScanParameters = {}): void {
    const { setResult, resolveStep } = params;
    this.barcode(scan.data);
    if (params.playAudio && this.getSettings('core.scanner.audio.feedbackmode') === 1)
      runInBackground(this.playAudio('scanner'));
    if (params.vibration) this.deviceVibrate();

    if (resolveStep) {
      if (this.module.workflow.isCurrentStepResultAvailable(resolveStep)) this.module.step(resolveStep, scan);
    } else if (isWriteableObservable(setResult)) {
      setResult(scan.data);
    } else if (typeof setResult === 'string') {
      setObjectValueCheckKo(this, setResult, scan.data);
    } else if (document.activeElement && document.activeElement !== document.body) {
      const event = new CustomEvent('scandone', { bubbles: true, cancelable: true, detail: scan });
      document.activeElement.dispatchEvent(event);
    }
  },

  /** Handles the event "scandone" of the element with the focus. */
  setBarcodeByEvent(_data: unknown, event: CustomEvent<Scan>): void {
    this.barcode(event.detail.data);
  },

  /** Plays a sound and vibrates, for screens that handle scans themselves. Returns whether it did either. */
  playScannerSoundAndVibrate(sound: string): boolean {
    const { audio, vibration } = this.getSettings('core.scanner');
    const isHeard = audio.feedbackmode === 1 && this.playScanSound();
    const isFelt = vibration.duration > 0 && this.deviceScanVibration();
    if (isHeard) runInBackground(this.playAudio(sound));
    if (isFelt) this.deviceVibrate();
    return isHeard || isFelt;
  },

  deviceVibrate(): true {
    const { duration, amplitude } = this.getSettings('core.scanner.vibration');
    return this.device.vibrate(duration, amplitude);
  },
} satisfies ThisType<BaseVm>;

import { ignoreError } from '../../core/ignoreError';
import { ReportingLevel } from '../../device/reporting';
import type { Processing } from '../../model/data/task/processing';
import type { Model } from '../../model/model';
import type { GroupageVm } from '../groupageVm';

type Closing = (this: GroupageVm, processing: Processing) => Promise<void>;

/** A processing from before a restart. */
type Resumable = ReturnType<Model['getResumableProcessings']>[number];

const toProcessing = (given: Processing | Resumable): Processing =>
  'prcRef' in given ? given.prcRef : given;

/**
 * The driver's work is recorded in a processing, which is sent or undone as a whole. If another module has opened this
 * one, the processing is nested in the processing of that module.
 */
export const processings = {
  /** @param resumeData data with which the module can continue after a restart */
  async beginProcessing(
    preliminary = false,
    onlineScan = false,
    resumeData?: unknown,
    hostRefId?: string | null,
  ): Promise<void> {
    // Waits if a processing is already being ended, because it would otherwise be treated as forgotten.
    await this._closing?.catch(() => undefined);
    await this._endForgotten([this.processingRef, this.topProcessingRef]);
    const parent = this.parentProcessingRef;
    const given = this.resumeProcessingRef && toProcessing(this.resumeProcessingRef);
    this.resumeProcessingRef = undefined;
    // If the processing to resume is being ended, this waits for its end, and then begins a new one.
    for (const work of given?.promises ?? []) await work.catch(() => undefined);
    const resumed = given?.isValid() ? given : undefined;
    const processing =
      resumed ??
      (await this.model.beginProcessing(
        preliminary,
        onlineScan || !!parent?.isOnlineScan(),
        parent,
        parent?.noResume ? undefined : resumeData,
        hostRefId,
      ));
    if (!resumed && parent?.noResume) processing.noResume = true;
    this.topProcessingRef = undefined;
    this._useProcessing(processing);
    this.data.peek().processingRef = processing;
  },

  /**
   * Ends the open processing, and the one in which it is nested if that was begun by this module.
   *
   * @param followUp also sends preliminary statuses of the same tasks
   * @param notCurrent the tasks get their former statuses back, but the new ones are still sent
   * @param multiple other statuses of the same tasks are sent, too
   * @param options determine where and how the processing is sent
   * @param wait whether the call waits for the storage; by default, only the end of an outermost processing does
   */
  async endProcessing(
    followUp?: boolean,
    notCurrent?: boolean,
    multiple?: boolean,
    options?: Parameters<Model['endProcessing']>[4],
    wait?: boolean,
  ): Promise<void> {
    await this._closeProcessing(...(this.topProcessingRef ? [this._end] : []), (processing) =>
      this.model.endProcessing(processing, followUp, notCurrent, multiple, options, wait),
    );
    if (!this.parentProcessingRef) this._setAllMetaFlags('newlyCreated', false);
  },

  /** Stores the processing without sending it, until it is continued. */
  async pauseProcessing(): Promise<void> {
    this._getProcessing();
    await this._closeProcessing((processing) => this.model.pauseProcessing(processing));
  },

  /** Adds the paused statuses at these stops to the open processing. Returns the number of their tasks. */
  async continueProcessing(transactionRefIds: readonly string[]): Promise<number> {
    return this.model.continueProcessing(this._getProcessing(), transactionRefIds);
  },

  async abortProcessing(): Promise<void> {
    await this._closeProcessing(...(this.topProcessingRef ? [this._abort] : []), this._abort);
  },

  async disableResumeProcessing(): Promise<void> {
    await this.model.disableResumeProcessing(this._getProcessing());
  },

  /** Begins a processing that is nested in the processing of the module. */
  async beginChildProcessing(onlineScan = false): Promise<void> {
    if (this.topProcessingRef) await this._endForgotten([this.processingRef]);
    const parent = this.topProcessingRef ?? this.processingRef;
    const child = await this.model.beginProcessing(false, onlineScan || !!parent?.isOnlineScan(), parent);
    this.topProcessingRef = parent;
    this._useProcessing(child);
  },

  async endChildProcessing(): Promise<void> {
    await this._closeProcessing(this._end);
  },

  async abortChildProcessing(): Promise<void> {
    await this._closeProcessing(this._abort);
  },

  /** Aborts a preliminary processing, even if it has ended. */
  undoPreliminaryProcessing(processing: Processing): Promise<void> {
    return this.model.abortProcessing(processing, true);
  },

  /**
   * Ends a processing from before a restart. Also ends the processings in which it is nested, unless these contain
   * other open processings.
   */
  endResumableProcessing(processing: Processing | Resumable): Promise<void> {
    return this.model.endResumableProcessing(toProcessing(processing));
  },

  /**
   * Aborts a processing from before a restart. The processings in which it is nested are ended, as in
   * `endResumableProcessing`.
   */
  abortResumableProcessing(processing: Processing | Resumable): Promise<void> {
    return this.model.abortResumableProcessing(toProcessing(processing));
  },

  /**
   * Closes the processing of tours at the back-end.
   *
   * @param cancel cancels it instead
   */
  setCloseProcessing(
    processes: Parameters<Model['setCloseProcessing']>[0],
    processingType: string,
    cancel?: boolean,
    forceCancellation?: boolean,
    options?: Parameters<Model['setCloseProcessing']>[2],
    sync?: boolean,
  ): ReturnType<Model['setCloseProcessing']> {
    return this.model.setCloseProcessing(processes, processingType, options, cancel, forceCancellation, sync);
  },

  /** Records the new statuses of the module's data. They are stored at the latest when the processing has ended. */
  async saveData(): Promise<void> {
    await this.model.saveStatusWithinProcessing(this.data.peek(), this._getProcessing());
  },

  /** Returns the open processing. Throws if there is none. */
  _getProcessing(): Processing {
    if (!this.processingRef?.isValid()) throw new Error('No processing is open');
    return this.processingRef;
  },

  _useProcessing(processing: Processing): void {
    processing.notInUse = this.listeningForUpdates;
    this.processingRef = processing;
  },

  _end(processing: Processing): Promise<void> {
    return this.model.endProcessing(processing);
  },

  _abort(processing: Processing): Promise<void> {
    return this.model.abortProcessing(processing);
  },

  /**
   * Closes the open processing. If it is already being closed, the call only waits until that is done.
   *
   * @param closings functions that end, abort or pause a processing: the first one the open processing, the second one
   *   the processing in which it is nested
   */
  async _closeProcessing(...closings: Closing[]): Promise<void> {
    if (!this.processingRef) return;
    this._closing ??= this._close(closings);
    await this._closing;
  },

  /** Closes one processing after the other. A processing stays open if closing it fails. */
  async _close(closings: readonly Closing[]): Promise<void> {
    try {
      for (const close of closings) {
        await close.call(this, this.processingRef!);
        this.processingRef = this.topProcessingRef;
        this.topProcessingRef = undefined;
      }
    } finally {
      this._closing = undefined;
    }
  },

  /** Ends processings that a workflow has forgotten, because the driver's entries must not be lost. */
  async _endForgotten(processings: readonly (Processing | undefined)[]): Promise<void> {
    for (const processing of processings) {
      if (!processing?.isValid()) continue;
      this._reportProcessing('beginProcessing', 'Another processing begins before endProcessing');
      await this.model.endProcessing(processing);
    }
  },

  /** Aborts open processings of a module that has ended, because nobody can continue them. */
  _abortForgotten(): void {
    if (this._closing) {
      // The processing is already being ended, so it is not forgotten. This is checked again afterwards.
      const checkAgain = () => this._abortForgotten();
      this._closing.then(checkAgain, checkAgain);
      return;
    }
    const open = [this.processingRef, this.topProcessingRef].filter((processing) => processing?.isValid());
    if (open.length > 0)
      this._reportProcessing('destroy', 'Detected unfinished processing with missing endProcessing');
    for (const processing of open) this.model.abortProcessing(processing).catch(ignoreError);
  },

  _reportProcessing(functionName: string, text: string): void {
    this.reporting.report(
      ReportingLevel.CRITICAL,
      ['software'],
      'viewmodel/groupageVm',
      functionName,
      `${this.baseVm.module.description}: ${text}`,
    );
  },
} satisfies ThisType<GroupageVm>;

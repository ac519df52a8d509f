import { ignoreError } from '../../core/ignoreError';
import { ReportingLevel } from '../../device/reporting';
import type { Processing } from '../../model/data/task/processing';
import type { Model } from '../../model/model';
import type { GroupageVm } from '../groupageVm';

type Closing = (this: GroupageVm, processing: Processing) => Promise<void>;

/** From before a restart. */
type Resumable = ReturnType<Model['getResumableProcessings']>[number];

const toProcessing = (given: Processing | Resumable): Processing =>
  'prcRef' in given ? given.prcRef : given;

/**
 * What the driver does is recorded in a processing, which is sent or taken back as a whole. That of a module is part of
 * the one within which the module was opened.
 */
export const processings = {
  /** @param resumeData with it the module can go on after a restart */
  async beginProcessing(
    preliminary = false,
    onlineScan = false,
    resumeData?: unknown,
    hostRefId?: string | null,
  ): Promise<void> {
    // One that is just ending is not forgotten.
    await this._leaving?.catch(() => undefined);
    await this._endForgotten([this.processingRef, this.topProcessingRef]);
    const parent = this.parentProcessingRef;
    const given = this.resumeProcessingRef && toProcessing(this.resumeProcessingRef);
    this.resumeProcessingRef = undefined;
    // Who looks it up again after it has ended begins anew, also while the end is being stored.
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
    this._enter(processing);
    this.data.peek().processingRef = processing;
  },

  /**
   * Work within it ends with it.
   *
   * @param followUp sends what was held back of the same tasks, too
   * @param notCurrent the tasks go back to their former statuses; these ones are sent all the same
   * @param multiple other statuses of the same tasks are sent besides these ones
   * @param options where it is sent, and how
   * @param wait whether the call completes with the storage; without it that of the outermost module does
   */
  async endProcessing(
    followUp?: boolean,
    notCurrent?: boolean,
    multiple?: boolean,
    options?: Parameters<Model['endProcessing']>[4],
    wait?: boolean,
  ): Promise<void> {
    await this._leave(...(this.topProcessingRef ? [this._end] : []), (processing) =>
      this.model.endProcessing(processing, followUp, notCurrent, multiple, options, wait),
    );
    if (!this.parentProcessingRef) this._setAllMetaFlags('newlyCreated', false);
  },

  /** Puts the work aside. */
  async pauseProcessing(): Promise<void> {
    this._getProcessing();
    await this._leave((processing) => this.model.pauseProcessing(processing));
  },

  /** Takes over what was put aside at these stops. Gives the number of tasks that it concerns. */
  async continueProcessing(transactionRefIds: readonly string[]): Promise<number> {
    return this.model.continueProcessing(this._getProcessing(), transactionRefIds);
  },

  async abortProcessing(): Promise<void> {
    await this._leave(...(this.topProcessingRef ? [this._abort] : []), this._abort);
  },

  async disableResumeProcessing(): Promise<void> {
    await this.model.disableResumeProcessing(this._getProcessing());
  },

  /** Work within that of the module. */
  async beginChildProcessing(onlineScan = false): Promise<void> {
    if (this.topProcessingRef) await this._endForgotten([this.processingRef]);
    const parent = this.topProcessingRef ?? this.processingRef;
    const child = await this.model.beginProcessing(false, onlineScan || !!parent?.isOnlineScan(), parent);
    this.topProcessingRef = parent;
    this._enter(child);
  },

  async endChildProcessing(): Promise<void> {
    await this._leave(this._end);
  },

  async abortChildProcessing(): Promise<void> {
    await this._leave(this._abort);
  },

  /** Also when it has ended. */
  undoPreliminaryProcessing(processing: Processing): Promise<void> {
    return this.model.abortProcessing(processing, true);
  },

  /** With what it was begun within, unless other work there is still open. */
  endResumableProcessing(processing: Processing | Resumable): Promise<void> {
    return this.model.endResumableProcessing(toProcessing(processing));
  },

  /** What it was begun within ends, as with `endResumableProcessing`. */
  abortResumableProcessing(processing: Processing | Resumable): Promise<void> {
    return this.model.abortResumableProcessing(toProcessing(processing));
  },

  /** @param cancel takes the work back instead */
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

  /** Records the new statuses of the module's data. They are stored when the processing has ended. */
  async saveData(): Promise<void> {
    await this.model.saveStatusWithinProcessing(this.data.peek(), this._getProcessing());
  },

  /** That in which the driver works now. */
  _getProcessing(): Processing {
    if (!this.processingRef?.isValid()) throw new Error('No processing is open');
    return this.processingRef;
  },

  _enter(processing: Processing): void {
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
   * Who asks again while work is ending waits for the same end.
   *
   * @param closings for the open work, and for that to which it belongs
   */
  async _leave(...closings: Closing[]): Promise<void> {
    if (!this.processingRef) return;
    this._leaving ??= this._close(closings);
    await this._leaving;
  },

  /** What cannot be ended stays open. */
  async _close(closings: readonly Closing[]): Promise<void> {
    try {
      for (const close of closings) {
        await close.call(this, this.processingRef!);
        this.processingRef = this.topProcessingRef;
        this.topProcessingRef = undefined;
      }
    } finally {
      this._leaving = undefined;
    }
  },

  /** Work that nobody has ended is the driver's all the same. */
  async _endForgotten(processings: readonly (Processing | undefined)[]): Promise<void> {
    for (const processing of processings) {
      if (!processing?.isValid()) continue;
      this._reportProcessing('beginProcessing', 'Another processing begins before endProcessing');
      await this.model.endProcessing(processing);
    }
  },

  /** Nobody can go on with the work of a module that has ended. */
  _abortForgotten(): void {
    if (this._leaving) {
      // What is just ending is not forgotten.
      const lookAgain = () => this._abortForgotten();
      this._leaving.then(lookAgain, lookAgain);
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

import { Container, Inject, Service } from '../../core/dependencyInjection';
import { whileBusy } from '../../core/whileBusy';
import { Processing } from '../data/task/processing';
import { Repository } from '../repository/repository';
import { SendState } from '../repository/sendState';
import { GroupageCache } from '../tourData/groupageCache';
import { OpenWork } from './openWork';
import { noteStatus } from './processingProgress';
import { Processings } from './processings';

/** Work that is neither open nor sent: paused, preliminary, or begun before a restart. */
@Service()
export class PausedProcessings {
  @Inject(() => Repository) private readonly repository!: Repository;
  @Inject(() => GroupageCache) private readonly groupageCache!: GroupageCache;
  @Inject(() => Processings) private readonly processings!: Processings;
  @Inject(() => OpenWork) private readonly openWork!: OpenWork;

  constructor() {
    Container.fillInjectionsOf(this);
  }

  /**
   * Pauses the work until `continueProcessing` continues it. If one of its tasks gets another status or is deleted
   * before that, the work is undone.
   */
  async pauseProcessing(processing: Processing): Promise<void> {
    if (processing.parentPrcRef) throw new Error('A nested processing cannot be paused');
    if (Object.keys(processing.tasks).length === 0) return this.processings.abortProcessing(processing, true);
    if (!processing.isValid()) return undefined;
    await this.repository.updateProcessingSendStateByPrcId(processing.prcId, SendState.SEND_STATE_PAUSED);
    processing.invalidate();
    this.processings.workLeftEvent.dispatch('pauseProcessing');
    return undefined;
  }

  /**
   * Continues the paused work at these stops in the given processing. Returns the number of tasks whose work is
   * continued.
   */
  async continueProcessing(processing: Processing, stopRefIds: readonly string[]): Promise<number> {
    const former = await this.repository.continueProcessing(processing.prcId, stopRefIds);
    this.groupageCache.continueProcessing(former, processing.prcId);
    let count = 0;
    for (const level of ['uni', 'job', 'tra', 'pro'] as const) {
      const taskRefId = Object.keys(former[level]);
      count += taskRefId.length;
      const moved = this.groupageCache.getData([level], level, { [level]: { taskRefId } });
      moved.forEachItem((task) => noteStatus(processing, task));
    }
    return count;
  }

  /** Prevents a screen from continuing the processing, or its outer ones, after a restart. */
  async disableResumeProcessing(processing: Processing): Promise<void> {
    if (processing.noResume) return;
    const given = processing.withOuter();
    for (const each of given) each.noResume = true;
    await this.repository.disableResumeProcessing(given.map(({ prcId }) => prcId));
  }

  /**
   * Prevents screens from continuing work from before a restart, so that updates of the next driver's tours do not wait
   * for it.
   */
  async disableResumeProcessingAfterLogout(): Promise<void> {
    for (const { prcRef } of this.openWork.getResumableProcessings())
      for (const each of prcRef.withOuter()) if (!this.openWork.isOpenOnScreen(each)) each.notInUse = true;
    await this.repository.disableResumeProcessing();
    this.processings.workLeftEvent.dispatch('disableResumeProcessingAfterLogout');
  }

  /** Ends a processing from before a restart, and the processings in which it is nested. */
  async endResumableProcessing(processing: Processing): Promise<void> {
    await this.end(processing);
    await this.endOuter(processing);
  }

  /** Undoes work from before a restart. Other work that the driver had finished in the outer processings is sent. */
  async abortResumableProcessing(processing: Processing): Promise<void> {
    await this.processings.abortProcessing(processing);
    await this.endOuter(processing);
  }

  /**
   * Ends the outer processings, because no screen would do that. They stay open if they contain other open work, or if
   * a screen has continued them.
   */
  private async endOuter(processing: Processing): Promise<void> {
    for (const outer of processing.withOuter().slice(1)) {
      const isGoingOn = this.openWork.list().some(({ parentPrcRef }) => parentPrcRef === outer);
      if (isGoingOn || this.openWork.isOpenOnScreen(outer)) return;
      await this.end(outer);
    }
  }

  private end(processing: Processing): Promise<void> {
    return this.processings.endProcessing(processing, false, false, false, null, true);
  }

  /** Undoes all work that waits for a confirmation. */
  async abortPreliminaryProcessings(): Promise<void> {
    await whileBusy(false, async () => {
      const prcIds = await this.repository.getProcessingsBySendState(SendState.SEND_STATE_PRELIMINARY);
      for (const prcId of prcIds) await this.processings.abortProcessing(new Processing(prcId));
    });
  }
}

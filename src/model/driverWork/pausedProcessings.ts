import { Container, Inject, Service } from '../../core/dependencyInjection';
import { whileBusy } from '../../core/whileBusy';
import { Processing } from '../data/task/processing';
import { Repository } from '../repository/repository';
import { SendState } from '../repository/sendState';
import { GroupageCache } from '../tourData/groupageCache';
import { note } from './notes';
import { OpenWork } from './openWork';
import { Processings } from './processings';

/** Work that is neither open nor sent: put aside, held back, or begun before a restart. */
@Service()
export class PausedProcessings {
  @Inject(() => Repository) private readonly repository!: Repository;
  @Inject(() => GroupageCache) private readonly groupageCache!: GroupageCache;
  @Inject(() => Processings) private readonly processings!: Processings;
  @Inject(() => OpenWork) private readonly openWork!: OpenWork;

  constructor() {
    Container.fillInjectionsOf(this);
  }

  /** Puts the work aside until `continueProcessing` takes it over, or something else comes of its tasks. */
  async pauseProcessing(processing: Processing): Promise<void> {
    if (processing.parentPrcRef) throw new Error('A nested processing cannot be paused');
    if (Object.keys(processing.tasks).length === 0) return this.processings.abortProcessing(processing, true);
    if (!processing.isValid()) return undefined;
    await this.repository.updateProcessingSendStateByPrcId(processing.prcId, SendState.SEND_STATE_PAUSED);
    processing.invalidate();
    this.processings.workLeftEvent.dispatch('pauseProcessing');
    return undefined;
  }

  /** Takes over what was put aside at these stops. Gives the number of tasks that it concerns. */
  async continueProcessing(processing: Processing, stopRefIds: readonly string[]): Promise<number> {
    const former = await this.repository.continueProcessing(processing.prcId, stopRefIds);
    this.groupageCache.continueProcessing(former, processing.prcId);
    let count = 0;
    for (const level of ['uni', 'job', 'tra', 'pro'] as const) {
      const taskRefId = Object.keys(former[level]);
      count += taskRefId.length;
      const moved = this.groupageCache.getData([level], level, { [level]: { taskRefId } });
      moved.forEachItem((task) => note(processing, task));
    }
    return count;
  }

  /** After a restart nobody goes on with it, nor with those within which it was begun. */
  async disableResumeProcessing(processing: Processing): Promise<void> {
    if (processing.noResume) return;
    const given = processing.withOuter();
    for (const each of given) each.noResume = true;
    await this.repository.disableResumeProcessing(given.map(({ prcId }) => prcId));
  }

  /** Nobody goes on with what is left from before a restart: the tours of the next driver do not wait for it. */
  async disableResumeProcessingAfterLogout(): Promise<void> {
    for (const { prcRef } of this.openWork.getResumableProcessings())
      for (const each of prcRef.withOuter()) if (!this.openWork.isTakenUp(each)) each.notInUse = true;
    await this.repository.disableResumeProcessing();
    this.processings.workLeftEvent.dispatch('disableResumeProcessingAfterLogout');
  }

  /** Ends work from before a restart, with what it was begun within. */
  async endResumableProcessing(processing: Processing): Promise<void> {
    await this.end(processing);
    await this.endOuter(processing);
  }

  /** Takes back work from before a restart. What the driver had finished beside it is sent. */
  async abortResumableProcessing(processing: Processing): Promise<void> {
    await this.processings.abortProcessing(processing);
    await this.endOuter(processing);
  }

  /**
   * What work was begun within ends with the last piece of it: no screen would do that, but for one that has gone on with
   * it.
   */
  private async endOuter(processing: Processing): Promise<void> {
    for (const outer of processing.withOuter().slice(1)) {
      const isGoingOn = this.openWork.list().some(({ parentPrcRef }) => parentPrcRef === outer);
      if (isGoingOn || this.openWork.isTakenUp(outer)) return;
      await this.end(outer);
    }
  }

  private end(processing: Processing): Promise<void> {
    return this.processings.endProcessing(processing, false, false, false, null, true);
  }

  /** Takes back all that waits for a confirmation. */
  async abortPreliminaryProcessings(): Promise<void> {
    await whileBusy(false, async () => {
      const prcIds = await this.repository.getProcessingsBySendState(SendState.SEND_STATE_PRELIMINARY);
      for (const prcId of prcIds) await this.processings.abortProcessing(new Processing(prcId));
    });
  }
}

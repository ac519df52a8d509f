/*
 * Changes the order of the stops and a few display values of tasks, and fetches consignment notes.
 * A change goes to the database through Repository and to memory through GroupageCache, and
 * StoredTours.change receives both together. The exception is an order that is also reported: it
 * runs as a processing of its own, so that Processings sends it with the driver's other work.
 * Restoring the order touches only the cache, and a consignment note comes straight from the web
 * service.
 */
import { moment } from '../../core/date';
import { Container, Inject, Service } from '../../core/dependencyInjection';
import { whileBusy } from '../../core/whileBusy';
import type { GroupageSet } from '../data/groupage/groupageSet';
import type { Task } from '../data/groupage/taskTypes';
import type { Job } from '../data/task/job';
import type { Transaction } from '../data/task/transaction';
import { Repository } from '../repository/repository';
import { GroupageCache } from '../tourData/groupageCache';
import { StoredTours } from '../tourData/storedTours';
import { WebService } from '../webservice/webservice';
import { addWrite } from './processingProgress';
import { type EndOptions, Processings } from './processings';

/** Single values of tasks that screens set or ask for, apart from their statuses. */
@Service()
export class TaskValues {
  @Inject(() => GroupageCache) private readonly groupageCache!: GroupageCache;
  @Inject(() => Repository) private readonly repository!: Repository;
  @Inject(() => StoredTours) private readonly storedTours!: StoredTours;
  @Inject(() => Processings) private readonly processings!: Processings;
  @Inject(() => WebService) private readonly webService!: WebService;

  constructor() {
    Container.fillInjectionsOf(this);
  }

  /** @param withStatus also reports the order to the back-end */
  async saveTraPositionNo(set: GroupageSet, withStatus = false, options?: EndOptions | null): Promise<void> {
    const { groupageCache, repository } = this;
    // Without a status no processing is begun, so null takes the place of both its id and the
    // statuses.
    if (!withStatus) {
      await this.storedTours.change(repository.saveTargetPositionNo(null, set, null), () =>
        groupageCache.saveTraPositionNo(set),
      );
      return;
    }
    // The cache is changed before the first await, so a caller that does not wait for this method
    // already finds the new order there.
    groupageCache.saveTraPositionNo(set);
    const processing = await this.processings.beginProcessing();
    // These statuses go directly to the repository. They bypass saveStatusWithinProcessing, so
    // they are not noted in the processing as changed tasks.
    const statuses = Array.from(set.tra(), (stop) =>
      Object.assign(stop.createStatus(moment(), 'CHO', 0), { groupFlags: ['NOT_CURRENT'] }),
    );
    // Not awaited here: the processing has no parent and no wait argument is given, so
    // endProcessing resolves only after this registered write.
    addWrite(processing, repository.saveTargetPositionNo(processing.prcId, set, statuses));
    await this.processings.endProcessing(processing, false, false, false, options);
  }

  /** Restores the order of the stops that was saved last. */
  restoreTraPositionNo(set: GroupageSet): void {
    this.groupageCache.restoreTraPositionNo(set);
  }

  updatePalletsStorageRoomIsActive(stops: readonly Transaction[]): Promise<void> {
    // The values are read now, so the cache gets this state even if a stop changes during the
    // write.
    const list = stops.map(({ taskRefId, palletsStorageRoomActive }) => ({
      taskRefId,
      palletsStorageRoomActive: palletsStorageRoomActive.peek(),
    }));
    return this.storedTours.change(this.repository.updateTransactionPalletsStorageRoom(stops), () =>
      this.groupageCache.updateTransactionPalletsStorageRoom(list),
    );
  }

  updateTransactionSorted(stops: readonly Transaction[]): Promise<void> {
    const list = stops.map(({ taskRefId, sorted }) => ({ taskRefId, sorted: sorted.peek() }));
    return this.storedTours.change(this.repository.updateTransactionSorted(stops), () =>
      this.groupageCache.updateTransactionSorted(list),
    );
  }

  updateJobAppointmentShown(jobs: readonly Job[]): Promise<void> {
    return this.storedTours.change(this.repository.updateJobAppointmentShown(jobs), () =>
      this.groupageCache.updateJobAppointmentShown(jobs),
    );
  }

  /** Returns the electronic consignment note, or null if the back-end has none. */
  requestECMR({ hostTaskRefId, taskRefId }: Task): Promise<Uint8Array | null> {
    // A task with an empty or missing hostTaskRefId is requested by its own taskRefId.
    return whileBusy(false, () => this.webService.getECMR(hostTaskRefId || taskRefId));
  }
}

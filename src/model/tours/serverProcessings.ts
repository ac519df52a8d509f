import { Container, Inject, Service } from '../../core/dependencyInjection';
import type { ComObject } from '../data/comObject';
import type { Process } from '../data/task/process';
import type { Unit } from '../data/task/unit';
import { GeoModule } from '../positions/geoModule';
import { Registration } from '../registration/registration';
import { Repository } from '../repository/repository';
import { WebserviceQueue } from '../sending/webserviceQueue';
import { GroupageCache } from '../tourData/groupageCache';
import type { ProcessingOptions } from '../webservice/processingOptions';
import { findIdentifier, IDENTIFIER_KEY } from '../webservice/task/serverProcessing';
import type { Task as QueueTask } from '../webservice/task/wsqTask';
import { ActivateDeviceTask } from '../webservice/task/wsqTaskActivateDevice';
import { CloseProcessingTask } from '../webservice/task/wsqTaskCloseProcessing';
import { FinalizeProcessingTask } from '../webservice/task/wsqTaskFinalizeProcessing';
import { IsFinalizeProcessingAllowedTask } from '../webservice/task/wsqTaskIsFinalizeProcessingAllowed';
import {
  type Authorization,
  IsSetGroupageServiceStatusAllowedTask,
} from '../webservice/task/wsqTaskIsSetGroupageServiceStatusAllowed';
import { OpenProcessingTask } from '../webservice/task/wsqTaskOpenProcessing';
import type { PreloadOptions } from '../webservice/tourRequest';
import { WebService } from '../webservice/webservice';
import { TourDeletion } from './tourDeletion';

type Processes = readonly Process[];
type Opened = Pick<Process, 'refId' | 'serverProcessingOpened'>;

/** Opens and closes processings at the back-end, and asks the back-end about tours. */
@Service()
export class ServerProcessings {
  @Inject(() => WebService) private readonly webService!: WebService;
  @Inject(() => GeoModule) private readonly geoModule!: GeoModule;
  @Inject(() => Registration) private readonly registration!: Registration;
  @Inject(() => GroupageCache) private readonly groupageCache!: GroupageCache;
  @Inject(() => TourDeletion) private readonly tourDeletion!: TourDeletion;
  @Inject(() => Repository) private readonly repository!: Repository;
  @Inject(() => WebserviceQueue) private readonly webserviceQueue!: WebserviceQueue;

  constructor() {
    Container.fillInjectionsOf(this);
  }

  /** Returns pictures of a missing package. */
  requestUnitSearch(
    { hostTaskRefId }: Pick<Unit, 'hostTaskRefId'>,
    providerId: string,
  ): ReturnType<WebService['unitSearch']> {
    return this.webService.unitSearch(hostTaskRefId, providerId);
  }

  /** Returns the address where the device is, or null if its position is unknown. */
  async requestLocalAddressFromGeoCoordinate(): ReturnType<
    WebService['requestLocalAddressFromGeoCoordinate']
  > {
    const position = this.geoModule.currentPosition();
    return position ? this.webService.requestLocalAddressFromGeoCoordinate(position) : null;
  }

  /**
   * Opens a processing at the back-end.
   *
   * @param sync whether the call waits for the back-end's answer
   */
  async setOpenProcessing(
    comObjs: readonly ComObject[] = [],
    processes: Processes = [],
    processIdents: readonly string[] = [],
    checkpoints: readonly string[] = [],
    addInfo?: unknown,
    sync = false,
    options?: ProcessingOptions | null,
    preloadOptions?: PreloadOptions | null,
  ): Promise<void> {
    const task = OpenProcessingTask.create(
      this.registration.getRegistration(),
      comObjs,
      processes,
      processIdents,
      checkpoints,
      addInfo,
      options,
      preloadOptions,
    );
    await this.queue(task, sync);
    await this.markOpened(processes, true);
  }

  /**
   * Closes a processing at the back-end. Returns the back-end's answer if `sync` is set.
   *
   * @param cancel cancels the processing instead of closing it
   */
  async setCloseProcessing(
    processes: Processes = [],
    processingType?: string,
    options?: ProcessingOptions | null,
    cancel = false,
    forceCancellation = false,
    sync = false,
  ): Promise<string | undefined> {
    const task = CloseProcessingTask.create(processes, processingType, options, cancel, forceCancellation);
    const answer = await this.queue(task, sync);
    await this.markOpened(processes, false);
    return answer;
  }

  /** Closes the processings of all tours, if at least one is open. */
  async closeOpenProcessings(
    checkpoint: string,
    deleteData = false,
    options?: ProcessingOptions | null,
  ): Promise<void> {
    const set = this.groupageCache.getData(['pro', 'tra', 'job'], 'pro', { toTime: false });
    const tours = set.process();
    if (!tours.some((tour) => tour.serverProcessingOpened)) return;
    await this.setCloseProcessing(tours, checkpoint, options);
    if (deleteData) await this.tourDeletion.deleteGroupageDataByCheckpoint(checkpoint, set);
  }

  async saveServerProcessingOpened(tours: readonly Opened[]): Promise<void> {
    this.groupageCache.saveServerProcessingOpened(tours);
    await this.repository.saveServerProcessingOpened(tours);
  }

  /** @param labels the labels of the tours */
  async saveProcessActiveForTransfer(labels: readonly string[], active: boolean): Promise<void> {
    this.groupageCache.saveProcessActiveForTransfer(labels, active);
    await this.repository.saveProcessActiveForTransfer(labels, active);
  }

  async setActivateDevice(): Promise<void> {
    await this.webserviceQueue.enqueue(ActivateDeviceTask.create());
  }

  async requestSetFinalization(processes: Processes, options?: ProcessingOptions | null): Promise<void> {
    await this.webserviceQueue.enqueue(FinalizeProcessingTask.create(processes, options));
  }

  requestGetFinalizationAllowed(
    processes: Processes,
    options?: ProcessingOptions | null,
  ): ReturnType<IsFinalizeProcessingAllowedTask['execute']> {
    return this.webserviceQueue.enqueue(IsFinalizeProcessingAllowedTask.create(processes, options), true);
  }

  requestSetGroupageServiceStatusAllowed(
    asked: Authorization,
    options?: ProcessingOptions | null,
  ): Promise<boolean> {
    return this.webserviceQueue.enqueue(IsSetGroupageServiceStatusAllowedTask.create(asked, options), true);
  }

  /** Sends the task at once and returns its result, or only stores it for sending. */
  private async queue<Result>(task: QueueTask<object, Result>, sync: boolean): Promise<Result | undefined> {
    if (sync) return this.webserviceQueue.enqueue(task, true);
    await this.webserviceQueue.enqueue(task);
    return undefined;
  }

  /**
   * Marks the tours whose processing is still open at the back-end. Tours that were fetched again have lost this mark,
   * because the back-end's answer does not contain it.
   */
  async markStillOpen(tours: Processes): Promise<void> {
    const read = (name: string) => this.webserviceQueue.getData(name);
    const open = tours.filter((tour) => read(IDENTIFIER_KEY) ?? findIdentifier(tour, read));
    if (open.length > 0) await this.markOpened(open, true);
  }

  private async markOpened(tours: Processes, isOpened: boolean): Promise<void> {
    for (const tour of tours) tour.serverProcessingOpened = isOpened;
    await this.saveServerProcessingOpened(tours);
  }
}

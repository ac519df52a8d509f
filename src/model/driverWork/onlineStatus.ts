/*
 * Passes reports straight to the back-end and lets the caller wait for the result. New items go
 * out with their statuses, and the host ids in the answer are then spread to the queue, the cache
 * and the database. Plain statuses are sent without any follow-up. A cancellation takes the way
 * through the queue instead, so it can also fail because of a request ahead of it.
 */
import { moment } from '../../core/date';
import { Container, Inject, Service } from '../../core/dependencyInjection';
import { WebServiceError } from '../../core/errors';
import { Router } from '../../core/router';
import { Registration } from '../registration/registration';
import { Repository } from '../repository/repository';
import { WebserviceQueue } from '../sending/webserviceQueue';
import { GroupageCache } from '../tourData/groupageCache';
import { makeUniqueId } from '../uniqueId';
import type { ProcessingOptions } from '../webservice/processingOptions';
import type { ProcessingToSend } from '../webservice/requests/tourContext';
import { listHostIds } from '../webservice/task/hostIds';
import {
  CancelGroupageServiceStatusTask,
  type CancelRequest,
} from '../webservice/task/wsqTaskCancelGroupageServiceStatus';
import { WebService } from '../webservice/webservice';

/** Sends reports on tours while the driver waits for the answer. They are not stored for later. */
@Service()
export class OnlineStatus {
  @Inject(() => Registration) private readonly registration!: Registration;
  @Inject(() => WebService) private readonly webService!: WebService;
  @Inject(() => WebserviceQueue) private readonly webserviceQueue!: WebserviceQueue;
  @Inject(() => Router) private readonly router!: Router;
  @Inject(() => GroupageCache) private readonly groupageCache!: GroupageCache;
  @Inject(() => Repository) private readonly repository!: Repository;

  constructor() {
    Container.fillInjectionsOf(this);
  }

  async addItemAndSetStatusOnline(
    processings: readonly ProcessingToSend[],
    options?: ProcessingOptions | null,
  ): Promise<void> {
    const { registration } = this;
    const added = await this.webService.addAndSetGroupageServiceStatus(
      processings,
      registration.getComObj(),
      registration.getDriverId(),
      moment().toISOString(),
      registration.getRegistration(),
      options,
    );
    // Without an answer there are no host ids to spread, so queue, cache and database stay as they
    // are.
    if (!added) return;
    // The order matters on failure: if the queue rejects the ids, neither the cache nor the
    // database is changed.
    await this.webserviceQueue.setData(listHostIds(added));
    this.groupageCache.updateHostTaskIds(added);
    await this.repository.updateHostTaskIds(added);
  }

  sendOnlineStatus(processings: readonly ProcessingToSend[]): Promise<void> {
    const registration = this.registration.getRegistration();
    // Each call gets a new id, even if the same processings are sent again.
    return this.webService.setGroupageStatus(processings, null, registration, makeUniqueId());
  }

  /** Cancels a status at the back-end. If that is refused, the driver sees the reason at once. */
  async requestCancelGroupageServiceStatus(
    request: CancelRequest,
    options?: ProcessingOptions | null,
  ): Promise<void> {
    // Kept in a variable because its lastCall is needed in the catch block to tell whose error it
    // is.
    const task = CancelGroupageServiceStatusTask.create(request, options);
    try {
      await this.webserviceQueue.enqueue(task, true);
    } catch (error) {
      // The error may belong to an earlier request in the queue. Its message is not shown, because it does not concern
      // this status.
      const isOwn = !!task.lastCall && error instanceof WebServiceError && error.isServiceError();
      // A refusal without a message opens no view; the caller still gets the error.
      if (isOwn && error.info.statusMessage)
        this.router.routeTo('resultView', {
          resultViewText: error.info.statusMessage,
          resultViewTitle: 'processingProcess.resultViewTitle.directHostInterface',
        });
      // Thrown again in every case, so callers never take a refused or unsent cancellation for a
      // success, even if the driver has seen the reason.
      throw error;
    }
  }
}

import { moment } from '../../core/date';
import { WebServiceError } from '../../core/errors';
import type { Model } from '../model';
import type { ProcessingOptions } from '../webservice/processingOptions';
import type { ProcessingToSend } from '../webservice/requests/tourContext';
import {
  CancelGroupageServiceStatusTask,
  type CancelRequest,
} from '../webservice/task/wsqTaskCancelGroupageServiceStatus';

/** What is reported on tours while the driver waits for the answer. Nothing of it is kept for later. */
export const onlineStatus = {
  addItemAndSetStatusOnline(
    processings: readonly ProcessingToSend[],
    options?: ProcessingOptions | null,
  ): Promise<void> {
    const { registration } = this;
    return this.webService.addAndSetGroupageServiceStatus(
      processings,
      registration.getComObj(),
      registration.getDriverId(),
      moment().toISOString(),
      registration.getRegistration(),
      options,
    );
  },

  sendOnlineStatus(processings: readonly ProcessingToSend[]): Promise<void> {
    const registration = this.registration.getRegistration();
    return this.webService.setGroupageStatus(processings, null, registration, this.generateUniqueId());
  },

  /** What the back-end says against it the driver sees at once. */
  async requestCancelGroupageServiceStatus(
    request: CancelRequest,
    options?: ProcessingOptions | null,
  ): Promise<void> {
    const task = CancelGroupageServiceStatusTask.create(request, options);
    try {
      await this.webserviceQueue.enqueue(task, true);
    } catch (error) {
      // It may be what waited before it that was refused.
      const isOwn = !!task.lastCall && error instanceof WebServiceError && error.isServiceError();
      if (isOwn && error.info.statusMessage)
        this.router.routeTo('resultView', {
          resultViewText: error.info.statusMessage,
          resultViewTitle: 'processingProcess.resultViewTitle.directHostInterface',
        });
      throw error;
    }
  },
} satisfies ThisType<Model>;

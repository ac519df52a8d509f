/*
 * Builds the report about items that were handed over, from the transactions and the registration.
 * The content is put together once, at creation, and the class made by createReportTaskClass
 * supplies the rest of the task.
 */
import { Container } from '../../../core/dependencyInjection';
import type { ItemManagementTransaction } from '../../data/itemManagementTransaction';
import type { Registration } from '../../data/registrationRecord';
import { api } from '../api';
import { itemTransactionRequest } from '../requests/transactionRequests';
import { WebService } from '../webservice';
import { createReportTaskClass, TaskType } from './wsqTask';

/** Reports items that were handed over. */
export class DoItemTransactionTask extends createReportTaskClass(
  TaskType.DoItemTransaction,
  api.ItemManagement.DoTransaction,
) {
  static create(
    transactions: readonly ItemManagementTransaction[],
    registration: Registration,
  ): DoItemTransactionTask {
    // The request context is fetched when the task is created, not when it is sent.
    const context = Container.get(WebService)._getRequestContext();
    return new DoItemTransactionTask({ params: itemTransactionRequest(transactions, registration, context) });
  }
}

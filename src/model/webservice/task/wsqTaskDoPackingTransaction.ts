import { Container } from '../../../core/dependencyInjection';
import type { PackingAccountTransactionHost } from '../../data/packingAccountTransactionHost';
import type { Registration } from '../../data/registrationRecord';
import { api } from '../api';
import { packingTransactionRequest } from '../requests/transactionRequests';
import { WebService } from '../webservice';
import { createReportTaskClass, TaskType } from './wsqTask';

/** Reports packings that were booked from one account to another. */
export class DoPackingTransactionTask extends createReportTaskClass(
  TaskType.DoPackingTransaction,
  api.PackingAccount.DoTransaction,
) {
  static create(
    transactions: readonly PackingAccountTransactionHost[],
    _branch: string,
    registration: Registration,
  ): DoPackingTransactionTask {
    const context = Container.get(WebService)._getRequestContext();
    return new DoPackingTransactionTask({
      params: packingTransactionRequest(transactions, registration, context),
    });
  }
}

/*
 * Runs a cancellation against a test back-end that refuses it, and counts the views that the
 * router is asked to open.
 */
import { expect, test, vi } from 'vitest';
import { startDevice } from '../testing/startDevice';
import { startTestBackend } from '../webservice/testing/startTestBackend';

test('the driver sees why a status cannot be cancelled, but not the refusal of an earlier request', async () => {
  const backend = await startTestBackend();
  const routeTo = vi.fn();
  const { model, repository } = await startDevice(undefined, { router: { routeTo } });
  await model.webserviceQueue.setData({ 'uniqueIdentifier.RT4711': 'OPEN' });
  const cancel = () =>
    model.requestCancelGroupageServiceStatus({
      ...{ level: 'job', taskIds: ['T4711-1-1'] },
      ...{ proTaskRefId: 'T4711', proRefId: 'RT4711' },
    });
  const refusal = { statusName: 'InvalidData', message: 'Already invoiced' };
  backend.prepare('CancelGroupageServiceStatus', refusal);
  await expect(cancel()).rejects.toThrow();
  expect(routeTo.mock.calls).toMatchObject([['resultView', { resultViewText: 'Already invoiced' }]]);

  // Now the stored transaction is refused, not the cancellation. The cancellation still rejects,
  // since it waits in the same queue.
  backend.prepare('DoTransaction', refusal);
  await repository.saveWebserviceTask('doPackingTransaction', { params: { Reqdata: { Transactions: [] } } });
  await expect(cancel()).rejects.toThrow();
  // Still the one call from the first refusal, so the second message was not shown.
  expect(routeTo).toHaveBeenCalledTimes(1);
});

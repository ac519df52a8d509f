// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { moment } from '../core/date';
import { Image } from '../model/data/image';
import { taskLevels } from '../model/data/taskLevel';
import type { BaseVm } from './baseVm';
import { startBackendAndDevice } from './testing/startBackendAndDevice';

const STOP = 'T4711-1';

/**
 * Loads the photos of the given consignments, adds one and saves the result to all of them. The
 * text after the comma of the content is what the final check counts in the reports.
 */
const takePhoto = ({ image }: BaseVm, jobs: Parameters<typeof image.getImagesFromItem>[0], id: string) => {
  image.getImagesFromItem(jobs, 'GOODS', 'goods');
  image.addImageToImageList(
    Object.assign(new Image(), { id, datetime: moment(), content: 'data:image/jpeg;base64,QUJD' }),
  );
  image.saveImagesToItem(jobs);
};

/**
 * Gives one text per consignment with the ids of its photos in order, such as "own all".
 */
const photosOf = ({ groupage }: BaseVm) =>
  groupage
    .data()
    .job()
    .map(({ currentStatus }) => currentStatus.image.map(({ id }) => id).join(' '));

/** Enters an amount as the payment page does. Returns whether the driver may continue. */
function enterCash(stop: BaseVm, amount: string): boolean {
  const { groupage, payment } = stop;
  stop.settings(stop.getSettings('jobPayment'));
  payment.getPaymentFromJob('target', groupage.data());
  const entered = payment.getEditPayment(1);
  // If there is no payment to edit, nothing is entered and the check alone decides.
  if (entered) entered.value(amount);
  return payment.checkPaymentNext();
}

test('each consignment of a stop keeps its photos, and the total is collected, even after restarts', async () => {
  const { backend, startApp } = await startBackendAndDevice({
    settings: { jobPayment: { editPayment: true } },
  });
  let app = await startApp();
  await app.model.registration.change({ items: { deviceId: '1', tourNo: '4711', driverNo: '7' } });
  const openStop = async (callParams = {}) => {
    const screen = app.openModule('stop', { callParams });
    // Only an empty cache is filled by a request, so data that survived a restart is not replaced.
    if (app.model.groupageCache._data.getItemCount() === 0) await screen.groupage.requestData(true, false);
    await screen.groupage.getData('tra', STOP, taskLevels);
    await screen.groupage.beginProcessing(false, false, { screen: 'stop' });
    return screen;
  };
  // Saves and waits for all pending work before the app is started anew. The variable `stop` is
  // declared further down, which works because this function runs only after its assignment.
  const restart = async () => {
    await stop.groupage.saveData();
    await Promise.all(stop.groupage.processingRef!.promises);
    app.run.survives(0, async () => undefined);
    app = await startApp();
    const [resumeProcessingRef] = app.model.getResumableProcessings();
    return openStop({ resumeProcessingRef });
  };

  let stop = await openStop();
  const [, second] = stop.groupage.data().job();
  // The photos are kept with the current status, so each consignment gets one first.
  for (const job of stop.groupage.data().job()) stop.groupage.setStatus(job, moment(), 'C50');
  takePhoto(stop, second, 'own');
  stop = await restart();
  // Adding a photo to all three must not replace the one that only the second has.
  takePhoto(stop, [...stop.groupage.data().job()], 'all');
  expect(photosOf(stop)).toEqual(['all', 'own all', 'all']);
  stop = await restart();
  expect(photosOf(stop)).toEqual(['all', 'own all', 'all']);

  // The first consignment costs nothing, the others 10.10 and 20.20.
  expect(['10', '30,30'].map((amount) => enterCash(stop, amount))).toEqual([false, true]);
  const [first] = stop.groupage.data().job();
  // The total of 30.30 is saved with the first consignment, although that one costs nothing.
  stop.payment.savePaymentToJob(first!, 'TOTAL', 'CASH', 'EUR', '', moment());
  stop = await restart();
  await stop.groupage.endProcessing();
  // The spy still calls the real function and records only what is taken from here on.
  const taken = vi.spyOn(backend.state.reports, 'take');
  await app.model.triggerDataTransmission();
  const sent = JSON.stringify(taken.mock.calls);
  // The total may be sent once, not once per consignment.
  expect(sent.match(/"Value":30.3/g)).toHaveLength(1);
  // The consignments have one, two and one photos, which makes four.
  expect(sent.match(/"Content":"QUJD"/g)).toHaveLength(4);
});

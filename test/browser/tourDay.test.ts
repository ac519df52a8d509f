/** A whole day of a driver, with a bad network, changes by the dispatcher and an empty battery. */
import type { JSHandle, Page } from 'playwright-core';
import { bundleModule } from '../../scripts/bundle.mjs';
import { countWaiting } from './appDatabase';
import { test as browserTest, expect, kill } from './browserTest';

type DayPage = typeof import('./tourDayPage');

/**
 * The bundle is built once, when the test file loads. Each start of the app awaits the same
 * promise, and the page offers the module's exports as the global 'day'.
 */
const script = bundleModule('test/browser/tourDayPage.ts', 'day');

interface App {
  page: Page;
  day: JSHandle<DayPage>;
}

/**
 * A function rather than a ready page, because the test starts the app again after each kill. All
 * pages share one browser context, so what the device has stored outlives them. The visible text
 * shows that the app has started, and toursRead that work on tours can begin.
 */
const test = browserTest.extend('startApp', ({ context }) => async (): Promise<App> => {
  const page = await context.newPage();
  await page.route('**/app.js', async (route) =>
    route.fulfill({ contentType: 'text/javascript', body: await script }),
  );
  await page.goto('/');
  await page.getByText('The driver is on the way.').waitFor();
  const day = (await page.evaluateHandle('day')) as JSHandle<DayPage>;
  await day.evaluate(({ toursRead }) => toursRead);
  return { page, day };
});

/**
 * Tours, stops, consignments and packages of the complete tour, in the order of taskLevels.
 */
const WHOLE = [1, 5, 12, 60];

test('all work of a day arrives at the back-end', async ({ startApp, backend, context }) => {
  const { dispatcher, reports } = backend.state;
  const statuses = () => reports.statuses.map(({ id, value }) => `${id} ${value}`);
  const fetches = () => backend.requests.filter(({ operation }) => operation.endsWith('ServiceForDevice'));
  // Both variables are replaced after each restart. The helpers below read 'day' only when they
  // are called, so they reach the new page.
  let { page, day } = await startApp();
  const getStatuses = (...ids: string[]) => day.evaluate((app, names) => app.getStatuses(...names), ids);
  const count = () => day.evaluate((app) => app.count());
  // The stop has to be opened first, since arriving and delivering report through the screen that
  // this creates. It stays open until endStop(), which lets the test change the tour in the middle
  // of the work.
  const work = async (stop: string, ...deliveries: string[]) => {
    await day.evaluate((app, id) => app.openStop(id), stop);
    await day.evaluate((app, id) => app.arrive(id), stop);
    await day.evaluate((app, ids) => app.deliver(ids), deliveries);
  };
  /** Waits until the driver is notified of something new. Returns the opened route, with its tasks or text. */
  const waitForNotice = async (): Promise<string> => {
    // Exactly one route must have been opened. Emptying the list afterwards makes the next call
    // wait for a new notice.
    await expect.poll(() => day.evaluate((app) => app.opened.length)).toBe(1);
    return (await day.evaluate((app) => app.opened.splice(0))).join();
  };

  await day.evaluate((app) => app.register('4711'));
  await day.evaluate((app) => app.fetchTour());
  expect(await count()).toEqual([WHOLE, WHOLE]);
  expect(await getStatuses('T4711-1', 'T4711-5')).toEqual(['ACP', 'ACP']);
  await expect.poll(() => backend.pushes.devices.length).toBe(1);
  const [greeting] = backend.pushes.devices;
  const { list: answers } = dispatcher.answersOf(greeting!.Device.UniqueNo);
  // One answer for each task: 1 + 5 + 12 + 60 = 78. The set shows that none was sent twice.
  await expect.poll(() => answers.length).toBe(78);
  expect([new Set(answers).size, answers.every((answer) => answer.endsWith(' MAD'))]).toEqual([78, true]);

  // The page is killed while the tour is being stored.
  await day.evaluate((app) => app.deleteTour());
  const before = fetches().length;
  // With void, evaluate() does not wait for the fetch, so the page can be killed while it is still
  // running.
  await day.evaluate((app) => void app.fetchTour());
  await expect.poll(() => fetches().length).toBe(before + 1);
  await kill(page);
  ({ page, day } = await startApp());
  // Depending on the moment of the kill, the tour is stored as a whole or not at all. A part of it
  // would fail in either case.
  const [[tours]] = await count();
  expect(await count()).toEqual(
    tours
      ? [WHOLE, WHOLE]
      : [
          [0, 0, 0, 0],
          [0, 0, 0, 0],
        ],
  );
  await day.evaluate((app) => app.fetchTour());
  expect(await count()).toEqual([WHOLE, WHOLE]);

  await work('T4711-1', 'T4711-1-1', 'T4711-1-2');
  await day.evaluate((app) => app.endStop());
  await context.setOffline(true);
  await work('T4711-2', 'T4711-2-1');
  await day.evaluate((app) => app.endStop());
  // The work at the second stop was done offline, so its statuses can only reach the back-end from
  // what the device has stored. They must arrive once each, in the order of the work.
  await kill(page);
  await context.setOffline(false);
  ({ page, day } = await startApp());
  const evening = ['T4711-1 ANK', 'T4711-1-1 C50', 'T4711-1-2 C50', 'T4711-2 ANK', 'T4711-2-1 C50'];
  await expect.poll(statuses).toEqual(evening);

  // The dispatcher changes the consignment that the driver is delivering.
  await work('T4711-3', 'T4711-3-1');
  dispatcher.change({ renew: 'T4711-3-1', addPickup: 'T4711' });
  expect(await waitForNotice()).toContain('resultView: There are changes for what you are working on.');
  // While the stop is open, neither the new version of the consignment nor the added stop is
  // visible in memory.
  expect(await getStatuses('T4711-3-1', 'T4711-3-1@2', 'T4711-6')).toEqual(['C50', undefined, undefined]);
  await day.evaluate((app) => app.endStop());
  expect(await waitForNotice()).toContain('T4711-6 MAD');
  // The delivered consignment keeps its status, and the new version, which came too late, is held
  // as deleted.
  expect(await getStatuses('T4711-3-1', 'T4711-3-1@2')).toEqual(['C50', 'NEW deleted']);
  await expect.poll(() => answers).toContain('T4711-3-1@2 MNA');

  // The connection is lost during the answer. The test waits for this failure before it restores the network, because
  // the next attempt would otherwise only come after some minutes.
  backend.prepare('GetGroupageServiceForDevice', { lost: 'half' });
  // Listening starts before the change is made, otherwise the failure could pass unnoticed.
  const failing = page.waitForEvent('requestfailed', (request) =>
    request.url().endsWith('GetGroupageServiceForDevice'),
  );
  dispatcher.change({ renew: 'T4711-4' });
  await failing;
  // Half an answer must change nothing: the old version stays valid and the new one is unknown.
  expect(await getStatuses('T4711-4', 'T4711-4@2')).toEqual(['ACP', undefined]);
  // Going offline and back online brings the next attempt forward.
  await context.setOffline(true);
  await context.setOffline(false);
  expect(await waitForNotice()).toContain('T4711-4@2 MUD');
  expect(await getStatuses('T4711-4', 'T4711-4@2')).toEqual(['ACP deleted', 'NEW']);

  dispatcher.change({ remove: 'T4711-4-1' });
  expect(await waitForNotice()).toContain('T4711-4@2 ADD, T4711-4-1 MDL');
  dispatcher.change({ remove: 'T4711-4-2' });
  expect(await waitForNotice()).toContain('T4711-4@2 ADD, T4711-4-2 MDL');
  await expect.poll(statuses).toContain('T4711-4@2 ATCL');
  expect(answers).toContain('T4711-4-2 MDL');

  // The page is killed while an update waits for the end of the driver's work.
  await work('T4711-5', 'T4711-5-1');
  dispatcher.change({ renew: 'T4711-5-2' });
  expect(await waitForNotice()).toContain('resultView');
  await kill(page);
  ({ page, day } = await startApp());
  expect(await waitForNotice()).toContain('T4711-5-2@2 MUD');
  // The stop was never ended before the kill, so the arrival and the delivery are gone and the
  // accepted statuses are back.
  expect(await getStatuses('T4711-5', 'T4711-5-1')).toEqual(['ACP', 'ACP']);

  const { mailbox } = backend.state;
  const countUnread = () => day.evaluate((app) => app.countUnread());
  mailbox.write('Stau', 'Bitte über die B7 fahren.');
  backend.pushes.push({ RecType: 'MESSAGE' });
  // One message was unread already, and the push makes the app fetch the one just written.
  await expect.poll(countUnread).toBe(2);
  await day.evaluate((app) => app.answerMessage('In Ordnung'));
  expect(await countUnread()).toBe(1);
  const flags = () => mailbox.messages.map((message) => message.flags.join(' '));
  // In order: the earlier message, only received; the new one, read and deleted; and the driver's
  // answer.
  await expect.poll(flags).toEqual(['RECEIVED', 'RECEIVED READ DELETED', '']);
  expect(mailbox.messages[2]!.MessageData.Message).toBe('In Ordnung');

  // Statuses from training mode stay on the device, even if the back-end does not answer afterwards and the page is
  // killed.
  await day.evaluate((app) => app.practise());
  await work('T4711-5', 'T4711-5-1');
  await day.evaluate((app) => app.endStop());
  expect(await getStatuses('T4711-5-1')).toEqual(['C50']);
  const real = fetches().length;
  backend.prepare('GetGroupageServiceForDevice', { lost: 'silent' });
  await day.evaluate((app) => app.setTrainingMode(false));
  // The request for the real tour has to be on its way before the kill, so that the page dies
  // between the two modes.
  await expect.poll(() => fetches().length).toBe(real + 1);
  await kill(page);
  ({ page, day } = await startApp());
  await expect.poll(() => getStatuses('T4711-5-1')).toEqual(['ACP']);
  expect(statuses()).not.toContain('T4711-5-1 C50');

  await work('T4711-5', 'T4711-5-1');
  await day.evaluate((app) => app.endStop());
  // The tour is deleted while the last statuses may still be waiting to be sent. They must arrive
  // all the same, and nothing may be left in the queue.
  await day.evaluate((app) => app.deleteTour());
  await expect.poll(statuses).toContain('T4711-5-1 C50');
  await expect.poll(() => countWaiting(page)).toBe(0);
  expect(await count()).toEqual([
    [0, 0, 0, 0],
    [0, 0, 0, 0],
  ]);
});

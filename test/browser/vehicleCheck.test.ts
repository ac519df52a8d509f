/*
 * Plays the departure check as a driver would, and compares three places: the message on the
 * screen, the requests that have reached the back-end, and the rows that wait in the database of
 * the app. A signed check goes through a queue in that database, so the tests break the network,
 * refuse the check or kill the page at chosen moments, and then expect that the check is neither
 * lost nor counted twice. Where the app works in the background, they poll instead of looking
 * once.
 */
import type { Backend } from '../../backend/backend';
import { countWaiting, runSql } from './appDatabase';
import { expect, kill, pictureFile, test } from './browserTest';
import { Driver } from './driver';

const CHECK = 'VehicleCheck/json/SetVehicleCheckResultList';
const DONE = 'Departure check successfully finished!';
const SENT_LATER =
  /^Failed to transmit departure check! The data is saved and will automatically be transmitted/;

/**
 * Reads the recorded requests anew at each call, so it can be polled. Repeated requests are listed
 * too, even if the back-end counts them as one check.
 */
const getSentChecks = ({ requests }: Backend) =>
  requests.filter(({ operation }) => operation === CHECK).map(({ parameters }) => parameters);

test('a signed check with two defects arrives at the back-end', async ({
  readyDriver: driver,
  backend,
  page,
}) => {
  // The dot separates thousands here: `120.000` has to arrive as the number 120000.
  await driver.startsCheck({ mileage: '120.000' });
  await page.screenshot({ path: pictureFile('check list') });

  await driver.opens('Wheels, tyres, suspension');
  await driver.touch('Air pressure');
  await driver.marks('Front left');
  await driver.leavesArea();

  await driver.opens('Engine and drive');
  await driver.marks('Other');
  await driver.sees('editRemark', 'Remark');
  await driver.screen.locator('textarea').fill('Oil leaks');
  await driver.goesOn('viewVehicleCheckListParts', 'Engine and drive');
  await driver.leavesArea();
  await driver.goesOn('viewVehicleCheckResultList', 'Defect list');
  await driver.screen.getByText('Defects found (2)').waitFor();
  await driver.goesOn('viewSignature', 'Departure check signature');
  await driver.touch('Not ready for travel');
  expect(await driver.signsOff()).toBe(DONE);
  await driver.goesOn('mainpage', 'Main page');

  // `others` makes the test fail if the same check was sent more than once.
  const [check, ...others] = getSentChecks(backend);
  expect(others).toEqual([]);
  expect(check.RequestBasisData.UniqueRequestId).toMatch(/./);
  const [result] = check.Reqdata.VehicleCheckList.VehicleCheckResultElement;
  expect(result).toMatchObject({
    CheckType: 'DEPARTURE_CHECK',
    Value: 'NOK',
    AddInfo: { VehicleList: [{ RegistrationNo: 'AB-CD 123', Mileage: 120000 }] },
  });
  const [{ StatusList }] = result.AddInfo.VehicleList;
  expect(StatusList).toHaveLength(2);
  expect(JSON.stringify(StatusList)).toContain('Oil leaks');
  expect(await countWaiting(page)).toBe(0);
});

test('a check that cannot be sent waits on the device, and later arrives exactly once', async ({
  readyDriver: driver,
  backend,
  page,
  context,
}) => {
  await driver.startsCheck();
  // Only calls to the back-end fail. The page and its files can still be loaded.
  await context.route('**/DataServices/**', (route) => route.abort());
  await driver.touchCell(4);
  expect(await driver.signsOff()).toMatch(SENT_LATER);
  await driver.goesOn('mainpage', 'Main page');
  expect(getSentChecks(backend)).toEqual([]);

  // The network has to be back before the reload, because the restarted app is expected to send
  // the waiting check.
  await context.unroute('**/DataServices/**');
  await page.reload();
  await driver.sees('mainpage', 'Main page');
  await expect.poll(() => getSentChecks(backend).length).toBe(1);
  await expect.poll(() => countWaiting(page)).toBe(0);
  // The list is compared again after the queue is empty. It must have exactly one entry, so a
  // second request that came after the first poll would be noticed.
  expect(getSentChecks(backend)).toMatchObject([
    { Reqdata: { VehicleCheckList: { VehicleCheckResultElement: [{ Value: 'OK' }] } } },
  ]);
});

test('the driver has to correct an unreadable mileage, but does not have to wait for the network', async ({
  readyDriver: driver,
  page,
  context,
}) => {
  // Two digits after the dot fit neither a group of thousands nor a whole number, unlike
  // `120.000`. With a space as separator, as in `120 000` below, the mileage is accepted.
  await driver.entersVehicle({ mileage: '120.00' });
  const ok = driver.screen.locator('.mox_icons_ok');
  // The attribute is null as long as the button is enabled, so any value means that the driver
  // cannot go on.
  await expect.poll(() => ok.getAttribute('disabled')).not.toBeNull();
  await page.screenshot({ path: pictureFile('unreadable mileage') });
  await driver.screen.locator('.data-invalid').fill('120 000');
  await driver.goesOn('viewVehicleCheckList', 'Departure checklist');
  // The handler never finishes, so a request is neither answered nor refused. This differs from
  // `abort()`, where the app learns of the failure at once.
  await context.route('**/DataServices/**', () => new Promise(() => undefined));
  await driver.touchCell(4);
  const start = Date.now();
  expect(await driver.signsOff()).toMatch(SENT_LATER);
  // The request itself would wait for minutes.
  expect(Date.now() - start).toBeLessThan(60_000);
});

test('a signed check arrives exactly once, even if the app is killed right after the signature', async ({
  context,
  readyDriver: driver,
  backend,
  page,
}) => {
  await driver.startsCheck();
  await driver.touchCell(4);
  // The back-end receives the check, but its answer does not reach the app. So the app cannot know
  // that the check has arrived.
  backend.prepare(CHECK, { lost: 'silent' });
  // Not awaited, because the page is killed before this can end. The empty handler keeps the
  // expected rejection from failing the test.
  driver.signsOff().catch(() => undefined);
  await expect.poll(() => getSentChecks(backend).length).toBe(1);
  await kill(page);

  // A new page in the same context finds the data that the killed one has stored.
  const next = new Driver(await context.newPage());
  await next.page.goto('/');
  await next.sees('mainpage', 'Main page');
  // Two requests are right here: the app has to repeat what was not confirmed. The repetition has
  // the same `UniqueRequestId`, and so the back-end keeps a single check.
  await expect.poll(() => getSentChecks(backend).length).toBe(2);
  await expect.poll(() => countWaiting(next.page)).toBe(0);
  const [first, second] = getSentChecks(backend);
  expect(second.RequestBasisData.UniqueRequestId).toBe(first.RequestBasisData.UniqueRequestId);
  expect(backend.state.vehicleChecks).toHaveLength(1);
});

test('an unfinished check continues after the app was killed', async ({
  context,
  readyDriver: driver,
  page,
}) => {
  await driver.startsCheck();
  await driver.opens('Brakes');
  await driver.marks('Other');
  await driver.sees('editRemark', 'Remark');
  await driver.screen.locator('textarea').fill('They squeal');
  await driver.goesOn('viewVehicleCheckListParts', 'Brakes');
  const kept = "SELECT name FROM persistant_data WHERE value LIKE '%They squeal%'";
  // The page can change before the remark is stored. Killing the app without this wait could lose
  // the remark and make the test fail at random.
  await expect.poll(() => runSql(page, kept)).toHaveLength(1);
  await kill(page);

  const next = new Driver(await context.newPage());
  await next.page.goto('/');
  await next.sees('mainpage', 'Main page');
  // First, the driver sees the defect from before.
  await next.entersVehicle();
  await next.goesOn('viewDamageReport', 'Defects found (1)');
  await next.page.screenshot({ path: pictureFile('check that goes on') });
  await next.goesOn('viewVehicleCheckList', 'Departure checklist');

  // A check that the driver has cancelled does not come back.
  await next.touchCell(3);
  await next.goesOn('mainpage', 'Main page');
  await next.startsCheck();
});

test('a check in the queue is no longer an unfinished one, whenever the app is killed', async ({
  readyDriver: driver,
  page,
}) => {
  await driver.startsCheck();
  await driver.opens('Brakes');
  await driver.marks('Leaks');
  const count = "SELECT COUNT(*) AS count FROM persistant_data WHERE name LIKE 'unfinished%'";
  // Shows that the query does find an unfinished check. Otherwise, the count of 0 at the end would
  // prove nothing.
  await expect.poll(() => runSql(page, count)).toEqual([{ count: 1 }]);
  // The trigger notes how many unfinished checks exist at the very moment when a row enters the
  // queue. If the app removed the unfinished check only afterwards, the note would be 1, and a
  // kill between the two steps would leave the check in both places.
  await runSql(page, 'CREATE TABLE found (count)');
  await runSql(
    page,
    `CREATE TRIGGER look AFTER INSERT ON webservice_queue BEGIN INSERT INTO found ${count}; END`,
  );
  await driver.leavesArea();
  await driver.goesOn('viewVehicleCheckResultList', 'Defect list');
  await driver.touchCell(4);
  await driver.signsOff();
  // One row also means that only one entry was added to the queue.
  expect(await runSql(page, 'SELECT count FROM found')).toEqual([{ count: 0 }]);
});

test('a refused check is not reported as a success, and stays in the queue', async ({
  readyDriver: driver,
  backend,
  page,
}) => {
  await driver.startsCheck();
  await driver.touchCell(4);
  // Here the back-end does answer, but with a status name other than `OK`. The driver has to see
  // the same message as without a network.
  backend.prepare(CHECK, { statusName: 'InvalidData' });
  expect(await driver.signsOff()).toMatch(SENT_LATER);
  expect(await countWaiting(page)).toBe(1);
});

test('a trailer has its own areas in the check list', async ({ readyDriver: driver, backend }) => {
  await driver.startsCheck({ trailer: 'tr-ai 1' });
  await driver.screen.getByText('Trailer', { exact: true }).waitFor();
  await driver.touchCell(4);
  expect(await driver.signsOff()).toBe(DONE);
  const [{ Reqdata }] = getSentChecks(backend);
  // The order counts: first the vehicle, then its trailer. The number typed as `tr-ai 1` arrives
  // in capitals.
  expect(Reqdata.VehicleCheckList.VehicleCheckResultElement[0].AddInfo.VehicleList).toMatchObject([
    { Type: 'LKW', RegistrationNo: 'AB-CD 123' },
    { Type: 'TRAILER', RegistrationNo: 'TR-AI 1' },
  ]);
});

/** In these tests, values in the settings are wrong. Everything else must still work. */
import { startup } from '../../src/settings/startup';
import { configure } from './appDatabase';
import { expect, pictureFile, test } from './browserTest';

/**
 * Three expressions that fail in different ways: the first has a quote that is never closed and
 * cannot be parsed, the second is a bare name without quotes, and the third parses but throws when
 * it is evaluated.
 */
const faults = ["'menu.theme", 'menuTheme', "(function () { throw new Error('no theme'); })()"];

test('entries of the main menu with typing errors are still shown, and can start a check', async ({
  readyDriver: driver,
  page,
  pageErrors,
}) => {
  const [check, ...others] = startup().mainpage.entries;
  // Three faults in four members give 12 entries. The computed key comes after the spread, so it
  // replaces the intact member, and each copy has exactly one fault.
  const faulty = faults.flatMap((fault) =>
    ['caption', 'visible', 'enable', 'attr'].map((name) => ({
      ...check,
      subCaption: "'faulty'",
      [name]: fault,
    })),
  );
  await configure(page, { startup: { mainpage: { caption: faults[0], entries: [...faulty, ...others] } } });
  const entries = driver.screen.locator('.mox-menu > li:visible');
  await expect.poll(() => entries.count()).toBe(faulty.length + others.length);
  await page.screenshot({ path: pictureFile('faulty menu'), fullPage: true });
  // The intact entry was left out of the list, so the check has to start from one of its faulty
  // copies.
  await entries.filter({ hasText: 'Departure control' }).first().click();
  await driver.sees('viewVehicleData', 'Vehicle data');
  await driver.screen.locator('input:visible').first().fill('E-EE 5');
  await driver.goesOn('viewVehicleCheckList', 'Departure checklist');
  await driver.touchCell(4);
  expect(await driver.signsOff()).toBe('Departure check successfully finished!');
  const reported = pageErrors.splice(0);
  // A set drops duplicates, so equal sizes mean that no error was reported twice.
  expect(reported).toHaveLength(new Set(reported).size);
  for (const fault of faults) expect(reported.join()).toContain(`Class bindings value: enable: ${fault}`);
});

// Each object becomes a test of its own. The mistakes range from a stray space in a value to whole
// sections that are null or a mere word.
test.for([
  {
    core: {
      theme: { defaultTheme: 'mox-theme-b ', tileLayout: null },
      language: { defaultUserLanguage: 'de ' },
      registration: { driver: null, coDriver: null, vehicle: null, trailer: null },
      masterData: { storagePoints: null },
      groupage: { reminder: null },
    },
  },
  {
    core: { theme: null, language: null, registration: null, geo: null, geoFencing: null, masterData: null },
  },
  { core: 'none', startup: 'none', vehicleCheck: 'none', vehicleCheckReminder: 'none', masterData: 'none' },
  {
    startup: { mainpage: null },
    masterData: { statusVehicleCheck: null, templates: { vehicleCheck: { checkList: null } } },
  },
])('unusable settings count as missing: %j', async (settings, { openApp, driver, page }) => {
  await openApp();
  await driver.setsUp();
  await configure(page, settings);
  await driver.sees('mainpage', 'Main page');
  // The first case names mox-theme-b with a space at its end. That value is expected to be
  // ignored, not trimmed, so theme a must appear there too.
  expect(await page.evaluate(() => document.body.className)).toContain('mox-theme-a');
  await driver.startsCheck();
});

test('a check arrives although the settings for the connection to the back-end contain mistakes', async ({
  readyDriver: driver,
  backend,
  page,
}) => {
  // The address ends in a space, and 'false' is a text, which a plain condition would take as
  // true.
  const backendCommunication = {
    backendUrl: `${backend.url}/DataServices/ `,
    dataLockParams: [60, 1000],
    trainingMode: 'false',
  };
  const workflowStepTimeouts = { workflow: 'vehicleCheck', step: 'viewSignature', timeout: '60' };
  await configure(page, { core: { backendCommunication, workflowStepTimeouts } });
  await driver.startsCheck();
  await driver.touchCell(4);
  expect(await driver.signsOff()).toBe('Departure check successfully finished!');
  // The message on the screen does not prove that the check was sent, so the state of the back-end
  // is read too.
  expect(backend.state.vehicleChecks).toHaveLength(1);
});

test('a check can be completed although the configuration of its pages contains mistakes', async ({
  readyDriver: driver,
  backend,
  page,
  pageErrors,
}) => {
  const brakes = { '.status': 'BR', '.info': true, leaks: { '.flags': { remark: 'optional' } } };
  await configure(page, {
    startup: { mainpage: { entries: { check: { caption: "'menu.vehicleCheck'" } } } },
    vehicleCheck: {
      vehicleData: null,
      vehicleCheckList: [],
      vehicleCheckSignature: 'none',
      vehicleCheckResultList: { footerBtn3: null },
      followWorkflow: null,
    },
    masterData: {
      // The mistakes: a missing bracket, a member that no page has, and an incomplete object.
      dataDefinition: [{ type: ['milage'], validateRules: [{ check: { match: '^[0-9{1,7}$' } }] }],
      templates: {
        vehicleCheck: { checkResultList: '<div data-bind="text: defects">Defects</div>' },
        signature: { signatureVehicleCheck: '{ "type": "mox-canvas", ' },
      },
      statusVehicleCheck: [{ status: { truck: { brakes } } }],
    },
  });
  await driver.startsCheck();
  await driver.opens('Brakes');
  await driver.marks('Leaks');
  await driver.leavesArea();
  await driver.goesOn('viewVehicleCheckResultList', 'Defects found (1)');
  await driver.touchCell(4);
  expect(await driver.signsOff()).toBe('Departure check successfully finished!');
  await driver.goesOn('mainpage', 'Main page');
  // toMatchObject ignores further members but compares the lengths of arrays: exactly one check
  // with one vehicle and one defect must have arrived. The value joins the names of the area and
  // the item.
  expect(backend.state.vehicleChecks).toMatchObject([
    { AddInfo: { VehicleList: [{ Mileage: 120000, StatusList: [{ Value: 'brakes.leaks' }] }] } },
  ]);
  // The bracket in '^[0-9{1,7}$' is never closed, so no regular expression can be made from it.
  // The mileage still gets through, and the mistake is reported.
  expect(pageErrors.splice(0).join()).toContain('Unable to use the input rules.');
});

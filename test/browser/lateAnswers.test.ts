/** In these tests, the back-end answers late, and returns licence plates in another format. */
import { configure, runSql } from './appDatabase';
import { expect, test as plainTest } from './browserTest';

const REGISTER = 'Registration/json/RegisterToDevice';

interface Vehicle {
  No: string;
  RegistrationNo: string;
}

/** If set, registrations are only answered when this promise has resolved. */
let reception: Promise<void> | undefined;

const test = plainTest.extend('operations', {
  // Registers the device, then rewrites the vehicle in the answer: 'E-EE 5' becomes the number
  // 'N-EEE5' and the plate 'EEE5'. An answer without a vehicle stays as it is. While reception is
  // unset, the await holds nothing up.
  [REGISTER]: async ({ parameters }, { devices }) => {
    await reception;
    const Result = devices.register(parameters.Reqdata);
    const vehicle = Result.Vehicle as Vehicle | undefined;
    const plate = vehicle?.No.replace(/[\s-]/g, '');
    return { Result: vehicle ? { ...Result, Vehicle: { No: `N-${plate}`, RegistrationNo: plate } } : Result };
  },
});

test('the entries of the driver stay, even if the answer about the last lorry comes late', async ({
  readyDriver: driver,
  backend,
  context,
}) => {
  const countAnswers = () => backend.requests.filter(({ operation }) => operation === REGISTER).length;
  // A locator searches anew at each use, so this is the first visible field of whatever page is
  // shown.
  const plate = driver.screen.locator('input:visible').first();
  const getVehicle = () => {
    const { VehicleList } = backend.state.vehicleChecks.at(-1)?.AddInfo ?? {};
    const [{ No, RegistrationNo, Mileage }] = VehicleList as (Vehicle & { Mileage: number })[];
    return [No, RegistrationNo, Mileage];
  };

  await context.setOffline(true);
  await driver.startsCheck({ plate: 'E-EE 5' });
  await driver.touchCell(4);
  await driver.signsOff();
  await driver.goesOn('mainpage', 'Main page');
  await driver.entersVehicle({ plate: 'F-FF 6', mileage: '6000' });
  // Without a further registration, the unchanged plate below would prove nothing, so the requests
  // are counted before the network returns.
  const before = countAnswers();
  await context.setOffline(false);
  await expect.poll(() => backend.state.vehicleChecks.length).toBe(1);
  expect(countAnswers()).toBeGreaterThan(before);
  expect(await plate.inputValue()).toBe('F-FF 6');
  await driver.goesOn('viewVehicleCheckList', 'Departure checklist');
  await driver.touchCell(4);
  await driver.signsOff();
  await expect.poll(() => backend.state.vehicleChecks.length).toBe(2);
  // The typed 'F-FF 6' has taken the format of the answer, and the text '6000' has become a
  // number.
  expect(getVehicle()).toEqual(['N-FFF6', 'FFF6', 6000]);

  await driver.goesOn('mainpage', 'Main page');
  await context.setOffline(true);
  // Nothing is typed this time: the page offers FFF6, the plate from the last answer. The check is
  // signed offline, so no new answer supplies a number with N-, and FFF6 is expected for both.
  await driver.touch('Departure control');
  await driver.sees('viewVehicleData', 'Vehicle data');
  await driver.goesOn('viewVehicleCheckList', 'Departure checklist');
  await driver.touchCell(4);
  await driver.signsOff();
  await context.setOffline(false);
  await expect.poll(() => backend.state.vehicleChecks.length).toBe(3);
  expect(getVehicle(), 'the lorry that the page has offered').toEqual(['FFF6', 'FFF6', 6000]);
});

test('the driver can continue after a check without waiting for the network, and the lorry is registered later', async ({
  readyDriver: driver,
  backend,
  context,
  page,
}) => {
  await configure(page, {
    vehicleCheck: { useVehicleCheckForUnregisteredVehicle: true, registerVehicleAfterVehicleCheck: "'ask'" },
  });
  await driver.sees('mainpage', 'Main page');
  await driver.startsCheck({ plate: 'E-EE 5' });
  // The function passed to Promise runs at once, so answer is the real resolver before it is
  // called.
  let answer = () => {};
  const silence = new Promise<void>((resolve) => {
    answer = resolve;
  });
  // Holds the requests instead of aborting them: the app gets neither an answer nor an error until
  // answer is called.
  await context.route('**/DataServices/**', async (route) => {
    await silence;
    await route.continue();
  });
  await driver.touchCell(4);
  expect(await driver.signsOff()).toContain('will automatically be transmitted');
  await driver.goesOn('viewConfirmRegisterVehicle', 'E-EE 5');
  await driver.goesOn('mainpage', 'Main page');
  const getPlates = () =>
    backend.requests.flatMap(({ parameters }) => parameters.Reqdata?.Vehicle?.RegistrationNo ?? []);
  expect(getPlates()).toEqual([]);
  answer();
  await expect.poll(getPlates).toEqual(['E-EE 5']);
});

test('a lorry is still the same if the back-end returns its plate in another format', async ({
  readyDriver: driver,
}) => {
  let answer = () => {};
  // The tests of this file share reception, so answer must be called before any later registration
  // can finish.
  reception = new Promise((resolve) => {
    answer = resolve;
  });
  await driver.startsCheck({ plate: 'E-EE 5' });
  await driver.opens('Brakes');
  await driver.marks('Leaks');
  await driver.leavesArea();
  await driver.goesBack('viewVehicleData', 'Vehicle data');
  // The answer comes only now, after a defect has been marked, so the plate changes from E-EE 5 to
  // EEE5 in the middle of the check.
  answer();
  await expect.poll(() => driver.screen.locator('input:visible').first().inputValue()).toBe('EEE5');
  await driver.goesOn('viewVehicleCheckList', 'Departure checklist');
});

test('in an app of the type SMART, another lorry is checked with its own plate and number', async ({
  readyDriver: driver,
  context,
  page,
}) => {
  await driver.startsCheck({ plate: 'E-EE 5' });
  // Takes effect at the next load, before the scripts of the page run. The setter lets the page
  // assign its own configuration, but replaces the type in it.
  await page.addInitScript(() => {
    let config = {};
    Object.defineProperty(window, 'baseConfig', {
      get: () => config,
      set: (given) => {
        config = { ...given, env: { ...given.env, type: 'SMART' } };
      },
    });
  });
  await page.reload();
  await driver.sees('mainpage', 'Main page');
  // The checks stay in the queue, where the test can read them.
  await context.route('**/DataServices/**', (route) => route.abort());
  // F-FF 6 is new and gets no answer, so its plate also serves as its number. e-ee 5 must be
  // recognised as the lorry registered above despite the small letters, and get N-EEE5.
  for (const plate of ['F-FF 6', 'e-ee 5']) {
    await driver.startsCheck({ plate });
    await driver.touchCell(4);
    await driver.signsOff();
    await driver.goesOn('mainpage', 'Main page');
  }
  // The quote at the start opens an SQL string, which read closes after the name.
  const vehicle = "'$.params.Reqdata.VehicleCheckList.VehicleCheckResultElement[0].AddInfo.VehicleList[0]";
  const read = (name: string) => `json_extract(parameters, ${vehicle}.${name}') AS ${name}`;
  const waiting = await runSql(
    page,
    `SELECT ${read('No')}, ${read('RegistrationNo')} FROM webservice_queue WHERE task_type = 'setVehicleCheckResult'`,
  );
  expect(waiting).toEqual([
    { No: 'F-FF 6', RegistrationNo: 'F-FF 6' },
    { No: 'N-EEE5', RegistrationNo: 'EEE5' },
  ]);
});

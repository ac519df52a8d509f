/**
 * The office says who drives what and who practises, before, during and after the check. The check opens by itself,
 * drivers take breaks, the app is killed: each check arrives for the driver and the lorry of its time, with what was found
 * on that one.
 */
import type { Page } from 'playwright-core';
import type { Backend } from '../../backend/backend';
import type { Devices } from '../../backend/devices';
import { createRandom, listSeeds } from '../../src/core/testing/random';
import { test as browserTest, expect, kill } from './browserTest';
import { Driver } from './driver';
import { type Change, ExpectedChecks, HOUR, type Registered, SECOND } from './expectedChecks';
import { prepareReminder } from './reminder';

const LORRIES = ['A-AA 1', 'B-BB 2', 'C-CC 3'];
/** The names of items, and their codes. */
const DEFECTS = { 'Fuel level': 'ENFL', 'Eng. oil level': 'ENOLE', 'Coolant level': 'ENCL' };

declare global {
  interface Window {
    /** The pages that the driver sees one after the other, by their steps. */
    shownSteps: string[];
  }
}

/**
 * Runs inside the page before the app's own scripts, and again on every load. A step is added only
 * if it differs from the last one, so many changes on one page leave a single entry. After
 * keepPage has emptied the list, the first change notes the current page again, even if it stayed
 * the same.
 */
function noteShownSteps(): void {
  window.shownSteps = [];
  const note = () => {
    const step = document.querySelector('.mox-active-page')?.getAttribute('data-mox-step') ?? 'none';
    if (window.shownSteps.at(-1) !== step) window.shownSteps.push(step);
  };
  // Naming an attributeFilter switches the observation of attributes on by itself. The class has
  // to be watched because it decides which page is active.
  const changes = { subtree: true, childList: true, attributeFilter: ['class'] };
  // The body does not exist yet when this script runs, so the observer can only be attached once
  // the document is parsed.
  document.addEventListener('DOMContentLoaded', () =>
    new MutationObserver(note).observe(document.body, changes),
  );
}

/**
 * This function is sent to the page as text, so it must not use anything else from this module.
 * isFree is false as soon as something outside the active page covers the point 200, 300. The
 * plate is only read on the page that has its field.
 */
const readState = async () => {
  // biome-ignore lint/suspicious/noExplicitAny: support finds the app there, too
  const { model } = (window as any).mox.main.application;
  const page = document.querySelector('.mox-active-page');
  const step = page?.getAttribute('data-mox-step');
  // A list that was never stored counts as empty, not as an error.
  const count = async (list: string) => JSON.parse((await model.loadPersistantData(list)) ?? '[]').length;
  return {
    step,
    isFree: !!document.elementFromPoint(200, 300)?.closest('.mox-active-page'),
    plate: step === 'viewVehicleData' ? page!.querySelector('input')!.value : undefined,
    driver: model.registration.getDriverId(),
    lorry: model.registration.getVehicleRegNo(),
    isPractising: model.isTrainingModeEnabled(),
    isPracticeWanted: model.isTrainingModeWanted(),
    waiting: await count('officeChanges'),
    toRepeat: await count('notedCouplings'),
  };
};

/**
 * Each check becomes one flat row: driver, plate, then the values found, sorted, because the order
 * in which defects are found is random. Values ENOLE and ENCL of driver 1 on the first lorry give
 * ['1', 'A-AA 1', 'ENCL', 'ENOLE'].
 */
const readChecks = ({ state }: Backend) =>
  state.vehicleChecks.map(({ AddInfo }) => {
    const { Origin, VehicleList } = AddInfo as {
      Origin: { DriverId: string };
      VehicleList: [{ RegistrationNo: string; StatusList: { Value: string }[] }];
    };
    const [{ RegistrationNo, StatusList }] = VehicleList;
    return [Origin.DriverId, RegistrationNo, ...StatusList.map(({ Value }) => Value).sort()];
  });

type Told = Parameters<Devices['register']>[0] & { Vehicle?: { No: string; RegistrationNo?: string } };

/** What the office has registered for a device that has to ask for it. */
class Office {
  registered: Partial<Registered> = {};
  /** How often it was asked. */
  questions = 0;
  /** Until then it answers nothing. */
  silence?: Promise<void>;

  async answer(told: Told, devices: Devices): Promise<object> {
    // Read before the wait below, so what the office registers while an answer is held back does
    // not alter that answer.
    const { driver, lorry } = this.registered;
    // A vehicle that the device has registered comes with its plate.
    if (!told.Vehicle || told.Vehicle.RegistrationNo) return { Result: devices.register(told) };
    // Counted before the silence, so that renew can see that a question has come in while its
    // answer is still pending.
    this.questions++;
    await this.silence;
    // Without a registered lorry the device gets its own vehicle back, still without a plate. A
    // missing driver adds nothing, so whatever the device told about its driver stays.
    const Vehicle = lorry ? { No: lorry, RegistrationNo: lorry } : told.Vehicle;
    return { Result: devices.register({ ...told, Vehicle, ...(driver && { Driver: { No: driver } }) }) };
  }
}

const test = browserTest
  .extend('office', () => new Office())
  .extend('operations', ({ office }) => ({
    'Registration/json/RegisterToDevice': ({ parameters }, { devices }) =>
      office.answer(parameters.Reqdata, devices),
  }));

/**
 * Each event is carried out on the app or the back-end and also told to ExpectedChecks; compare
 * then holds the two against each other. All choices come from random, so an added, dropped or
 * reordered draw changes the whole story of a seed.
 */
class Mornings {
  private expected!: ExpectedChecks;
  /**
   * Replaced by restart, so the page has to be taken from here each time and not kept across
   * steps.
   */
  private driver: Driver;
  /** What the clock of the device is ahead. */
  private offset = 0;
  private tours = 0;
  private readonly story: string[] = [];

  constructor(
    private readonly random: () => number,
    page: Page,
    private readonly backend: Backend,
    private readonly office: Office,
  ) {
    this.driver = new Driver(page);
  }

  async play(steps: number): Promise<void> {
    const { page } = this.driver;
    // Added to the context and not to the page, so the page that restart opens notes its steps,
    // too. It has to be there before the app is loaded.
    await page.context().addInitScript(noteShownSteps);
    await prepareReminder(page);
    // Lets the story begin at seven in the morning of the current day. If the test runs at 10:00,
    // the offset is minus three hours.
    this.offset = new Date().setHours(7, 0, 0, 0) - Date.now();
    this.expected = new ExpectedChecks(this.now());
    await page.goto('/');
    await this.driver.setsUp();
    await this.awaitConnection();
    await this.register({ driver: '1', lorry: LORRIES[0]! });
    await this.compare();
    try {
      for (let step = 0; step < steps; step++) await this.goOn();
    } catch (error) {
      // A failing step reports the whole story so far, with the times of the device, before the
      // actual message.
      throw new Error(`${this.story.join('\n')}\n${(error as Error).message}`, { cause: error });
    }
  }

  private async goOn(): Promise<void> {
    // One draw decides everything: 60% work, 5% restart, 5% renew, 10% register, 7% practise and
    // 13% pass. A draw of 0.83, for instance, switches practice. Renewing stays outside keepPage
    // because the driver may type during it and so open pages himself.
    const choice = this.random();
    if (choice < 0.6) await this.work();
    else if (choice < 0.65) await this.restart();
    else if (choice < 0.7) await this.renew();
    else
      await this.keepPage(() => {
        if (choice < 0.8) return this.register(this.chooseChange());
        if (choice < 0.87) return this.practise();
        return this.pass();
      });
    await this.compare();
  }

  /** Whatever happens while the driver touches nothing: he sees his page, or that of a new check. */
  private async keepPage(change: () => Promise<void>): Promise<void> {
    const { page } = this.driver;
    // Has to be read first, since the change moves the expected step along.
    const before = this.expected.step;
    await page.evaluate(() => {
      window.shownSteps = [];
    });
    await change();
    // Waits until the app has settled; otherwise a page that appears late would be missing from
    // the list read next.
    await this.compare();
    const shown = await page.evaluate(() => window.shownSteps);
    // Every page shown has to be the one before or the one expected now. An empty list passes,
    // while a page that only flashes up in between fails.
    expect([before, this.expected.step]).toEqual(expect.arrayContaining(shown));
  }

  private now = () => Date.now() + this.offset;

  private pick<Element>(list: readonly Element[]): Element {
    return list[Math.floor(this.random() * list.length)]!;
  }

  private tell(event: string): void {
    this.story.push(`${new Date(this.now()).toLocaleString()} ${event}`);
  }

  private async awaitConnection(): Promise<void> {
    await expect.poll(() => this.backend.pushes.devices.length).toBe(1);
  }

  /** It may be none, or nothing that a check is for. */
  private chooseChange(): Partial<Registered> {
    // Both values are drawn even if the variant picked next leaves one or both out, so each call
    // uses three random numbers.
    const change = { driver: this.pick(['1', '2']), lorry: this.pick(LORRIES) };
    return this.pick([change, { driver: change.driver }, { lorry: change.lorry }, {}]);
  }

  private async register(change: Partial<Registered>): Promise<void> {
    // While the device still has to ask, the change is dropped without a trace: nothing is pushed
    // and nothing expected.
    if (this.expected.isToAsk()) return;
    await this.leaveNoDoubt();
    this.tell(`the office registers ${JSON.stringify(change)}`);
    const { driver: DriverNo, lorry } = change;
    const RecData = { TourNo: `${++this.tours}`, DriverNo, VehicleNo: lorry, VehicleRegNo: lorry };
    this.backend.pushes.push({ RecType: 'MODIFY_REGISTRATION', RecData });
    this.expected.register(change, this.now());
  }

  /** The device has to ask for what has changed. The driver may have gone to work when the answer comes. */
  private async renew(): Promise<void> {
    const { expected, office } = this;
    await this.leaveNoDoubt();
    const change: Change = { ...this.chooseChange(), isAskedFor: true };
    // Merged into what is still unanswered: driver 2 from before and lorry C-CC 3 from now are
    // both given in the next answer. Only compare empties it, once the device no longer has to
    // ask.
    Object.assign(office.registered, change);
    // A late answer needs a question that arrives while the driver does nothing, since the test
    // waits for it before he types.
    const isLate = !expected.isPractising && !expected.isAtWork(this.now()) && this.random() < 0.5;
    this.tell(`the office wants to be asked: ${JSON.stringify(change)}${isLate ? ', and answers late' : ''}`);
    let answer = () => {};
    if (isLate)
      office.silence = new Promise((resolve) => {
        answer = resolve;
      });
    // Remembered before the push, so that the new question can be told from earlier ones.
    const { questions } = office;
    this.backend.pushes.push({ RecType: 'RENEW_REGISTRATION' });
    if (isLate) {
      await expect.poll(() => office.questions).toBeGreaterThan(questions);
      await this.type();
      // The promise stays resolved, so later questions are answered at once until a new silence is
      // set.
      answer();
    }
    expected.register(change, this.now());
  }

  /** He enters something that changes nothing. */
  private async type(): Promise<void> {
    const { driver, expected } = this;
    this.tell('he types');
    if (expected.step === 'mainpage') {
      await driver.touch('Departure control');
      await driver.sees('viewVehicleData', 'Vehicle data');
      expected.open(true);
    }
    // The step is read again here, so a check that was just opened gets its input at once. Filling
    // in the registered plate leaves the value as it is.
    if (expected.step === 'viewVehicleData')
      await driver.screen.locator('input').first().fill(expected.registered.lorry);
    else if (expected.step === 'viewSignature')
      await driver.screen.getByPlaceholder('Driver name').fill('Erika Example');
    else {
      await driver.opens('Brakes');
      await driver.leavesArea();
    }
    expected.work(this.now());
  }

  private async practise(): Promise<void> {
    await this.leaveNoDoubt();
    const Enabled = this.random() < 0.5;
    this.tell(`practice is switched ${Enabled ? 'on' : 'off'}`);
    this.backend.pushes.push({ RecType: 'SET_TRAININGMODE', RecData: { Enabled } });
    this.expected.practise(Enabled, this.now());
  }

  /** He can do so where he finds the settings of the app. */
  private async practiseByHimself(): Promise<void> {
    const { driver, expected } = this;
    await driver.screen.getByRole('banner').click();
    const isWanted = this.random() < 0.7;
    this.tell(`the driver switches practice ${isWanted ? 'on' : 'off'}`);
    // biome-ignore lint/suspicious/noExplicitAny: support finds the app there, too
    const change = (isOn: boolean) => (window as any).mox.main.application.model.setTrainingMode(isOn, true);
    await driver.page.evaluate(change, isWanted);
    expected.practise(isWanted, this.now());
    // If the switch did not take effect at once, a check is in the way, and the app shows a
    // message instead, which he has to leave first.
    if (expected.isPractising === isWanted) {
      await this.compare();
      // He is not told of what the office wants next.
      // biome-ignore lint/suspicious/noExplicitAny: support finds the app there, too
      await driver.page.evaluate(() => (window as any).mox.main.application.model.trainingMode.settle());
      return;
    }
    // The check that he has broken off is to go on first.
    await driver.sees('resultView', 'Finish your work first.');
    await driver.goesOn('mainpage', 'Main page');
  }

  /** A slow machine takes a while: it is to be clear whether the driver is at work again after his break. */
  private async leaveNoDoubt(): Promise<void> {
    // From 10 to 40 seconds after his return the clock is always moved on, below that in half of
    // the cases, and later not at all. After 25 seconds it jumps to 65.
    const time = this.expected.sinceReturn(this.now());
    if (time < 40 * SECOND && (time > 10 * SECOND || this.random() < 0.5)) await this.skip(40 * SECOND);
  }

  private async skip(time: number): Promise<void> {
    const from = this.now();
    await this.driver.page.clock.fastForward(time);
    // Has to grow by exactly what the page's clock jumped, or now and the device would disagree
    // from here on.
    this.offset += time;
    this.expected.pass(from, this.now());
  }

  private async pass(): Promise<void> {
    const hour = new Date(this.now()).getHours();
    // Hour 32 rolls over to 8:05 of the next day; at 14:00 that is 18 hours and 5 minutes away.
    const untilMorning = new Date(this.now()).setHours(24 + 8, 5, 0, 0) - this.now();
    // Two hours are listed twice to double their chance. Before eight the fourth entry is two
    // hours as well, so the next morning can only be picked from eight o'clock on. From 16:00 on,
    // it is the only choice.
    const breaks = [HOUR / 6, 2 * HOUR, 2 * HOUR, hour < 8 ? 2 * HOUR : untilMorning];
    const time = hour < 16 ? this.pick(breaks) : untilMorning;
    this.tell(`${(time / HOUR).toFixed(1)} hours pass`);
    await this.skip(time);
  }

  private async restart(): Promise<void> {
    this.tell('the app is killed');
    const { page } = this.driver;
    await kill(page);
    this.driver = new Driver(await page.context().newPage());
    await this.driver.page.goto('/');
    await this.driver.sees('mainpage', 'Main page');
    this.expected.restart(this.now());
    await this.awaitConnection();
  }

  private async work(): Promise<void> {
    const { driver, expected } = this;
    expected.touch(this.now());
    if (expected.step === 'mainpage') {
      if (this.random() < 0.2) return this.practiseByHimself();
      this.tell('the driver opens a check');
      await driver.touch('Departure control');
      expected.open(true);
      return;
    }
    // Looking counts as a touch, which was told above, but not as work, so this returns before the
    // call at the end.
    if (this.random() < 0.1) {
      this.tell('he looks at his page');
      await driver.screen.getByRole('banner').click();
      return;
    }
    if (expected.step === 'viewVehicleData') await this.enter();
    else if (expected.step === 'viewSignature') await this.sign();
    else if (expected.found.size < Object.keys(DEFECTS).length && this.random() < 0.6) await this.find();
    else {
      this.tell('he goes on');
      // Only a check with defects has the page that lists them; without any, the signature follows
      // directly.
      if (expected.found.size > 0) await driver.goesOn('viewVehicleCheckResultList', 'Defects found');
      await driver.goesOn('viewSignature', 'Departure check signature');
      expected.goOn();
    }
    expected.work(this.now());
  }

  /** The office does not know what he is just doing. */
  private async disturb(): Promise<void> {
    const { expected } = this;
    // Told before the office acts, because the driver's input came first.
    expected.work(this.now());
    if (this.random() < 0.7 || expected.isToAsk()) return;
    await this.register(this.chooseChange());
    // Waits until the app has noted the change, so that his next touch cannot overtake the push.
    await expect
      .poll(async () => (await this.driver.page.evaluate(readState)).waiting)
      .toBe(expected.waiting.length);
  }

  private async enter(): Promise<void> {
    const { screen, page, touchCell } = this.driver;
    const lorry = this.random() < 0.7 ? this.expected.registered.lorry : this.pick(LORRIES);
    this.tell(`he enters ${lorry}`);
    await this.choosePlate(lorry);
    // The office may interfere while the plate is entered but not yet confirmed.
    await this.disturb();
    await touchCell(4);
    const at = (step: string) => screen.and(page.locator(`[data-mox-step=${step}]`));
    // Another lorry may have defects that he found before, or this one.
    const [list, question, damages] = [
      at('viewVehicleCheckList'),
      at('viewChangedVehicle'),
      at('viewDamageReport'),
    ];
    // Whichever page comes first decides the way: the question may be followed by the damages or
    // by the list, and the damages lead to the list.
    await list.or(question).or(damages).waitFor();
    if (await question.isVisible()) await touchCell(3);
    await list.or(damages).waitFor();
    if (await damages.isVisible()) await touchCell(4);
    await list.waitFor();
    this.expected.enter(lorry);
  }

  private async choosePlate(lorry: string): Promise<void> {
    const { screen } = this.driver;
    const field = screen.locator('input').first();
    await field.click();
    const known = screen.locator('.mox-combobox-row:visible', { hasText: lorry });
    // Counting does not wait, so a plate that is not offered is typed without running into a
    // timeout.
    if ((await known.count()) > 0) await known.click();
    else await field.fill(lorry);
  }

  private async find(): Promise<void> {
    const { driver, expected } = this;
    // Leaves out what was already found. The list is never empty here, since work only calls this
    // while a defect is left.
    const left = Object.entries(DEFECTS).filter(([, code]) => !expected.found.has(code));
    const [name, code] = this.pick(left);
    this.tell(`he finds ${code}`);
    await driver.opens('Engine and drive');
    await driver.marks(name);
    await this.disturb();
    await driver.leavesArea();
    expected.find(code);
  }

  private async sign(): Promise<void> {
    const { driver, expected } = this;
    this.tell('he signs');
    if (expected.found.size > 0) await driver.touch('Ready for travel');
    await driver.signs();
    await this.disturb();
    await driver.signsOff();
    expected.sign(this.now());
    await driver.goesOn('mainpage', 'Main page');
  }

  private async compare(): Promise<void> {
    const { step, registered, isPractising, isPracticeWanted, waiting, toRepeat, arrived } = this.expected;
    const { driver, lorry } = registered;
    await expect
      .poll(() => this.driver.page.evaluate(readState))
      .toEqual({
        step,
        isFree: true,
        plate: step === 'viewVehicleData' ? lorry : undefined,
        driver,
        lorry,
        isPractising,
        isPracticeWanted,
        waiting: waiting.length,
        toRepeat: toRepeat.length,
      });
    // The order counts, too: the checks have to arrive in the expected sequence, without doubles.
    await expect.poll(() => readChecks(this.backend)).toEqual(arrived);
    // Forgets the answer once it was fetched, so that it does not leak into the next renewal.
    if (!this.expected.isToAsk()) this.office.registered = {};
  }
}

test.for(listSeeds(2))('random mornings %i', async (seed, { page, backend, office }) => {
  await new Mornings(createRandom(seed), page, backend, office).play(30);
});

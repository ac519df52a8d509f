/**
 * The office changes the registration and training mode before, during and after checks. Checks open by themselves,
 * drivers take breaks, and the app is killed. Each check must arrive for the right driver and lorry, with the defects
 * of this lorry.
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
    /** The steps of all pages that the driver has seen. */
    shownSteps: string[];
  }
}

function noteShownSteps(): void {
  window.shownSteps = [];
  const note = () => {
    const step = document.querySelector('.mox-active-page')?.getAttribute('data-mox-step') ?? 'none';
    if (window.shownSteps.at(-1) !== step) window.shownSteps.push(step);
  };
  const changes = { subtree: true, childList: true, attributeFilter: ['class'] };
  document.addEventListener('DOMContentLoaded', () =>
    new MutationObserver(note).observe(document.body, changes),
  );
}

const readState = async () => {
  // biome-ignore lint/suspicious/noExplicitAny: support finds the app there, too
  const { model } = (window as any).mox.main.application;
  const page = document.querySelector('.mox-active-page');
  const step = page?.getAttribute('data-mox-step');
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

// biome-ignore lint/suspicious/noExplicitAny: support finds the app there, too
const readTour = (): string => (window as any).mox.main.application.model.registration.getTourNo();

const readChecks = ({ state }: Backend) =>
  state.vehicleChecks.map(({ AddInfo }) => {
    const { Origin, VehicleList } = AddInfo as {
      Origin: { DriverId: string };
      VehicleList: [{ RegistrationNo: string; StatusList: { Value: string }[] }];
    };
    const [{ RegistrationNo, StatusList }] = VehicleList;
    return [Origin.DriverId, RegistrationNo, ...StatusList.map(({ Value }) => Value).sort()];
  });

type RegistrationRequest = Parameters<Devices['register']>[0] & {
  Vehicle?: { No: string; RegistrationNo?: string };
};

/** An office that only reports its changes when the device asks for them. */
class Office {
  registered: Partial<Registered> = {};
  /** How often the device has asked. */
  questions = 0;
  /** If set, the office only answers when this promise has resolved. */
  silence?: Promise<void>;

  async answer(request: RegistrationRequest, devices: Devices): Promise<object> {
    const { driver, lorry } = this.registered;
    // If the request contains a plate, the device registers this vehicle instead of asking.
    if (!request.Vehicle || request.Vehicle.RegistrationNo) return { Result: devices.register(request) };
    this.questions++;
    await this.silence;
    const Vehicle = lorry ? { No: lorry, RegistrationNo: lorry } : request.Vehicle;
    return { Result: devices.register({ ...request, Vehicle, ...(driver && { Driver: { No: driver } }) }) };
  }
}

const test = browserTest
  .extend('office', () => new Office())
  .extend('operations', ({ office }) => ({
    'Registration/json/RegisterToDevice': ({ parameters }, { devices }) =>
      office.answer(parameters.Reqdata, devices),
  }));

class Mornings {
  private expected!: ExpectedChecks;
  private driver: Driver;
  /** How many milliseconds the clock of the device is ahead. */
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
    await page.context().addInitScript(noteShownSteps);
    await prepareReminder(page);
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
      throw new Error(`${this.story.join('\n')}\n${(error as Error).message}`, { cause: error });
    }
  }

  private async goOn(): Promise<void> {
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

  /**
   * Makes a change while the driver touches nothing. The driver must only see the same page, or the page of a new
   * check.
   */
  private async keepPage(change: () => Promise<void>): Promise<void> {
    const { page } = this.driver;
    const before = this.expected.step;
    await page.evaluate(() => {
      window.shownSteps = [];
    });
    await change();
    await this.compare();
    const shown = await page.evaluate(() => window.shownSteps);
    expect([before, this.expected.step]).toEqual(expect.arrayContaining(shown));
  }

  private now = () => Date.now() + this.offset;

  private pick<Element>(list: readonly Element[]): Element {
    return list[Math.floor(this.random() * list.length)]!;
  }

  private log(event: string): void {
    this.story.push(`${new Date(this.now()).toLocaleString()} ${event}`);
  }

  private async awaitConnection(): Promise<void> {
    await expect.poll(() => this.backend.pushes.devices.length).toBe(1);
  }

  /** Returns a random change of the registration. Sometimes it changes neither the driver nor the lorry. */
  private chooseChange(): Partial<Registered> {
    const change = { driver: this.pick(['1', '2']), lorry: this.pick(LORRIES) };
    return this.pick([change, { driver: change.driver }, { lorry: change.lorry }, {}]);
  }

  private async register(change: Partial<Registered>): Promise<void> {
    if (this.expected.isToAsk()) return;
    await this.leaveNoDoubt();
    this.log(`the office registers ${JSON.stringify(change)}`);
    const { driver: DriverNo, lorry } = change;
    const RecData = { TourNo: `${++this.tours}`, DriverNo, VehicleNo: lorry, VehicleRegNo: lorry };
    this.backend.pushes.push({ RecType: 'MODIFY_REGISTRATION', RecData });
    this.expected.register(change, this.now());
    if (this.expected.waiting.length > 0) return;
    // The change may contain the registered driver and lorry, so only the tour shows that the device has applied it.
    await expect.poll(() => this.driver.page.evaluate(readTour)).toBe(RecData.TourNo);
  }

  /**
   * Changes the registration, and makes the device ask for it. The driver may begin to work before the answer comes.
   */
  private async renew(): Promise<void> {
    const { expected, office } = this;
    await this.leaveNoDoubt();
    const change: Change = { ...this.chooseChange(), isAskedFor: true };
    Object.assign(office.registered, change);
    const isLate = !expected.isPractising && !expected.isAtWork(this.now()) && this.random() < 0.5;
    this.log(`the office wants to be asked: ${JSON.stringify(change)}${isLate ? ', and answers late' : ''}`);
    let answer = () => {};
    if (isLate)
      office.silence = new Promise((resolve) => {
        answer = resolve;
      });
    const { questions } = office;
    this.backend.pushes.push({ RecType: 'RENEW_REGISTRATION' });
    if (isLate) {
      await expect.poll(() => office.questions).toBeGreaterThan(questions);
      await this.type();
      answer();
    }
    expected.register(change, this.now());
  }

  /** Lets the driver enter something that changes nothing. */
  private async type(): Promise<void> {
    const { driver, expected } = this;
    this.log('the driver types');
    if (expected.step === 'mainpage') {
      await driver.touch('Departure control');
      await driver.sees('viewVehicleData', 'Vehicle data');
      expected.open(true);
    }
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
    this.log(`practice is switched ${Enabled ? 'on' : 'off'}`);
    this.backend.pushes.push({ RecType: 'SET_TRAININGMODE', RecData: { Enabled } });
    this.expected.practise(Enabled, this.now());
  }

  /** Lets the driver switch training mode on or off, which is possible from the main menu. */
  private async switchTrainingMode(): Promise<void> {
    const { driver, expected } = this;
    await driver.screen.getByRole('banner').click();
    const isWanted = this.random() < 0.7;
    this.log(`the driver switches practice ${isWanted ? 'on' : 'off'}`);
    // biome-ignore lint/suspicious/noExplicitAny: support finds the app there, too
    const change = (isOn: boolean) => (window as any).mox.main.application.model.setTrainingMode(isOn, true);
    await driver.page.evaluate(change, isWanted);
    expected.practise(isWanted, this.now());
    if (expected.isPractising === isWanted) {
      await this.compare();
      // Waits until this is finished. Otherwise the driver could get a message about the next change by the office.
      // biome-ignore lint/suspicious/noExplicitAny: support finds the app there, too
      await driver.page.evaluate(() => (window as any).mox.main.application.model.trainingMode.settle());
      return;
    }
    // An unfinished check has to be completed first.
    await driver.sees('resultView', 'Finish your work first.');
    await driver.goesOn('mainpage', 'Main page');
  }

  /** Lets time pass if it would be uncertain on a slow machine whether the driver is at work again after a break. */
  private async leaveNoDoubt(): Promise<void> {
    const time = this.expected.sinceReturn(this.now());
    if (time < 40 * SECOND && (time > 10 * SECOND || this.random() < 0.5)) await this.skip(40 * SECOND);
  }

  private async skip(time: number): Promise<void> {
    const from = this.now();
    await this.driver.page.clock.fastForward(time);
    this.offset += time;
    this.expected.pass(from, this.now());
  }

  private async pass(): Promise<void> {
    const hour = new Date(this.now()).getHours();
    const untilMorning = new Date(this.now()).setHours(24 + 8, 5, 0, 0) - this.now();
    const breaks = [HOUR / 6, 2 * HOUR, 2 * HOUR, hour < 8 ? 2 * HOUR : untilMorning];
    const time = hour < 16 ? this.pick(breaks) : untilMorning;
    this.log(`${(time / HOUR).toFixed(1)} hours pass`);
    await this.skip(time);
  }

  private async restart(): Promise<void> {
    this.log('the app is killed');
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
      if (this.random() < 0.2) return this.switchTrainingMode();
      this.log('the driver opens a check');
      await driver.touch('Departure control');
      expected.open(true);
      return;
    }
    if (this.random() < 0.1) {
      this.log('the driver taps the header');
      await driver.screen.getByRole('banner').click();
      return;
    }
    if (expected.step === 'viewVehicleData') await this.enter();
    else if (expected.step === 'viewSignature') await this.sign();
    else if (expected.found.size < Object.keys(DEFECTS).length && this.random() < 0.6) await this.find();
    else {
      this.log('the driver goes on');
      if (expected.found.size > 0) await driver.goesOn('viewVehicleCheckResultList', 'Defects found');
      await driver.goesOn('viewSignature', 'Departure check signature');
      expected.goOn();
    }
    expected.work(this.now());
  }

  /** Sometimes changes the registration in the middle of the driver's work. The change has to wait. */
  private async disturb(): Promise<void> {
    const { expected } = this;
    expected.work(this.now());
    if (this.random() < 0.7 || expected.isToAsk()) return;
    await this.register(this.chooseChange());
    await expect
      .poll(async () => (await this.driver.page.evaluate(readState)).waiting)
      .toBe(expected.waiting.length);
  }

  private async enter(): Promise<void> {
    const { screen, page, touchCell } = this.driver;
    const lorry = this.random() < 0.7 ? this.expected.registered.lorry : this.pick(LORRIES);
    this.log(`the driver enters ${lorry}`);
    await this.choosePlate(lorry);
    await this.disturb();
    await touchCell(4);
    const at = (step: string) => screen.and(page.locator(`[data-mox-step=${step}]`));
    // The app may ask whether defects belong to another lorry, or show earlier defects of this one.
    const [list, question, damages] = [
      at('viewVehicleCheckList'),
      at('viewChangedVehicle'),
      at('viewDamageReport'),
    ];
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
    if ((await known.count()) > 0) await known.click();
    else await field.fill(lorry);
  }

  private async find(): Promise<void> {
    const { driver, expected } = this;
    const left = Object.entries(DEFECTS).filter(([, code]) => !expected.found.has(code));
    const [name, code] = this.pick(left);
    this.log(`the driver finds ${code}`);
    await driver.opens('Engine and drive');
    await driver.marks(name);
    await this.disturb();
    await driver.leavesArea();
    expected.find(code);
  }

  private async sign(): Promise<void> {
    const { driver, expected } = this;
    this.log('the driver signs');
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
    await expect.poll(() => readChecks(this.backend)).toEqual(arrived);
    if (!this.expected.isToAsk()) this.office.registered = {};
  }
}

test.for(listSeeds(2))(
  'each check of random morning %i arrives for the right driver and lorry',
  async (seed, { page, backend, office }) => {
    await new Mornings(createRandom(seed), page, backend, office).play(30);
  },
);

// @vitest-environment jsdom
/**
 * Screens go dark, phones end the app, the office registers and logs off. Whatever somebody finds is sent once, for its
 * lorry and in his name, and nobody stays registered for the next driver.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { vehicleCheck as settings } from '../../settings/vehicleCheck';
import type { BaseVm } from '../../viewmodel/baseVm';
import { tap } from '../../viewmodel/vehicleCheck/testing/startCheck';
import { startChecks } from './testing/startChecks';

type Device = Awaited<ReturnType<typeof startChecks>>;
type App = Awaited<ReturnType<Device['startApp']>>;

/** Plays words such as "pass:120". Each takes some seconds of the day. */
class Day {
  private app!: App;
  private vm!: BaseVm;
  private page = '';
  private push!: (event: string, data: object) => void;

  constructor(private readonly device: Device) {}

  private readonly words: Record<string, (value: string) => unknown> = {
    start: async () => {
      this.app = await this.device.startApp();
      const { followPushes } = await import('../../application/pushActions');
      const { Channel } = await import('../../application/controlChannelLogic');
      const { Container } = await import('../../core/dependencyInjection');
      const { ViewStep } = await import('../../core/steps/viewStep');
      followPushes({});
      this.push = (event, data) => Container.get(Channel).event.dispatch(event as never, data as never);
      ViewStep.showViewEvent.add(((viewmodel: BaseVm, { stepId }: { stepId: string }) => {
        this.vm = viewmodel;
        this.page = stepId;
      }) as never);
    },
    kill: async () => {
      await this.app.kill();
      await this.words.start!('');
    },
    lorry: (plate) => this.app.model.registration.setRegistration('WEB1', '', plate, plate),
    driver: (driverNo) => this.app.model.registration.change({ items: { driverNo } }).catch(() => undefined),
    /** The back-end writes the number of the driver in its own way. */
    answer: async (No) => {
      const answer = { Result: { Driver: { No } } };
      for (let count = 0; count < 9; count++)
        this.device.backend.prepare('Registration/json/RegisterToDevice', { answer });
      this.app.setOnline(true);
      await this.app.model.registration.requestCurrentRegistration();
    },
    user: (name) => this.app.model.registration.setUser(name),
    who: (name) => expect.poll(() => this.app.model.registration.getUserName()).toBe(name),
    office: (UserName) => this.push('modifyRegistration', { UserName }),
    officeOff: (UserName) => this.push('userUnregistered', { UserName, DateTime: new Date().toISOString() }),
    off: () => this.app.model.inactivity.onUserPresentChanged(false),
    on: () => {
      this.app.model.inactivity.onUserPresentChanged(true);
      document.body.dispatchEvent(new Event('touchstart', { bubbles: true }));
    },
    pass: async (minutes) => {
      vi.setSystemTime(Date.now() + Number(minutes) * 60_000);
      this.app.model.inactivity.logOffInactiveUser();
      await this.app.model.officeChanges.carryOut();
    },
    net: (state) => this.app.setOnline(state === 'on'),
    open: () => this.app.open(),
    list: () => this.goTo('viewVehicleCheckList', 'next'),
    plate: async (plate) => {
      await this.goTo('viewVehicleData', 'prev');
      this.vm.registration.vehicleRegNo(plate);
    },
    mark: (side) => tap(this.vm.vehicleCheck, `truck/tyres/airPressure/front${side}`),
    sign: async () => {
      await this.goTo('viewSignature', 'next');
      await this.step('next');
    },
    giveUp: async () => {
      await this.goTo('viewConfirmAbort', 'abort');
      await this.words.close!('');
    },
    close: async () => {
      this.vm.module.step('next');
      await this.vm.module.getPromise();
    },
  };

  async play(script: string): Promise<void> {
    for (const word of script.split(' ')) {
      const [name, value = ''] = word.split(':');
      vi.setSystemTime(Date.now() + 3000);
      await this.words[name!]!(value);
    }
  }

  private async goTo(page: string, result: string): Promise<void> {
    // Another plate is that of another lorry.
    while (this.page !== page) await this.step(this.page === 'viewChangedVehicle' ? 'abort' : result);
  }

  /** The check may have begun anew since the last page. */
  private async step(result: string): Promise<void> {
    this.page = '';
    this.vm.module.step(result);
    await expect.poll(() => this.page).not.toBe('');
  }
}

interface SentCheck {
  AddInfo: {
    Origin: { User?: string; DriverId?: string };
    VehicleList: {
      RegistrationNo: string;
      StatusList: { AddInfo?: { ReasonCodeList: { Code: string }[] } }[];
    }[];
  };
}

/** "eva L1 FL" for a low pressure at the front left of L1. */
const describeCheck = ({ AddInfo: { Origin, VehicleList } }: SentCheck): string =>
  [
    Origin.DriverId || Origin.User || '-',
    ...VehicleList.flatMap(({ RegistrationNo, StatusList }) => [
      RegistrationNo,
      ...StatusList.flatMap(({ AddInfo }) => AddInfo?.ReasonCodeList.map(({ Code }) => Code) ?? []),
    ]),
  ].join(' ');

// biome-ignore format: a table
test.each<[day: string, script: string, sent: string[]]>([
  // The screen changes in a check: its user is logged off when he has left it.
  ['the screen goes dark', 'user:eva open list mark:Left off on who:eva sign who:eva close who:', ['eva L1 FL']],
  ['a long break', 'user:eva open list mark:Left off pass:120 on who: mark:Right sign close', ['- L1 FL FR']],
  ['a long break, lit in the cradle', 'user:eva open list mark:Left off on pass:120 sign close who:', ['eva L1 FL']],
  ['the next user', 'user:eva open list off on sign close user:max who:max open list sign close who:max', ['eva L1', 'max L1']],
  // The phone ends the app in the dark.
  ['a kill', 'user:eva open list mark:Left off kill who:eva open list sign who:eva close who:', ['eva L1 FL']],
  ['a kill before he finds anything', 'user:eva open list off kill who: open list sign close', ['- L1']],
  ['a kill and a long break', 'user:eva open list mark:Left off pass:120 kill who: open list sign close', ['- L1 FL']],
  ['a kill, and dark once more', 'user:eva open list mark:Left off kill off on who: open list sign close', ['- L1 FL']],
  // The office
  ['logged off in a check', 'user:eva open list mark:Left officeOff:eva who:eva sign who: close', ['eva L1 FL']],
  ['logged off after a kill', 'user:eva open list mark:Left off kill officeOff:eva who: open list sign close', ['- L1 FL']],
  ['another one registered', 'user:eva open list off on office:max who:eva sign close who:max', ['eva L1']],
  // What somebody has found waits for him, and for whoever goes on unnamed.
  ['another lorry first', 'user:eva open list mark:Left off on plate:L2 list sign close open plate:L1 list sign close', ['eva L2', '- L1 FL']],
  ['a kill and another lorry first', 'user:eva open list mark:Left kill open plate:L2 list off pass:120 on sign close open plate:L1 list sign close', ['- L2', '- L1 FL']],
  ['a colleague first', 'user:eva open list mark:Left kill user:max open list sign close user:eva open list sign close', ['max L1', 'eva L1 FL']],
  ['who was logged off gives up his check', 'user:eva open list mark:Left off pass:120 kill who: open list giveUp open list sign close', ['- L1']],
  ['an unnamed colleague gives up his check', 'driver:7 open list mark:Left kill driver: open list mark:Right giveUp open list giveUp driver:7 open list sign close', ['7 L1 FL']],
  ['his number is known later', 'user:eva open list mark:Left kill driver:7 open list sign close', ['7 L1 FL']],
  ['only his number is known later', 'user:eva open list mark:Left off pass:120 kill who: driver:7 open list sign close', ['7 L1 FL']],
  ['his card is out', 'user:eva driver:7 open list mark:Left kill driver: open list sign close', ['eva L1 FL']],
  ['a colleague has put in his card', 'user:eva driver:7 open list mark:Left kill driver:8 open list sign close', ['8 L1']],
  ['his number has got zeros', 'net:off driver:7 open list mark:Left kill answer:0007 open list sign close', ['0007 L1 FL']],
  ['his number gets zeros in a break', 'net:off driver:7 open list mark:Left off pass:120 answer:0007 on list sign close', ['0007 L1 FL']],
])('%s', async (_, script, sent) => {
  vi.useFakeTimers({ toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
  const device = await startChecks({
    vehicleCheckSignature: { ...settings.vehicleCheckSignature, showSignatureField: false },
  });
  const day = new Day(device);
  await day.play(`start lorry:L1 ${script}`);
  const { vehicleChecks } = device.backend.state;
  await expect.poll(() => vehicleChecks.length).toBe(sent.length);
  expect((vehicleChecks as unknown as SentCheck[]).map(describeCheck)).toEqual(sent);
});

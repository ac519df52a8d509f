// @vitest-environment jsdom
/**
 * Screens go dark, phones kill the app, and the office registers users or logs them off. Every defect must be sent
 * once, with its lorry and in the name of the person who found it. Nobody may stay registered for the next driver.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { vehicleCheck as settings } from '../../settings/vehicleCheck';
import type { BaseVm } from '../../viewmodel/baseVm';
import { tap } from '../../viewmodel/vehicleCheck/testing/startCheck';
import { startChecks } from './testing/startChecks';

/**
 * Both types are derived from the return values of startChecks, so they follow it when its
 * functions change.
 */
type Device = Awaited<ReturnType<typeof startChecks>>;
type App = Awaited<ReturnType<Device['startApp']>>;

/** Plays commands such as "pass:120", which lets 120 minutes pass. Each command takes some seconds. */
class Day {
  /**
   * Replaced by each "start", also by the one inside "kill". Commands must read it when they run
   * and must not keep an older app.
   */
  private app!: App;
  /**
   * The view model of the page shown last. The listener that "start" adds sets it together with
   * the page.
   */
  private vm!: BaseVm;
  /**
   * The step id of the page shown last, or empty while the next page is awaited.
   */
  private page = '';
  private push!: (event: string, data: object) => void;

  constructor(private readonly device: Device) {}

  /**
   * Maps the name of a command to its action, which gets the text after the colon. Actions may
   * call each other through this table, as "kill" does with "start".
   */
  private readonly words: Record<string, (value: string) => unknown> = {
    start: async () => {
      // This has to come before the imports below. startApp resets the module registry, so modules
      // imported earlier would belong to the previous run, and their container and events would
      // not be those of the new app.
      this.app = await this.device.startApp();
      const { followPushes } = await import('../../application/pushActions');
      const { Channel } = await import('../../application/controlChannelLogic');
      const { Container } = await import('../../core/dependencyInjection');
      const { ViewStep } = await import('../../core/steps/viewStep');
      followPushes({});
      // Dispatches the event within the app, as if the office had sent it, so no connection for
      // pushes is needed.
      this.push = (event, data) => Container.get(Channel).event.dispatch(event as never, data as never);
      // Stays registered for the whole run, so that pages which appear without a call of step are
      // recorded too.
      ViewStep.showViewEvent.add(((viewmodel: BaseVm, { stepId }: { stepId: string }) => {
        this.vm = viewmodel;
        this.page = stepId;
      }) as never);
    },
    kill: async () => {
      // The old run has to be dead before the next one starts, because both use the same database.
      // That database is also what carries defects over the kill.
      await this.app.kill();
      await this.words.start!('');
    },
    // The plate also serves as the vehicle number, so "lorry:L1" registers L1 as both.
    lorry: (plate) => this.app.model.registration.setRegistration('WEB1', '', plate, plate),
    // An empty value, as in "driver:", removes the number. A rejection is ignored, so that scripts
    // can go on after "net:off".
    driver: (driverNo) => this.app.model.registration.change({ items: { driverNo } }).catch(() => undefined),
    /** The back-end answers with its own spelling of the driver's number. */
    answer: async (No) => {
      const answer = { Result: { Driver: { No } } };
      // The answers are prepared before the device goes online, so that the first request already
      // finds one.
      for (let count = 0; count < 9; count++)
        this.device.backend.prepare('Registration/json/RegisterToDevice', { answer });
      this.app.setOnline(true);
      await this.app.model.registration.requestCurrentRegistration();
    },
    user: (name) => this.app.model.registration.setUser(name),
    // Polls, because a user may be logged off some time after the command that causes it. "who:"
    // without a name expects that nobody is registered.
    who: (name) => expect.poll(() => this.app.model.registration.getUserName()).toBe(name),
    office: (UserName) => this.push('modifyRegistration', { UserName }),
    // The time comes from the faked clock, so it matches the minutes that the script has let pass.
    officeOff: (UserName) => this.push('userUnregistered', { UserName, DateTime: new Date().toISOString() }),
    off: () => this.app.model.inactivity.onUserPresentChanged(false),
    on: () => {
      // Presence alone is not all that happens when a driver returns: they also touch the screen,
      // so a touch follows.
      this.app.model.inactivity.onUserPresentChanged(true);
      document.body.dispatchEvent(new Event('touchstart', { bubbles: true }));
    },
    pass: async (minutes) => {
      // Moves the clock without firing any timer. The work that depends on elapsed time is
      // therefore started by hand: first the log-off for inactivity, then the changes that the
      // office has asked for.
      vi.setSystemTime(Date.now() + Number(minutes) * 60_000);
      this.app.model.inactivity.logOffInactiveUser();
      await this.app.model.officeChanges.carryOut();
    },
    net: (state) => this.app.setOnline(state === 'on'),
    open: () => this.app.open(),
    list: () => this.goTo('viewVehicleCheckList', 'next'),
    plate: async (plate) => {
      // Goes back as many pages as needed, then types the plate without leaving the page. The
      // "list" that follows takes the new plate over.
      await this.goTo('viewVehicleData', 'prev');
      this.vm.registration.vehicleRegNo(plate);
    },
    // A tap toggles the item. A second "mark:Left" after a kill therefore removes the restored
    // defect, which one of the scripts relies on.
    mark: (side) => tap(this.vm.vehicleCheck, `truck/tyres/airPressure/front${side}`),
    sign: async () => {
      // Stops at the signature first, then ends that page with one more step. The last page stays
      // open until "close", so that "who" can look at the user in between.
      await this.goTo('viewSignature', 'next');
      await this.step('next');
    },
    giveUp: async () => {
      // Leaves the check without signing it, so nothing is sent. The tests that use it look at
      // what the next check restores.
      await this.goTo('viewConfirmAbort', 'abort');
      await this.words.close!('');
    },
    close: async () => {
      // No page follows the last one, so step would wait in vain here. The promise of the module
      // tells when the check has ended.
      this.vm.module.step('next');
      await this.vm.module.getPromise();
    },
  };

  /**
   * Runs the commands one after another, because each relies on the state that the former one
   * left. "pass:120" is split into the name "pass" and the value "120", and a command without a
   * colon gets an empty value.
   */
  async play(script: string): Promise<void> {
    for (const word of script.split(' ')) {
      const [name, value = ''] = word.split(':');
      vi.setSystemTime(Date.now() + 3000);
      await this.words[name!]!(value);
    }
  }

  /**
   * Repeats the result until the page appears, and does nothing if it is already shown. After
   * "plate:L2", "list" sends "next", answers a page viewChangedVehicle with "abort", and goes on
   * with "next" up to the list.
   */
  private async goTo(page: string, result: string): Promise<void> {
    // The app asks whether a new plate belongs to the same lorry. In these tests, it never does.
    while (this.page !== page) await this.step(this.page === 'viewChangedVehicle' ? 'abort' : result);
  }

  /** Ends the page. The view model is read again each time, because the check may have been restarted. */
  private async step(result: string): Promise<void> {
    // Must be cleared before the step. Otherwise the poll would see the old page and return at
    // once, and a page that is shown twice in a row could not be noticed.
    this.page = '';
    this.vm.module.step(result);
    await expect.poll(() => this.page).not.toBe('');
  }
}

/**
 * The part of a sent check that describeCheck reads. The driver's number wins over the user's
 * name, so a defect that eva found and sends as driver 7 reads "7 L1 FL". Without either, the line
 * begins with "-".
 */
interface SentCheck {
  AddInfo: {
    Origin: { User?: string; DriverId?: string };
    VehicleList: {
      RegistrationNo: string;
      StatusList: { AddInfo?: { ReasonCodeList: { Code: string }[] } }[];
    }[];
  };
}

/** Describes a check, such as "eva L1 FL" for low pressure at the front left of L1. */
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
  // The screen goes dark during a check.
  ['a user whose screen went dark is logged off only after the check', 'user:eva open list mark:Left off on who:eva sign who:eva close who:', ['eva L1 FL']],
  ['a user is logged off after a long break, and the check continues without a name', 'user:eva open list mark:Left off pass:120 on who: mark:Right sign close', ['- L1 FL FR']],
  ['a user stays registered during a long break if the screen stays on', 'user:eva open list mark:Left off on pass:120 sign close who:', ['eva L1 FL']],
  ['only the user whose screen went dark is logged off, not the next one', 'user:eva open list off on sign close user:max who:max open list sign close who:max', ['eva L1', 'max L1']],
  // The phone kills the app.
  ['a user who has found a defect stays registered for the check after a kill', 'user:eva open list mark:Left off kill who:eva open list sign who:eva close who:', ['eva L1 FL']],
  ['a user who has found no defect is logged off after a kill', 'user:eva open list off kill who: open list sign close', ['- L1']],
  ['a user is logged off after a kill and a long break, and the defects stay', 'user:eva open list mark:Left off pass:120 kill who: open list sign close', ['- L1 FL']],
  ['a user is logged off if the screen goes dark after a kill, and the defects stay', 'user:eva open list mark:Left off kill off on who: open list sign close', ['- L1 FL']],
  // The office registers users or logs them off.
  ['a user whom the office logs off stays registered until the check is signed', 'user:eva open list mark:Left officeOff:eva who:eva sign who: close', ['eva L1 FL']],
  ['the office can log a user off at once after a kill, and the defects stay', 'user:eva open list mark:Left off kill officeOff:eva who: open list sign close', ['- L1 FL']],
  ['a user whom the office registers replaces the former one only after the check', 'user:eva open list off on office:max who:eva sign close who:max', ['eva L1']],
  // Defects wait for the person who found them, and for a driver who continues without a name.
  ['defects wait while another lorry is checked', 'user:eva open list mark:Left off on plate:L2 list sign close open plate:L1 list sign close', ['eva L2', '- L1 FL']],
  ['defects wait while another lorry is checked after a kill', 'user:eva open list mark:Left kill open plate:L2 list off pass:120 on sign close open plate:L1 list sign close', ['- L2', '- L1 FL']],
  ['defects wait while a colleague checks the same lorry', 'user:eva open list mark:Left kill user:max open list sign close user:eva open list sign close', ['max L1', 'eva L1 FL']],
  ['defects of a logged-off user are not shown again after somebody without a name has cancelled the check', 'user:eva open list mark:Left off pass:120 kill who: open list giveUp open list sign close', ['- L1']],
  ['defects of a driver are kept if a colleague without a name cancels the check', 'driver:7 open list mark:Left kill driver: open list mark:Right giveUp open list giveUp driver:7 open list sign close', ['7 L1 FL']],
  ['defects of a driver are shown again after a colleague without a name has cancelled the check', 'driver:7 open list mark:Left kill driver: open list giveUp open list sign close', ['- L1 FL']],
  ['defects of a driver are kept if a colleague without a name removes them and cancels the check', 'driver:7 open list mark:Left kill driver: open list mark:Left giveUp driver:7 open list sign close', ['7 L1 FL']],
  ['defects of a user are kept if a colleague without a name cancels the check', 'user:eva open list mark:Left kill off on who: open list giveUp open list sign close user:eva open list sign close', ['- L1', 'eva L1 FL']],
  ['defects of a user stay with their lorry if a colleague without a name checks another one', 'user:eva open list mark:Left kill off on who: open plate:L2 list sign close user:eva open plate:L1 list sign close', ['- L2', 'eva L1 FL']],
  ['defects are restored for a user whose driver number is registered later', 'user:eva open list mark:Left kill driver:7 open list sign close', ['7 L1 FL']],
  ['defects of a logged-off user are restored for a driver with a number', 'user:eva open list mark:Left off pass:120 kill who: driver:7 open list sign close', ['7 L1 FL']],
  ['defects are restored for a user whose driver card was removed', 'user:eva driver:7 open list mark:Left kill driver: open list sign close', ['eva L1 FL']],
  ['defects of a driver are not restored for another driver', 'user:eva driver:7 open list mark:Left kill driver:8 open list sign close', ['8 L1']],
  ['defects are restored for a driver to whose number the back-end has added zeros', 'net:off driver:7 open list mark:Left kill answer:0007 open list sign close', ['0007 L1 FL']],
  ['defects stay in the check of a driver to whose number the back-end adds zeros', 'net:off driver:7 open list mark:Left off pass:120 answer:0007 on list sign close', ['0007 L1 FL']],
])('%s', async (_, script, sent) => {
  // Only the date is faked. Timers stay real, because expect.poll and the short wait in the kill
  // of the app need them to run.
  vi.useFakeTimers({ toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
  // Without the field for the signature, "sign" can leave the page with a plain "next".
  const device = await startChecks({
    vehicleCheckSignature: { ...settings.vehicleCheckSignature, showSignatureField: false },
  });
  const day = new Day(device);
  // Each script begins with a running app and the registered lorry L1, so the table leaves both
  // out.
  await day.play(`start lorry:L1 ${script}`);
  const { vehicleChecks } = device.backend.state;
  // The checks may arrive after the script has ended, so their number is awaited before the
  // contents are compared. The order counts as well: the first check sent must match the first
  // entry.
  await expect.poll(() => vehicleChecks.length).toBe(sent.length);
  expect((vehicleChecks as unknown as SentCheck[]).map(describeCheck)).toEqual(sent);
});

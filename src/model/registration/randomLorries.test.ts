/**
 * Drivers, the office and boxes register and return lorries at random, while the network and the back-end fail. No
 * signed check waits for that, and in the end the device and the back-end agree on who drives what.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { Refusal } from '../../../backend/refusal';
import { createSqlitePlugin } from '../../../platform/testing/sqlite';
import { Container } from '../../core/dependencyInjection';
import { createRandom, listSeeds } from '../../core/testing/random';
import { CoupleState } from '../data/coupleState';
import { KillableRun } from '../repository/testing/killableRun';
import { RegistrationType } from '../utils/appConstants';
import { WebServiceClient } from '../webservice/client';
import { SetCoupleStateTask } from '../webservice/task/wsqTaskSetCoupleState';
import { SetVehicleCheckResultTask } from '../webservice/task/wsqTaskSetVehicleCheckResult';
import { make } from '../webservice/testing/requestTools';
import { sendFromNode } from '../webservice/testing/sendFromNode';
import { startTestBackend } from '../webservice/testing/startTestBackend';
import type { HttpAnswer, HttpRequest } from '../webservice/transport';
import { startRegistration } from './testing/startRegistration';

const MINUTE = 60_000;
const CHECK = 'VehicleCheck/json/SetVehicleCheckResultList';
const REGISTER = 'Registration/json/RegisterToDevice';
const COUPLE = 'DeviceCombinationRecognition/json/SetCoupleStateWithNos';
const { DRAVIK, MANUALLY } = RegistrationType;

// Only the clock is faked. `setTimeout` and the network run in real time, while `Date` stands
// still until a test advances it. The returned function restores the real clock after each test.
beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date', 'performance'] });
  return () => vi.useRealTimers();
});

const pause = (time: number) => new Promise((resolve) => setTimeout(resolve, time));
/**
 * What the device sees if no answer arrives. It cannot tell from this whether the back-end has
 * handled the request.
 */
const lost: HttpAnswer = { outcome: 'error', readyState: 1, status: 0, statusText: '', response: null };
const answer = (status: number, response: string): HttpAnswer => ({
  ...{ outcome: 'done', readyState: 4, status, statusText: '', response },
});
/** Failures that do not mean that the back-end refuses the request. */
const faults = [
  answer(500, ''),
  answer(200, '<html>'),
  answer(200, '{"ResponseData":{"StatusName":"UniqueRequestInProgress"}}'),
  answer(200, '{"ResponseData":{"StatusName":"InternalError"}}'),
];

/** The connection between the device and the back-end. */
class Connection {
  /** The answer to all registrations, if only these are to fail. */
  fault?: HttpAnswer;
  /**
   * An open connection delivers, a closed one fails at once, and a silent one fails only when the
   * state changes next.
   */
  private state: 'open' | 'silent' | 'closed' = 'open';
  private endSilence?: () => void;
  private silence?: Promise<void>;

  constructor(private readonly random: () => number) {}

  /**
   * Ends the former silence first, so that requests waiting in it fail now, also when one silence
   * follows another. The new promise then serves the requests sent from here on.
   */
  change(state: Connection['state']): void {
    this.state = state;
    this.endSilence?.();
    this.silence = new Promise((resolve) => {
      this.endSilence = resolve;
    });
  }

  /**
   * State and silence are read once at the start, so a change while the request is on its way does
   * not alter its outcome. An arrow function keeps `this` when the client gets it as its
   * transport.
   */
  readonly send = async (request: HttpRequest): Promise<HttpAnswer> => {
    const { state, silence } = this;
    const fault = request.url.includes('/Registration/') ? this.fault : undefined;
    if (state === 'open' && !fault) return sendFromNode(request);
    // Half of the failing requests still reach the back-end, except on a closed connection. The
    // device then repeats something that has already taken effect.
    if (state !== 'closed' && this.random() < 0.5) await sendFromNode(request);
    if (state === 'open') return fault!;
    if (state === 'silent') await silence;
    return lost;
  };
}

test.each(listSeeds(8))(
  'device and back-end agree on the registration after random day %i',
  async (seed) => {
    const random = createRandom(seed);
    // An element that is listed several times is picked more often. The list must not be empty.
    const pick = <Element>(list: readonly Element[]) => list[Math.floor(random() * list.length)]!;
    const connection = new Connection(random);
    const accepted: string[] = [];
    /**
     * Whether the back-end has refused the last lorry. It refuses names that begin with "!", and gives lorries that
     * begin with "E" another number.
     */
    let isRefused = false;
    const { state } = await startTestBackend({
      // A check that gets here twice is listed twice, so the comparisons below fail on a duplicate
      // as well as on a loss.
      [CHECK]: ({ parameters }) => {
        accepted.push(parameters.Reqdata.Plate);
        return {};
      },
      [REGISTER]: ({ parameters: { Reqdata } }, { devices }) => {
        const { Vehicle, ...others } = Reqdata;
        // Set anew by each registration request; one without a lorry resets it. The refusal is
        // thrown before `register`, so a driver in the same request is not registered either.
        isRefused = !!Vehicle?.No.startsWith('!');
        if (isRefused) throw new Refusal('InvalidData');
        // "E5" is registered as "N5", while "V5" keeps its number. Without a lorry in the request,
        // no `Vehicle` is passed on at all.
        const known = Vehicle && { Vehicle: { ...Vehicle, No: Vehicle.No.replace('E', 'N') } };
        return { Result: devices.register({ ...others, ...known }) };
      },
      [COUPLE]: ({ parameters }) => {
        if (parameters.Reqdata[0].VehicleNo2.startsWith('!')) throw new Refusal('InvalidData');
        return {};
      },
    });
    Container.get(WebServiceClient).transport = connection.send;

    // Created once, outside `start`, so that each new app finds what the former one has stored.
    const plugin = createSqlitePlugin();
    const start = async () => {
      const killable = new KillableRun(plugin);
      return { ...(await startRegistration(killable.plugin)), killable };
    };
    let app = await start();
    await app.registration.setDeviceId('12');
    const uniqueNo = app.registration.device.getUniqueDeviceId();
    const getKnown = () => state.devices.registrationOf(uniqueNo) as Record<string, { No: string }>;

    const signed: string[] = [];
    let count = 0;
    // Of six names, on average three get another number, two are kept and one is refused. The
    // counter makes each name unique.
    const name = () => `${pick([...'EEEVV!'])}${++count}`;
    const registerInTime = (no: string) => {
      const { registration } = app;
      // An empty number returns the lorry, and its type is then empty too. The last argument makes
      // the change online-only, so it is `resendIfFailed` that gets a failed one to the back-end
      // later.
      const changing = registration.setVehicleNo(no, no, '', '', no && MANUALLY, false, false, true);
      return registration.resendIfFailed(changing);
    };
    const changes: (() => Promise<unknown>)[] = [
      () => registerInTime(name()),
      () => registerInTime(''),
      () => app.registration.setVehicleNo(name(), ''),
      () => app.registration.setVehicleNo(name(), '', '', 'box', DRAVIK),
      () => app.registration.setDriverId(pick(['', `${++count}`])),
      () => app.registration.verifyRegistration(),
      // The office changes the registration on the device, or at the back-end.
      () => app.registration.change({ items: { vehicleNo: name(), driverNo: `${++count}` } }),
      () => {
        // Changes the lorry at the back-end alone and keeps the driver. The device learns of it by
        // the renewal.
        state.devices.setRegistration(uniqueNo, { ...getKnown(), Vehicle: { No: `V${++count}` } });
        return app.registration.verifyLater();
      },
      async () => {
        const trailerNo = name();
        await app.registration.setTrailer(trailerNo, trailerNo);
        const coupling = make(CoupleState, { action: 'ADD', trailerNo });
        await app.queue.enqueue(SetCoupleStateTask.create([coupling]));
      },
      () => app.queue.run(),
    ];
    // Rejections are expected while the network fails. What counts is the agreement at the end.
    const change = () => pick(changes)().catch(() => undefined);
    // A check counts as signed only once the queue has taken it.
    const sign = async () => {
      const Plate = `#${++count}`;
      await app.queue.enqueue(new SetVehicleCheckResultTask({ params: { Reqdata: { Plate } } }));
      signed.push(Plate);
    };
    // Ten of the nineteen entries start a change without waiting for it, so changes overlap with
    // each other and with the steps that follow.
    const steps: (() => unknown)[] = [
      ...Array<() => void>(10).fill(() => void change()),
      ...[sign, sign, sign],
      () => pause(random() * 30),
      () => vi.advanceTimersByTime(random() * 10 * MINUTE),
      () => connection.change(pick(['open', 'open', 'silent', 'closed'])),
      () => {
        connection.fault = pick([undefined, ...faults]);
      },
      async () => {
        // The fault for registrations may still be set here: checks have to get through even while
        // registrations fail.
        connection.change('open');
        await app.queue.run().catch(() => undefined);
        expect(accepted, 'no check waits').toHaveLength(signed.length);
      },
      async () => {
        connection.change('open');
        // The app dies after 0 to 19 calls within a change. The second run leaves it no calls, so
        // it also ends if it has survived the first.
        await app.killable.survives(Math.floor(random() * 20), change);
        await app.killable.survives(0, async () => undefined);
        app = await start();
      },
    ];
    for (let step = 0; step < 80; step++) await pick(steps)();

    const settle = async () => {
      // Runs at least 10 rounds, and at most 50 while tasks are waiting. Each moves the clock by
      // five minutes, so that postponed repeats become due; the short real pause lets work finish
      // that nobody awaits.
      for (let round = 0; round < 10 || (round < 50 && (await app.waiting()).length > 0); round++) {
        await app.queue.run().catch(() => undefined);
        await pause(5);
        vi.advanceTimersByTime(5 * MINUTE);
      }
    };
    connection.fault = undefined;
    connection.change('open');
    await settle();
    // Sorted, because only completeness matters here, not the order of arrival.
    expect(accepted.sort()).toEqual(signed.sort());
    // The back-end has refused the driver together with the last lorry. A valid lorry registers both.
    if (isRefused) await registerInTime('V0');
    await settle();
    const { Vehicle, Driver } = getKnown();
    const { registration } = app;
    // The device may hold "E5" or already the back-end's "N5"; the replacement makes both "N5". A
    // missing item counts as an empty number.
    expect([Vehicle?.No ?? '', Driver?.No ?? '']).toEqual([
      registration.getVehicleNo().replace('E', 'N'),
      registration.getDriverId(),
    ]);
  },
  300_000,
);

// @vitest-environment jsdom
/**
 * Drivers and the office register lorries, while the network fails, training mode begins and ends, and the app is
 * killed. In the end, the device and the back-end must have the same lorry: the one that was registered last.
 */
import { expect, test } from 'vitest';
import { createRandom, listSeeds } from '../../core/testing/random';
import { sendFromNode } from '../../model/webservice/testing/sendFromNode';
import type { HttpAnswer, HttpRequest } from '../../model/webservice/transport';
import { startBackendAndDevice } from '../testing/startBackendAndDevice';

/**
 * The device gets this answer for each request that is not sent in an open network, even if the
 * back-end has received the request.
 */
const lost: HttpAnswer = { outcome: 'error', readyState: 1, status: 0, statusText: '', response: null };
const pause = (time: number) => new Promise((resolve) => setTimeout(resolve, time));

test.each(listSeeds(2))(
  'device and back-end have the same lorry in the end: random run %i',
  async (seed) => {
    const random = createRandom(seed);
    const pick = <Element>(list: readonly Element[]) => list[Math.floor(random() * list.length)]!;
    const { backend, startApp } = await startBackendAndDevice();

    let network: 'open' | 'silent' | 'closed';
    let endSilence = () => undefined as unknown;
    let silence: Promise<unknown>;
    const setNetwork = async (state: typeof network) => {
      network = state;
      // Requests that wait in the former silence are released first. Once endSilence is replaced
      // below, nothing could end their promise any more.
      endSilence();
      silence = new Promise((resolve) => (endSilence = () => resolve(undefined)));
    };
    const send = async (request: HttpRequest): Promise<HttpAnswer> => {
      if (network === 'open') return sendFromNode(request);
      // The promise is kept here, because `silence` is replaced with the next change of the
      // network. In a closed network this is false, and the request fails at once.
      const answering = network === 'silent' && silence;
      // About half of the silent requests do reach the back-end. It then knows a change that the
      // device takes for failed.
      if (answering && random() < 0.5) await sendFromNode(request);
      await answering;
      return lost;
    };

    const start = async () => {
      // This need not be awaited: setNetwork contains no await, so the network is open when the
      // call returns.
      setNetwork('open');
      const { model, run } = await startApp();
      model.webService.client.transport = send;
      const register = (vehicleNo: string) => {
        // Failures are expected while the network is down. Only the state at the end of the run
        // counts.
        model.registration.change({ items: { vehicleNo } }).catch(() => undefined);
      };
      model.officeChanges.start({ register });
      return { model, run, register };
    };
    let app = await start();
    const items = { deviceId: '1', branch: '12', tourNo: '4711', driverNo: '7', vehicleNo: 'V0' };
    await app.model.registration.change({ items });

    /** The last registered vehicle. There are several if it is not certain which one was the last. */
    let meant = ['V0'];
    let count = 0;
    /**
     * Waits for a change of the training mode, because nothing can be entered meanwhile. Returns whether the app still
     * runs.
     */
    const isReady = async () => {
      const { model } = app;
      await model.trainingMode.changing;
      // A step that was cut off by `kill` may go on after the restart. It then finds another model
      // and must not enter anything.
      return model === app.model;
    };
    const enter =
      (register: (vehicleNo: string) => unknown, isReturned = false) =>
      async () => {
        if (!(await isReady())) return;
        const isPractice = app.model.isTrainingModeEnabled();
        // The counter makes each number unique, so a number tells which entry it came from. The
        // prefix of training mode is searched for in the requests at the end.
        const vehicleNo = isReturned ? '' : `${isPractice ? 'PRACTICE' : 'V'}${++count}`;
        // Changes that the office has made in training mode may still be waiting to be carried out.
        if (!isPractice) meant = [vehicleNo, ...(app.model.officeChanges.isAnyLeft() ? meant : [])];
        // Nothing is awaited between this call and the check below, so the device must show the
        // new number before any answer arrives.
        register(vehicleNo);
        expect(app.model.registration.getVehicleNo()).toBe(vehicleNo);
        await pause(random() * 30);
      };
    const registerInTime = (vehicleNo: string) => {
      const { registration } = app.model;
      const changing = registration.setVehicleNo(vehicleNo, vehicleNo, '', '', 'm', false, false, true);
      registration.resendIfFailed(changing).catch(() => undefined);
    };
    // Steps that are listed twice are picked twice as often. The functions read `app` when they
    // run, so they use the app that was started last.
    const steps = [
      enter(registerInTime),
      enter(registerInTime),
      enter(registerInTime, true),
      enter((vehicleNo) => app.register(vehicleNo)),
      async () => {
        if (!(await isReady())) return;
        // This is set before the note is awaited, so that it also holds if the app is killed
        // meanwhile.
        meant = [`V${++count}`];
        await app.model.officeChanges.note('register', meant[0]);
      },
      () => setNetwork('silent'),
      () => setNetwork('silent'),
      () => setNetwork('closed'),
      () => setNetwork('open'),
      async () => {
        const isOn = random() < 0.5;
        app.model.setTrainingMode(isOn);
        // In about one of five cases nothing is awaited, so that the next steps run during the
        // change.
        if (random() < 0.8) await expect.poll(() => app.model.trainingState.state).toBe(isOn ? 'on' : 'off');
      },
      async () => {
        app.model.registration.verifyRegistration().catch(() => undefined);
      },
      () => app.model.registration.verifyLater(),
      async () => {
        app.model.triggerDataTransmission().catch(() => undefined);
      },
    ];
    const kill = async () => {
      const before = meant;
      await app.run.survives(Math.floor(random() * 12), pick(steps));
      await app.run.survives(0, async () => undefined);
      app = await start();
      // The interrupted step may have taken effect or not, so both are accepted: with V3 before
      // and V4 entered in the step, either may be the last.
      meant = [...before, ...meant];
    };
    // `kill` is added only here, because it picks one of the steps itself and must not pick
    // another kill.
    for (let step = 0; step < 40; step++) await pick([...steps, kill])();

    setNetwork('open');
    app.model.setTrainingMode(false);
    await expect.poll(() => app.model.trainingState.state).toBe('off');
    await app.model.onlineTasks.run().catch(() => undefined);
    // The queue gets several runs with pauses, and a run that fails does not end the test. Only
    // the comparison below decides.
    for (let runs = 0; runs < 5; runs++) {
      await app.model.webserviceQueue.run().catch(() => undefined);
      await pause(50);
    }
    const { model } = app;
    const known = backend.state.devices.registrationOf(model.device.getUniqueDeviceId());
    // A missing vehicle counts as an empty number, which is what the device has after a vehicle
    // was returned.
    const { No = '' } = (known?.Vehicle ?? {}) as { No?: string };
    expect(No).toBe(model.registration.getVehicleNo());
    expect(meant).toContain(No);
    // Equal numbers at the end are not enough: no request of the whole run may contain a vehicle
    // from training mode.
    expect(JSON.stringify(backend.requests)).not.toContain('PRACTICE');
  },
  300_000,
);

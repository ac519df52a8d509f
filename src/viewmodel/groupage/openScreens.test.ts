// @vitest-environment jsdom
/**
 * Screens stay open while tours, messages and keys are updated, deleted and fetched again, and the app is killed from
 * time to time. In the evening, the back-end has every entry of the driver.
 */
import { expect, test } from 'vitest';
import { createRandom, listSeeds } from '../../core/testing/random';
import type { Message } from '../../model/data/message';
import { MiscItem } from '../../model/data/miscItem';
import { taskLevels } from '../../model/data/taskLevel';
import { enterStatuses } from '../../model/testing/workAtStop';
import type { GroupageVm } from '../groupageVm';
import { startBackendAndDevice } from '../testing/startBackendAndDevice';

/**
 * Plays random working days on a device against a simulated back-end, and compares what has
 * arrived there with what the driver entered. `Day` performs the steps and keeps the expected
 * result next to the app, in fields that a restart of the app does not touch. A status is first
 * noted at its screen and counts as expected only when the processing of the screen ends, while
 * aborted work is dropped. `register` has to run first, because it starts the app and fetches the
 * data that the other steps pick from. `end` closes the remaining screens, sends what is left and
 * then compares.
 */
type Setup = Awaited<ReturnType<typeof startBackendAndDevice>>;
type App = Awaited<ReturnType<Setup['startApp']>>;

/**
 * A stop that is being worked on, with its own module and processing. There is at most one screen
 * for each stop, and `kill` relies on this when it looks up screens by their stop.
 */
interface Screen {
  stop: string;
  vm: GroupageVm;
  /** The statuses that were entered on the screen, by task. */
  entered: Record<string, string>;
}

class Day {
  /**
   * Set by `start` and replaced when the app is killed, so a step must not keep the app or its
   * model for later steps.
   */
  private app!: App;
  private screens: Screen[] = [];
  /** The statuses of ended processings, in the order of their ends. */
  private readonly ended: [id: string, value: string][] = [];
  /** The names of packages that the driver has added, by their ids. */
  private readonly added: Record<string, string> = {};
  /**
   * The messages as an open screen shows them. The list can be older than the stored messages and
   * contain deleted ones.
   */
  private messages: readonly Message[] = [];
  private readonly read = new Set<string>();
  /**
   * The keys as an open screen shows them, which can come from an earlier fetch than the stored
   * ones.
   */
  private keys: MiscItem[] = [];
  /**
   * The last status of each key by its ident. It is both the expected result and what the back-end
   * answers in `fetchKeys`.
   */
  private readonly keyStates: Record<string, string> = {};
  /**
   * Shared by statuses, labels and messages, so no text occurs twice and each can be recognized at
   * the back-end.
   */
  private count = 0;

  constructor(
    private readonly setup: Setup,
    private readonly random: () => number,
  ) {}

  /**
   * Returns undefined for an empty list, which the steps use to stop early. With 3 elements, a
   * random number of 0.5 gives 1.5 and thus index 1.
   */
  pick<Element>(list: readonly Element[]): Element | undefined {
    return list[Math.floor(this.random() * list.length)];
  }

  /**
   * Also runs after a kill. It reads messages and keys from the device again, as newly opened
   * screens would.
   */
  async start(): Promise<void> {
    this.app = await this.setup.startApp();
    this.messages = (await this.app.model.getMessengerData()).messages;
    this.keys = await this.app.model.getMiscItemData();
  }

  async register(): Promise<void> {
    await this.start();
    const items = { deviceId: '1', branch: '12', tourNo: '4711', driverNo: '7' };
    await this.app.model.registration.change({ items });
    await this.fetchTours();
    await this.fetchMessages();
    await this.fetchKeys();
  }

  async openStop(): Promise<void> {
    const open = new Set(this.screens.map(({ stop }) => stop));
    const { transaction } = this.app.model.groupageCache._data;
    // A stop with `toTime` counts as deleted. It is dropped below, like the stops that already
    // have a screen.
    const stops = Array.from(transaction(), ({ taskRefId, toTime }) => (toTime ? '' : taskRefId));
    const stop = this.pick(stops.filter((id) => id && !open.has(id)));
    if (!stop) return;
    const vm = this.app.open('stop');
    await vm.getData('tra', stop, taskLevels);
    // About half of the screens do not register for updates and go on with the data they have
    // loaded. Entries of both kinds must arrive.
    if (this.random() < 0.5) vm.registerForUpdate();
    // The stop is stored with the processing, so that `kill` can read it from `resumeData` and
    // open the right screen again.
    await vm.beginProcessing(false, false, { stop });
    this.screens.push({ stop, vm, entered: {} });
  }

  async enter(): Promise<void> {
    const screen = this.pick(this.screens);
    if (!screen) return this.openStop();
    const { vm, entered } = screen;
    const tasks = [...vm.data().tra(), ...vm.data().job(), ...vm.data().uni()];
    const values: Record<string, string> = {};
    for (let entries = 0; entries < 3; entries++) {
      // The same task can be picked twice. If it gets S4 and then S5, only S5 is entered and S4 is
      // never expected.
      const task = this.pick(tasks);
      if (task) values[task.taskRefId] = `S${++this.count}`;
    }
    // 1100 is above the limit of 1090 from which `fetchTours` regards a stop as finished, and 1050
    // is below it.
    enterStatuses(vm.data(), values, this.pick([1050, 1100])!);
    // A later status of the same task replaces the earlier one, so one processing is expected to
    // report one status for each task.
    Object.assign(entered, values);
    await vm.saveData();
  }

  /** The driver finds a package that nobody planned. */
  async addPackage(): Promise<void> {
    const screen = this.pick(this.screens);
    const job = screen && this.pick(screen.vm.data().job());
    if (!screen || !job) return;
    const label = `N${++this.count}`;
    const unit = (await screen.vm.registerNewItem('uni', label, job, job.checkpoint))!;
    // The back-end gives added packages ids of its own, so `end` can only recognize them by name.
    this.added[unit.taskRefId] = `New: ${label}`;
    const value = `S${++this.count}`;
    enterStatuses(screen.vm.data(), { [unit.taskRefId]: value }, 1050);
    screen.entered[unit.taskRefId] = value;
    await screen.vm.saveData();
  }

  /** Adds a package, which is sent at once or with its next status. */
  async scanOnline(): Promise<void> {
    const { model, open } = this.app;
    const job = this.pick(model.groupageCache._data.job().filter(({ toTime }) => !toTime));
    if (!job) return;
    // This module is not one of the screens, and its processing ends within the step. It is
    // therefore never expected among the processings to resume.
    const scan = open('scan');
    await scan.getData('job', job.taskRefId, taskLevels);
    await scan.beginProcessing(false, true);
    const label = `N${++this.count}`;
    const unit = (await scan.registerNewItem('uni', label, scan.data().job()[0], job.checkpoint))!;
    this.added[unit.taskRefId] = `New: ${label}`;
    // The tasks are collected before the processing ends. If they are sent here, ending the
    // processing must not report the package again, which `end` checks by the names.
    const tasks = scan._getNewItemsForOnlineScan();
    if (this.random() < 0.7)
      await model.addItemAndSetStatusOnline([{ processingRefId: label, status: [], tasks }]);
    await scan.endProcessing();
    scan.destroy();
  }

  /** Looks up a package. Nothing is stored. */
  async lookUp(): Promise<void> {
    const { dispatcher } = this.setup.backend.state;
    const jobs = dispatcher.tours.flatMap(({ stops }) => stops.flatMap(({ consignments }) => consignments));
    const unit = this.pick(this.pick(jobs)?.packages ?? []);
    if (unit) await this.app.model.requestInventoryByRefIdLabel(false, unit.label, true);
  }

  async orderStops(): Promise<void> {
    await this.pick(this.screens)?.vm.getNewOrderingOfStops();
  }

  async endWork(): Promise<void> {
    const screen = this.pick(this.screens);
    if (!screen) return;
    // Uses the name for an added package and the id for a planned task, just as `end` does with
    // the received statuses. The order of this list later decides which status of a task is the
    // last.
    for (const [id, value] of Object.entries(screen.entered)) this.ended.push([this.added[id] ?? id, value]);
    await screen.vm.endProcessing();
    this.close(screen);
  }

  async abortWork(): Promise<void> {
    const screen = this.pick(this.screens);
    if (!screen) return;
    // The entered statuses are not moved to `ended`. If one of them arrived at the back-end, the
    // comparison in `end` would fail.
    await screen.vm.abortProcessing();
    this.close(screen);
  }

  /**
   * The statuses entered on the screen are lost with it, so a caller that still needs them must
   * copy them first.
   */
  private close(screen: Screen): void {
    screen.vm.destroy();
    this.screens = this.screens.filter((other) => other !== screen);
  }

  async replan(): Promise<void> {
    const { dispatcher } = this.setup.backend.state;
    const tour = dispatcher.tours[0]!;
    const stop = this.pick(tour.stops);
    const job = stop && this.pick(stop.consignments);
    const target = this.pick(tour.stops);
    // Adding a pickup is possible in any case, so the list is never empty. A consignment can also
    // be moved to the stop where it already is.
    const change = this.pick([
      { addPickup: tour.id },
      ...(stop ? [{ renew: stop.id }] : []),
      ...(job ? [{ renew: job.id }, { remove: job.id }, { move: `${job.id} to ${target!.id}` }] : []),
    ])!;
    // This only changes the plan of the back-end. The device learns of it through the requests
    // that follow.
    dispatcher.change(change);
    const { model } = this.app;
    // Pushes can arrive at the same time.
    await Promise.all([model.requestGroupageServerDataUpdate(), model.requestGroupageServerDataUpdate()]);
  }

  /** Fetches the tours. The device then has all planned stops, except empty ones and new versions of finished ones. */
  async fetchTours(): Promise<void> {
    const { model } = this.app;
    const { dispatcher } = this.setup.backend.state;
    // Kept to notice a change by identity: the comparison after the request works because a
    // changed plan is a new array.
    const { tours } = dispatcher;
    await model.requestGroupageServerData();
    // If the tours were changed during the request, the device only gets the changes later, with a push.
    if (dispatcher.tours !== tours) return;
    const { tra } = model.groupageCache._data.getIdMap();
    // Deleted versions of a stop count too, since any finished version explains why a new one is
    // not on the device.
    const finished = new Set(
      Object.values(tra)
        .filter(({ currentStatus }) => currentStatus.orderState >= 1090)
        .map(({ taskGroupId }) => taskGroupId),
    );
    const missing = tours[0]!.stops.filter(
      ({ id, consignments }) => consignments.length > 0 && (!tra[id] || tra[id].toTime),
    );
    // Versions of a stop share the part of the id before the @, and the group id is this part
    // after a G. For example, T1@2 belongs to the group GT1.
    expect(missing.filter(({ id }) => !finished.has(`G${id.split('@')[0]}`))).toEqual([]);
  }

  async fetchCheckpoint(): Promise<void> {
    await this.app.model.requestDataByRefId(false, 'pro', 'RT4711', 'GROUPAGE_SERVICE_DELIVERY');
  }

  async deleteTours(): Promise<void> {
    await this.app.model.deleteGroupageData();
  }

  async clearUp(): Promise<void> {
    await this.app.model.checkDoneGroupageDataDeletion();
  }

  async fetchMessages(): Promise<void> {
    this.setup.backend.state.mailbox.write(`Nr. ${++this.count}`, 'Text');
    await this.app.model.requestMessengerUpdate(false);
    // Otherwise the old list stays on the screen, so `readMessage` can pick a message that has
    // been deleted in the meantime.
    if (this.random() < 0.5) this.messages = (await this.app.model.getMessengerData()).messages;
  }

  async readMessage(): Promise<void> {
    const message = this.pick(this.messages);
    if (!message) return;
    // Noted even if the device no longer has the message, because the back-end must still learn
    // that it was read. Reading it twice counts once.
    this.read.add(message.messageId);
    await this.app.model.markMessageAsRead(message);
  }

  async deleteMessages(): Promise<void> {
    const { model } = this.app;
    await model.deleteMessengerData((await model.getMessengerData()).messages);
  }

  /** Fetches the keys from the back-end, which knows their last statuses. */
  async fetchKeys(): Promise<void> {
    const { model } = this.app;
    // Has to come before the deletion, so that statuses that are still waiting are sent while
    // their items exist.
    await model.sendUnsentMiscItems();
    await model.deleteMiscItem();
    // The keys arrive in a different order each time, so they can only be recognized by their
    // ident.
    const idents = ['K1', 'K2', 'K3'].sort(() => this.random() - 0.5);
    const keys = idents.map((ident) =>
      Object.assign(new MiscItem(), { ident, currentStatus: this.keyStates[ident] ?? '' }),
    );
    for (const key of keys) await model.saveMiscItem(key, true);
    // Mostly the screen keeps its older objects. Saving one of them in `noteKey` must change the
    // stored key and not add a second one.
    if (this.keys.length === 0 || this.random() < 0.3) this.keys = keys;
  }

  async noteKey(): Promise<void> {
    const key = this.pick(this.keys);
    if (!key) return;
    key.currentStatus = `S${++this.count}`;
    this.keyStates[key.ident] = key.currentStatus;
    await this.app.model.saveMiscItem(key);
  }

  /** Kills the app during a background step, and starts it again. All entries of the driver are stored by then. */
  async kill(): Promise<void> {
    for (const { vm } of this.screens) await Promise.all(vm.processingRef!.promises);
    const step = this.pick(backgroundSteps)!;
    const { run } = this.app;
    // The random number from 0 to 11 lets the app die at different points of the step.
    await run.survives(Math.floor(this.random() * 12), () => this[step]());
    run.survives(0, async () => undefined);
    // The new app knows nothing of what the test has noted, so the entered statuses are carried
    // over from these screens.
    const screens = this.screens;
    await this.start();
    this.screens = [];
    for (const resumable of this.app.model.getResumableProcessings()) {
      const { stop } = resumable.resumeData;
      const vm = this.app.open('stop', { resumeProcessingRef: resumable });
      // The data is loaded before the processing is taken up again, in the same order as in
      // `openStop`.
      await vm.getData('tra', stop, taskLevels);
      await vm.beginProcessing();
      this.screens.push({ stop, vm, entered: screens.find((screen) => screen.stop === stop)!.entered });
    }
    // Each open screen must come back, also one without any entry, and no processing that was
    // ended or aborted may return.
    expect(this.screens.map(({ stop }) => stop).sort()).toEqual(screens.map(({ stop }) => stop).sort());
  }

  /** Runs a background step, which may fail if answers are lost. Entries of the driver never fail. */
  async tryTo(step: (typeof backgroundSteps)[number]): Promise<void> {
    if (this.random() < 0.2) this.app.loseAnswers(1 + Math.floor(this.random() * 3));
    // Only a failed request is accepted. Any other error is a failure of the test.
    await this[step]().catch((error: Error) => {
      if (error.name !== 'WebServiceError') throw error;
    });
    // Stops the loss of answers, also for a step that is still running alongside, so that `end`
    // can rely on complete transmissions.
    this.app.loseAnswers(0);
  }

  /** Checks that the app shows the stored tasks. */
  private async compare(): Promise<void> {
    const { groupageCache, repository } = this.app.model;
    const list = (set: typeof groupageCache._data): string[] => {
      const found: string[] = [];
      set.forEachItem((task) => {
        const { taskRefId, currentStatus, toTime, dbInserted } = task;
        // Tasks that were only looked up are not stored.
        if (!dbInserted) return;
        // Parents are sorted because their order may differ between the app and the store. For
        // deleted tasks they are not compared at all.
        const places = Array.from(task.parentRelation ?? [], ({ parent }) => parent?.taskRefId).sort();
        found.push([taskRefId, currentStatus.value, ...(toTime ? ['deleted'] : places)].join(' '));
      });
      return found.sort();
    };
    expect(list(groupageCache._data)).toEqual(list(await repository.loadGroupageData(taskLevels)));
  }

  async end(): Promise<void> {
    // Each call closes one screen, so the loop ends. The remaining work is then expected at the
    // back-end like all other ended work.
    while (this.screens.length > 0) await this.endWork();
    const { model } = this.app;
    await this.compare();
    await model.sendUnsentMiscItems();
    // Everything that is still waiting has to be sent before the reports of the back-end are read.
    await model.triggerDataTransmission();
    const { reports, mailbox, entries } = this.setup.backend.state;
    const names = reports.added.map(({ name }) => name);
    // Lists the names that occur a second time. A package that was sent at once must not be added
    // again with its processing.
    expect(names.filter((name, index) => names.indexOf(name) < index)).toEqual([]);
    // Only statuses made by the test have an S and a number. Others that the app creates itself
    // are left out.
    const received = reports.statuses
      .filter(({ value }) => /^S\d/.test(value))
      .map((status) => ({ ...status, id: status.id.startsWith('ADDED-') ? status.name : status.id }));
    // The sorted lists must be equal, so a lost, doubled or aborted status is noticed, but not a
    // wrong order.
    expect(received.map(({ id, value }) => `${id} ${value}`).sort()).toEqual(
      this.ended.map((entry) => entry.join(' ')).sort(),
    );
    // Later pairs overwrite earlier ones. For A S1, A S4 the result is A: S4, which checks the
    // order for each task that the sorted comparison ignores.
    const lastOf = (list: readonly (readonly [string, string])[]) => Object.fromEntries(list);
    expect(lastOf(received.map(({ id, value }) => [id, value]))).toEqual(lastOf(this.ended));

    const read = mailbox.messages.filter(({ flags }) => flags.includes('READ'));
    expect(read.map(({ MessageId }) => MessageId).sort()).toEqual([...this.read].sort());
    const subjects = new Map(
      mailbox.messages.map(({ MessageId, MessageData }) => [MessageId, MessageData.Subject]),
    );
    // Stored messages must still have the subject that was written under their id. The id stands
    // on both sides so that a failure shows which message it was.
    for (const { messageId, subject } of (await model.getMessengerData()).messages)
      expect([messageId, subject]).toEqual([messageId, subjects.get(messageId)]);

    const noted = (entries['ItemStatus/json/SetMiscItemStatusList'] ?? []) as {
      Value: string;
      Item: { MiscItem: { Ident: string } };
    }[];
    // Only the last status of each key counts here, so an earlier status may be missing or arrive
    // twice.
    expect(lastOf(noted.map(({ Item, Value }) => [Item.MiscItem.Ident, Value]))).toEqual(this.keyStates);
    const stored = await model.getMiscItemData();
    expect(stored.map(({ ident }) => ident).sort()).toEqual(['K1', 'K2', 'K3']);
  }
}

/** Steps that change or delete the tours while the driver is working. */
const backgroundSteps = ['replan', 'fetchTours', 'fetchCheckpoint', 'deleteTours', 'clearUp'] as const;

/**
 * Steps that are listed twice are picked twice as often. With 22 entries, `enter` has a chance of
 * 2 in 22.
 */
const steps = [
  ...(['openStop', 'enter', 'enter', 'addPackage', 'endWork', 'abortWork', 'kill'] as const),
  ...(['fetchMessages', 'readMessage', 'deleteMessages', 'fetchKeys', 'noteKey', 'noteKey'] as const),
  ...(['scanOnline', 'lookUp', 'orderStops'] as const),
  ...([...backgroundSteps, 'replan'] as const),
];

test.each(listSeeds(6))(
  'every entry on open screens reaches the back-end: random day %i',
  async (seed) => {
    const random = createRandom(seed);
    // Odd seeds use the order management interface and even seeds do not, so both ways of sending
    // are covered.
    const groupage = { useOrderManagementInterface: seed % 2 === 1 };
    const day = new Day(await startBackendAndDevice({ settings: { core: { groupage } } }), random);
    await day.register();
    for (let count = 0; count < 30; count++) {
      const step = day.pick(steps)!;
      const other = backgroundSteps.find((name) => name === step);
      if (!other) {
        await day[step]();
        continue;
      }
      // Not awaited here, so that the driver's next entry falls into the running step.
      const running = [day.tryTo(other)];
      // Waits up to 40 ms, so the entry meets the step at different stages. The choices follow
      // from the seed, but the exact timing does not.
      await new Promise((resolve) => setTimeout(resolve, random() * 40));
      // Pushes can also arrive while the tour is being loaded.
      if (random() < 0.4) running.push(day.tryTo('replan'));
      await day[day.pick(['enter', 'enter', 'endWork', 'addPackage'] as const)!]();
      // All steps must have finished before the next round, because `kill` replaces the app and
      // its screens.
      await Promise.all(running);
    }
    await day.end();
  },
  300_000,
);

/*
 * Plays app starts against a simulated disk that refuses calls for limited periods or has
 * unreadable sectors. In the random test, a `Day` hooks itself into a copy of a disk, opens page
 * after page, repairs after failed starts and works through the queue until a run succeeds after
 * the last sleep. A second `Day` without sleeps on an equal copy shows what can be recovered at
 * all. The other tests refuse a chosen write or read, or keep a sector bad for a while, and check
 * that the data survives and the error is classified correctly. Each test calls `startClock`
 * first, because sleeps are measured with `Date.now()`.
 */
import { beforeAll, describe, expect, onTestFinished, test } from 'vitest';
import type { Platform } from '../../../platform/plugins';
import { type DiskCall, type PrivateDisk, SECTOR } from '../../../platform/testing/privateDisk';
import { Container } from '../../core/dependencyInjection';
import { createRandom, listSeeds } from '../../core/testing/random';
import { File } from '../../device/file';
import { openDatabase } from '../../device/sqlite';
import { isDamage, isStorageFailure, toError } from '../../device/sqlite/errors';
import { START_TIMEOUT } from '../../device/sqlite/timeouts';
import { Repository } from './repository';
import { startRepository } from './testing/startRepository';
import {
  checks,
  listWaiting,
  passTime,
  startClock,
  startInHaste,
  useDevice,
  useOldDevice,
} from './testing/storedChecks';

const SECOND = 1000;
/** The number of starts within which the app must work again after the storage has woken up. */
const MOST_TRIES = 12;

/**
 * A period in which the disk refuses the listed calls. The beginning belongs to it, the end does
 * not.
 */
interface Sleep {
  /** The beginning, in milliseconds since the start of the day. */
  from: number;
  end: number;
  calls: DiskCall[];
  /** Missing if all files are asleep. */
  file?: string;
}

/** Returns a device with checks, some of which are still in the write-ahead log. */
async function fillDevice(): Promise<PrivateDisk> {
  const { disk, repository } = await useDevice();
  await repository.savePersistantData('theme', 'dark');
  const { sqlite } = await disk.openPage();
  const next = await startRepository(sqlite!);
  // The number of a check also serves as its row id in `deleteWebserviceTask`, so this relies on
  // the queue having been filled in the order of the numbers.
  for (const no of checks.slice(0, 3)) {
    await next.deleteWebserviceTask(no);
    await next.saveWebserviceTask('setVehicleCheckResult', { no }, `R${no}`);
  }
  return disk;
}

/** A driver who starts the app again and again, until the back-end has everything that they have entered. */
class Day {
  /**
   * Filled before a check is deleted from the queue, so a check whose deletion fails counts as
   * arrived and may arrive again.
   */
  readonly arrived = new Set<number>();
  readonly entered = new Set<number>();
  readonly story: string[] = [];
  theme?: string;
  /** Checks that were deleted from the queue. */
  private readonly done = new Set<number>();
  /**
   * Set when a run breaks off with damage or a storage failure. The next run then verifies the
   * database before it works.
   */
  private foundFault = false;
  private calls = 0;
  private readonly start = Date.now();

  constructor(
    private readonly disk: PrivateDisk,
    private readonly sleeps: Sleep[],
    private readonly random: () => number,
  ) {
    // A sleep without a file takes the path of the call as its default, so the comparison with
    // `path` holds for any file.
    disk.sleeps = (call, path) => {
      this.calls++;
      const { time } = this;
      return sleeps.some(
        ({ from, end, calls, file = path }) =>
          from <= time && time < end && calls.includes(call) && file === path,
      );
    };
  }

  /** Milliseconds since the start. Each call of the storage takes a tenth of a millisecond. */
  private get time(): number {
    // Counting the calls lets a sleep begin or end in the middle of a run even if the clock stands
    // still: 2000 ms after the start and with 35 calls, the time is 2003.5.
    return Date.now() - this.start + this.calls / 10;
  }

  private get isAwake(): boolean {
    // Without sleeps this is true from the beginning, so each try of the sleepless day counts.
    return this.sleeps.every(({ end }) => end <= this.time);
  }

  async live(): Promise<void> {
    // Only tries after the last sleep count towards the limit. Five starts during a sleep leave
    // all twelve for the time after it.
    for (let tries = 0; tries < MOST_TRIES; tries += this.isAwake ? 1 : 0) {
      const page = await this.disk.openPage();
      const begin = this.time;
      // The driver closes the app, tries again as soon as possible, or waits.
      const longestWait = pick(this.random, [this.random() * 3 * SECOND, START_TIMEOUT, 10 * START_TIMEOUT]);
      // `run` turns its errors into texts, so a missing result means that the time was up before
      // the run had ended.
      const end = (await passTime(this.run(page), longestWait)) ?? 'ended';
      this.story.push(`${Math.round(begin)}-${Math.round(this.time)} ${end}`);
      if (end === 'all is done') return;
      // This promise never settles, so the whole pause of up to four seconds passes.
      await passTime(new Promise(() => undefined), this.random() * 4 * SECOND);
    }
    throw new Error('The driver is locked out');
  }

  /** Starts the app and works with it. Returns how that has ended. */
  private async run({ sqlite, file }: Platform): Promise<string> {
    let repository: Repository;
    // Errors of the start lead to a repair by a fresh repository. Errors of the work below do not,
    // they only make the next start verify the database.
    try {
      await Container.get(File).initialize(file);
      repository = await startRepository(sqlite!);
      const { foundFault } = this;
      // Reset before the check, so that a check that throws leads to the repair and not to one
      // more check at the next start.
      this.foundFault = false;
      if (foundFault) await repository.verifyIntegrity();
      await repository.loadNextWebserviceTasks(99);
    } catch (error) {
      // A repair that fails as well only adds its error to the story, and the day goes on with the
      // next start.
      return `${error}, new database: ${await new Repository().recovery.repairDatabase(error).catch(String)}`;
    }
    try {
      await repository.recovery.forgetRescued();
      await this.work(repository);
      await repository.verifyIntegrity();
      // Success during a sleep does not end the day, since later calls could still be refused.
      return this.isAwake ? 'all is done' : 'works';
    } catch (error) {
      this.foundFault = isDamage(error) || isStorageFailure(error);
      return `works until ${error}`;
    }
  }

  private async work(repository: Repository): Promise<void> {
    // The story grows by one entry per run, so the first run enters 100, the second 101, and no
    // number is used twice.
    const next = 100 + this.story.length;
    await repository.saveWebserviceTask('setVehicleCheckResult', { no: next }, `R${next}`);
    // Reached only if saving has succeeded. A check whose saving was refused is not expected to
    // arrive.
    this.entered.add(next);
    // While the storage is asleep, the network is poor as well.
    const most = this.isAwake ? 99 : Math.floor(this.random() * 4);
    for (const { parameters, dbId } of (await repository.loadNextWebserviceTasks(99)).slice(0, most)) {
      const no = parameters?.no;
      if (this.done.has(no)) throw new Error(`Check ${no} comes back`);
      this.arrived.add(no);
      await repository.deleteWebserviceTask(dbId!);
      // Noted only after the deletion has succeeded. From then on, the check must not be in the
      // queue again.
      this.done.add(no);
    }
    this.theme = await repository.loadPersistantData('theme');
  }
}

/**
 * `random` must stay below 1: with 0.9 and three items the index is 2, with 1 it would lie behind
 * the end. The list must not be empty.
 */
const pick = <Item>(random: () => number, items: Iterable<Item>): Item => {
  const list = Array.from(items);
  return list[Math.floor(random() * list.length)]!;
};

function planSleep(random: () => number, disk: PrivateDisk): Sleep {
  // Half of the sleeps begin within the first 100 ms, the others at some time within 40 seconds.
  const from = random() * (random() < 0.5 ? 0.1 : 40) * SECOND;
  const calls = (['open', 'read', 'write'] as const).filter(() => random() < 0.6);
  // The square favours short sleeps: 0.5 gives 0.5 + 0.25 * 29.5, about 7.9 seconds, and the
  // longest are just under 30. If no call was drawn, reading sleeps, so that no sleep is without
  // effect.
  return {
    from,
    end: from + (0.5 + random() ** 2 * 29.5) * SECOND,
    calls: calls.length > 0 ? calls : ['read'],
    file: random() < 0.3 ? pick(random, disk.files.keys()) : undefined,
  };
}

/** Makes a sector or a whole file unreadable for good. */
function wearOut(random: () => number, disk: PrivateDisk): void {
  const { bytes, badSectors } = pick(random, disk.files.values());
  const sectors = Math.ceil(bytes.length / SECTOR);
  // One time in ten the whole file is worn, otherwise a single sector.
  const [first, count] = random() < 0.1 ? [0, sectors] : [Math.floor(random() * sectors), 1];
  for (let sector = first; sector < first + count; sector++) badSectors.add(sector);
}

describe('a storage that sleeps', () => {
  // Filled once for all tests. Those that use these disks work on copies, so that no test sees the
  // changes of another.
  let devices: PrivateDisk[];
  beforeAll(async () => {
    devices = [await fillDevice(), await useOldDevice()];
  });

  test.each(listSeeds(25))('loses no check, and the app starts again: random day %i', async (seed) => {
    startClock();
    const random = createRandom(seed);
    const disk = pick(random, devices).copy();
    const isWorn = random() < 0.4;
    if (isWorn) wearOut(random, disk);
    // The constant 0.9 makes `pick` choose the last and longest wait, and it takes no number from
    // the seeded sequence.
    const sleepless = new Day(disk.copy(), [], () => 0.9);
    await sleepless.live();
    const sleeps = Array.from({ length: 1 + Math.floor(random() * 3) }, () => planSleep(random, disk));
    const day = new Day(disk, sleeps, random);
    // The plan is random, so a failed day prints its sleeps and both stories.
    onTestFinished(({ task }) => {
      const { story } = day;
      if (task.result?.state === 'fail') console.log({ sleeps, story, sleepless: sleepless.story });
    });
    await day.live();
    const old = ({ arrived }: Day) => checks.filter((no) => arrived.has(no));
    // A worn sector can destroy checks for good. Then the day must deliver exactly those that a
    // day without sleeps gets from the same disk.
    expect(old(day)).toEqual(isWorn ? old(sleepless) : checks);
    expect(Array.from(day.entered).filter((no) => !day.arrived.has(no))).toEqual([]);
    if (!isWorn) expect(day.theme).toBe('dark');
  });

  test('is not treated as a full one, whichever write of an update fails first', async () => {
    startClock();
    // `writes` is counted anew in each pass. Its first value only lets the loop begin, and the
    // loop ends when `first` exceeds the count of the last pass.
    for (let first = 1, writes = first; first <= writes; first++) {
      const disk = devices[1]!.copy();
      let sleeping = '';
      let end = 0;
      writes = 0;
      disk.sleeps = (call, path) => {
        if (call !== 'write') return false;
        // The chosen write is refused itself, and so are all further writes to the same file for
        // three seconds. Other files can still be written.
        if (++writes === first) [sleeping, end] = [path, Date.now() + 3 * SECOND];
        return path === sleeping && Date.now() < end;
      };
      const repository = await startInHaste(disk);
      // The number of the write is part of the comparison, so that a failure shows which one it
      // was.
      expect([first, await repository.loadPersistantData('theme')]).toEqual([first, 'dark']);
    }
  });

  test('is not treated as a damaged one, whichever read of the integrity check fails', async () => {
    startClock();
    const { disk } = await useDevice();
    for (let missed = 1, reads = missed; missed <= reads; missed++) {
      const { sqlite } = await disk.openPage();
      const repository = await startRepository(sqlite!);
      // Reset after the start, so that only the reads of the integrity check are counted.
      reads = 0;
      disk.sleeps = (call) => call === 'read' && ++reads === missed;
      // A check that passes although a read was refused gives undefined, which does not count as
      // the expected storage failure.
      const error = await repository.verifyIntegrity().then(() => undefined, toError);
      disk.sleeps = () => false;
      expect([missed, isStorageFailure(error), isDamage(error)]).toEqual([missed, true, false]);
    }
  });

  test.each([
    ['app', 2],
    ['app-wal', 1],
    ['app-wal', 60],
  ])('is not repaired while the system has the rest of a file in its cache: %s, %i', async (name, sector) => {
    startClock();
    const { disk } = await useDevice();
    if (name === 'app') await openDatabase('app');
    const { badSectors } = disk.find(name);
    badSectors.add(sector);
    const end = Date.now() + 15 * SECOND;
    // The sectors become readable again after 15 seconds, at the next tick of 50 ms. A repair
    // before that would act on a file that is about to be whole.
    const waking = setInterval(() => Date.now() >= end && badSectors.clear(), 50);
    // Writes seem to succeed as well, but are not flushed.
    disk.sleeps = (call) => call === 'flush' && Date.now() < end;
    expect(await listWaiting(await startInHaste(disk))).toEqual(checks);
    clearInterval(waking);
  });
});

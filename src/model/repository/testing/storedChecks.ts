import { onTestFinished, vi } from 'vitest';
import { PrivateDisk } from '../../../../platform/testing/privateDisk';
import { Container } from '../../../core/dependencyInjection';
import { File } from '../../../device/file';
import { initialize, openDatabase } from '../../../device/sqlite';
import { START_TIMEOUT } from '../../../device/sqlite/timeouts';
import { Repository } from '../repository';
import { migrations } from '../scripts/migrations';
import { startRepository } from './startRepository';
import version719 from './version719.sql?raw';

/** Stops the clock until the test ends. Only `passTime` advances it. */
export function startClock(): void {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'Date'] });
  onTestFinished(() => void vi.useRealTimers());
}

/**
 * Advances the clock quickly until some work is done, or until the app is killed.
 *
 * @param most milliseconds after which the app is killed
 */
export async function passTime<Result>(
  work: Promise<Result>,
  most = Number.POSITIVE_INFINITY,
): Promise<Result | undefined> {
  let isDone = false;
  const end = () => {
    isDone = true;
  };
  work.then(end, end);
  for (let passed = 0; !isDone && passed < most; passed += 50) {
    await new Promise(setImmediate);
    await vi.advanceTimersByTimeAsync(50);
  }
  if (isDone) return work;
  const now = Date.now();
  vi.clearAllTimers();
  // `clearAllTimers` has set the clock back.
  vi.setSystemTime(now);
  return undefined;
}

/** Starts the app once. A failed start prepares the next one. */
async function startOnce(disk: PrivateDisk): Promise<Repository | undefined> {
  const { sqlite, file, reporting } = await disk.openPage();
  await Container.get(File).initialize(file);
  try {
    const repository = await startRepository(sqlite!);
    await repository.verifyIntegrity();
    await repository.recovery.forgetRescued();
    await reporting!.insertReports([{ timestamp: 1, text: 'x'.repeat(50_000) }]).catch(() => undefined);
    return repository;
  } catch (error) {
    await new Repository().recovery.repairDatabase(error);
    return undefined;
  }
}

/** Starts the app until it works, as a driver does who taps "Try again". */
export async function start(
  disk: PrivateDisk,
  wait = (end: Promise<Repository | undefined>) => end,
): Promise<Repository> {
  for (let tries = 1; tries <= 3; tries++) {
    const repository = await wait(startOnce(disk));
    if (repository) return repository;
  }
  throw new Error('The app does not start any more');
}

/**
 * Starts the app until it works, with a driver who tries again as soon as possible, even while the app is still
 * starting.
 */
export const startInHaste = (disk: PrivateDisk): Promise<Repository> =>
  start(disk, (end) => passTime(end, START_TIMEOUT));

/** The numbers of the stored checks. */
export const checks = Array.from({ length: 20 }, (_, index) => index + 1);

/**
 * Returns a device with checks in the queue. Some have a photo so large that it fills whole pages of the database file.
 */
export async function useDevice(): Promise<{ disk: PrivateDisk; repository: Repository }> {
  const disk = new PrivateDisk();
  const repository = await start(disk);
  for (const no of checks) {
    const photo = 'x'.repeat(no % 5 === 0 ? 100_000 : 900);
    await repository.saveWebserviceTask('setVehicleCheckResult', { no, photo }, `R${no}`);
  }
  return { disk, repository };
}

/** Returns a device with a database of the second newest version, which the next start updates. */
export async function useOldDevice(): Promise<PrivateDisk> {
  const disk = new PrivateDisk();
  initialize((await disk.openPage()).sqlite);
  const database = await openDatabase('app');
  const older = migrations.slice(0, -1);
  await database.transaction((transaction) => {
    for (const statement of version719.split(';')) if (statement.trim()) transaction.execute(statement);
    for (const { sqls } of older) for (const statement of sqls) transaction.execute(statement);
    transaction.execute('UPDATE database_info SET version = ?', [older[older.length - 1]!.version]);
    transaction.execute(`INSERT OR REPLACE INTO persistant_data (name, value) VALUES ('theme', 'dark')`);
    for (const no of checks)
      transaction.execute('INSERT INTO webservice_queue (task_type, parameters) VALUES (?, ?)', [
        'setVehicleCheckResult',
        JSON.stringify({ no }),
      ]);
  });
  return disk;
}

export async function listWaiting(repository: Repository): Promise<number[]> {
  // The driver must still be able to save entries.
  await repository.savePersistantData('lastEntry', 'x'.repeat(20_000));
  return (await repository.loadNextWebserviceTasks(99)).map(({ parameters }) => parameters.no);
}

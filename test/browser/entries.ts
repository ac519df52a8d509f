/** Runs in the page: stores numbered entries one after another, and returns the stored ones. */
import { mox } from '../../src/contracts/mox';
import { Container } from '../../src/core/dependencyInjection';
import { ObjectFactory } from '../../src/core/objectFactory';
import { RepositoryMapper } from '../../src/core/objectMapper';
import { initialize } from '../../src/device/sqlite';
import { GeoPosition } from '../../src/model/data/geoPosition';
import { recordClasses } from '../../src/model/data/recordClasses';
import { Registration } from '../../src/model/data/registrationRecord';
import { mappings } from '../../src/model/repository/mapping';
import { Repository } from '../../src/model/repository/repository';

/**
 * Prepares the shared container instances before the repository is opened: the factory gets the
 * record classes, the mapper its mappings, and the database module the platform's SQLite. Callers
 * get the repository only after its own initialization has finished.
 */
export async function openRepository(): Promise<Repository> {
  Container.get(ObjectFactory).initialize([recordClasses]);
  Container.get(RepositoryMapper).initialize([mappings]);
  initialize(mox.platform.sqlite);
  const repository = Container.get(Repository);
  await repository.initialize();
  return repository;
}

/** Stores entries until the page is killed. They are numbered from `first` on. */
export async function enter(first: number, onSaved: (entry: number) => Promise<void>): Promise<void> {
  const repository = await openRepository();
  // There is no exit condition; the loop ends with the page.
  for (let entry = first; ; entry++) {
    const registration = Object.assign(new Registration(), { tourNo: String(entry) });
    // Saved first and awaited, because the position below is stored under the `dbId` of this
    // registration.
    await repository.saveRegistration(registration);
    const point = new GeoPosition();
    // The latitude merely carries the number, so that the entry can be recognized when it is read
    // back.
    point.coord.latitude = entry;
    // The four writes are started together, so their order is not fixed.
    await Promise.all([
      repository.saveGeoTrackPosition(registration.dbId, point),
      repository.saveWebserviceTask('test', entry),
      repository.saveOnlineTask(entry, 1),
      repository.savePersistantData('lastEntry', String(entry)),
    ]);
    // Reported only after all writes have succeeded. If one fails, the loop ends with that error
    // and the entry stays unreported.
    await onSaved(entry);
  }
}

/**
 * Turns each kind of record back into its entry number, so the lists can be compared directly.
 * Entry 7, for example, is read from the task's parameters, the online task's category, the
 * latitude 7 and the tour number '7'.
 */
export async function loadEntries() {
  const repository = await openRepository();
  const tasks = await repository.loadNextWebserviceTasks(Number.MAX_SAFE_INTEGER);
  const tracks = await repository.loadGeoTrackByRegistration();
  return {
    /** The numbers of the stored entries of each kind. */
    lists: {
      tasks: tasks.map(({ parameters }) => parameters as number),
      onlineTasks: (await repository.loadOnlineTasks()).map(({ category }) => category),
      tracks: tracks.map(({ track: [point] }) => point!.coord.latitude),
      tours: tracks.map(({ registration }) => Number(registration.tourNo)),
    },
    last: {
      tour: Number((await repository.loadRegistration()).tourNo),
      value: Number(await repository.loadPersistantData('lastEntry')),
    },
  };
}

import { webcrypto } from 'node:crypto';
import { dayTour, depot, type PlannedTour } from '../../../../backend/tours';
import { ScriptedDrive } from '../../../../platform/testing/drive';
import { createSqlitePlugin } from '../../../../platform/testing/sqlite';
import type { CallParams } from '../../../contracts/baseVm';
import { moment } from '../../../core/date';
import { Container } from '../../../core/dependencyInjection';
import { GroupageDataAddRepositoryMeta } from '../../../model/data/task/groupageDataAddRepositoryMeta';
import { makeTourTasks } from '../../../model/data/testing/tourTasks';
import { GroupageCache } from '../../../model/groupageCache';
import { Model } from '../../../model/model';
import { startOnRoad } from '../../../model/testing/startOnRoad';
import { GroupageVm } from '../../groupageVm';
import type { GroupageParent } from '../parent';

Object.defineProperty(globalThis, 'crypto', { value: webcrypto });

interface TourOptions {
  settings?: Record<string, unknown>;
  tours?: readonly PlannedTour[];
}

/** Stores tours as an update of the back-end does. */
async function storeTours(
  { groupageCache, _repository, registration }: Model,
  tours: readonly PlannedTour[],
) {
  const set = makeTourTasks(tours, groupageCache._makeSet());
  set.forEachItem((task) => {
    const actions = { add: true, insertCurrentStatus: true };
    task.meta = { repository: Object.assign(new GroupageDataAddRepositoryMeta(), actions) };
  });
  const registrationId = await _repository.saveRegistration(registration.getRegistration());
  await _repository.updateServerData(set, registrationId, 'plan');
  groupageCache.initialize(set);
}

/** The tours of the development back-end in the real model, on the engine in memory, and modules that work on them. */
export async function startTour({ settings = {}, tours = [dayTour] }: TourOptions = {}) {
  // Each test has a device of its own.
  for (const type of [GroupageCache, Model]) Container.provide<object>(type, () => new type());
  const model = await startOnRoad(createSqlitePlugin(), new ScriptedDrive(depot).plugin, settings);
  await storeTours(model, tours);
  /** @param members take the place of what the module's view model has, or add to it */
  const openModule = (callParams: CallParams = {}, members: Partial<GroupageParent> = {}): GroupageVm =>
    new GroupageVm({
      module: { description: 'test' },
      callParams,
      subscriptions: [],
      currentDateTime: () => moment(),
      ...members,
    });
  return { model, openModule };
}

import { webcrypto } from 'node:crypto';
import { dayTour, depot, type PlannedTour } from '../../../../backend/tours';
import { ScriptedDrive } from '../../../../platform/testing/drive';
import { createSqlitePlugin } from '../../../../platform/testing/sqlite';
import { MdSettings } from '../../../application/mdSettings';
import type { CallParams } from '../../../contracts/baseVm';
import { moment } from '../../../core/date';
import { Container } from '../../../core/dependencyInjection';
import { GroupageDataAddRepositoryMeta } from '../../../model/data/task/groupageDataAddRepositoryMeta';
import { makeTourTasks } from '../../../model/data/testing/tourTasks';
import type { Model } from '../../../model/model';
import { startOnRoad } from '../../../model/testing/startOnRoad';
import { GroupageVm } from '../../groupageVm';
import type { GroupageParent } from '../parent';
import { statusMasterData } from './statusMasterData';

Object.defineProperty(globalThis, 'crypto', { value: webcrypto });

interface TourOptions {
  settings?: Record<string, unknown>;
  tours?: readonly PlannedTour[];
}

const openModules: GroupageVm[] = [];

const acceptInput = (input: string) => ({
  dataType: '',
  filtered: input,
  valid: true,
  ruleType: '',
  output: { id: input, chamberId: input, type: 'C' },
});

/** @param members take the place of what the module's view model has, or add to it */
function openModule(callParams: CallParams = {}, members: Partial<GroupageParent> = {}): GroupageVm {
  const tours = new GroupageVm({
    module: { description: 'test' },
    callParams,
    subscriptions: [],
    currentDateTime: () => moment(),
    i18nTranslate: (key) => key,
    getPositionDistance: () => 0,
    getGpsTrackDistance: () => 0,
    checkKeyboardInput: acceptInput,
    checkScannerInput: acceptInput,
    isEquivalent: (a, b) => JSON.stringify(a) === JSON.stringify(b),
    ...members,
  });
  openModules.push(tours);
  return tours;
}

/** Stores tours as an update of the back-end does. */
async function storeTours(
  { groupageCache, _repository, registration }: Model,
  tours: readonly PlannedTour[],
) {
  await _repository.deleteGroupageData();
  const set = makeTourTasks(tours, groupageCache._makeSet());
  set.forEachItem((task) => {
    const actions = { add: true, insertCurrentStatus: true };
    task.meta = { repository: Object.assign(new GroupageDataAddRepositoryMeta(), actions) };
  });
  const registrationId = await _repository.saveRegistration(registration.getRegistration());
  await _repository.updateServerData(set, registrationId, 'plan');
  groupageCache.initialize(set);
}

let starting: Promise<Model> | undefined;

/**
 * The tours of the development back-end in the real model, on the engine in memory, and modules that work on them. The
 * tests of a file share the model; each call ends the modules of the one before, and brings the tours anew.
 */
export async function startTour({ settings = {}, tours = [dayTour] }: TourOptions = {}) {
  for (const module of openModules.splice(0)) module.destroy();
  starting ??= startOnRoad(createSqlitePlugin(), new ScriptedDrive(depot).plugin, {});
  const model = await starting;
  const mdSettings = Container.get(MdSettings);
  mdSettings.overrideSettings(null);
  mdSettings.overrideSettings({ masterData: { status: statusMasterData }, ...settings });
  await storeTours(model, tours);
  return { model, openModule };
}

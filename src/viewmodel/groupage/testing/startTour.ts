import { webcrypto } from 'node:crypto';
import { dayTour, depot, type PlannedTour } from '../../../../backend/tours';
import { ScriptedDrive } from '../../../../platform/testing/drive';
import { createSqlitePlugin } from '../../../../platform/testing/sqlite';
import { MdSettings } from '../../../application/mdSettings';
import type { CallParams } from '../../../contracts/baseVm';
import { moment } from '../../../core/date';
import { Container } from '../../../core/dependencyInjection';
import type { Model } from '../../../model/model';
import { startOnRoad } from '../../../model/testing/startOnRoad';
import { storeTours } from '../../../model/testing/storeTours';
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
    registration: { branch: () => '12' },
    ...members,
  });
  openModules.push(tours);
  return tours;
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
  await model._repository.deleteGroupageData();
  await storeTours(model._repository, model.groupageCache, model.registration.getRegistration(), tours);
  return { model, openModule };
}

import { webcrypto } from 'node:crypto';
import { statusMasterData } from '../../../../backend/statuses';
import { dayTour, depot, type PlannedTour } from '../../../../backend/tours';
import { ScriptedDrive } from '../../../../platform/testing/drive';
import { createSqlitePlugin } from '../../../../platform/testing/sqlite';
import { Container } from '../../../core/dependencyInjection';
import { MdSettings } from '../../../masterData/mdSettings';
import type { Model } from '../../../model/model';
import { startOnRoad } from '../../../model/testing/startOnRoad';
import { storeTours } from '../../../model/testing/storeTours';
import { closeModules, openModule } from './openModule';

Object.defineProperty(globalThis, 'crypto', { value: webcrypto });

interface TourOptions {
  settings?: Record<string, unknown>;
  tours?: readonly PlannedTour[];
}

let starting: Promise<Model> | undefined;

/**
 * The tours of the development back-end in the real model, on the engine in memory, and modules that work on them. The
 * tests of a file share the model; each call ends the modules of the one before, and brings the tours anew.
 */
export async function startTour({ settings = {}, tours = [dayTour] }: TourOptions = {}) {
  closeModules();
  starting ??= startOnRoad(createSqlitePlugin(), new ScriptedDrive(depot).plugin, {});
  const model = await starting;
  const mdSettings = Container.get(MdSettings);
  mdSettings.overrideSettings(null);
  mdSettings.overrideSettings({ masterData: { status: statusMasterData }, ...settings });
  await model.repository.deleteGroupageData();
  await storeTours(model.repository, model.groupageCache, model.registration.getRegistration(), tours);
  return { model, openModule };
}

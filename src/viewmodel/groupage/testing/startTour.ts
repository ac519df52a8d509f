import { webcrypto } from 'node:crypto';
import { statusMasterData } from '../../../../backend/statuses';
import { dayTour, depot, type PlannedTour } from '../../../../backend/tours';
import { ScriptedDrive } from '../../../../platform/testing/drive';
import { createSqlitePlugin } from '../../../../platform/testing/sqlite';
import { Container } from '../../../core/dependencyInjection';
import { MdSettings } from '../../../masterData/mdSettings';
import type { Model } from '../../../model/model';
import { startDrivingDevice } from '../../../model/testing/startDrivingDevice';
import { storeTours } from '../../../model/testing/storeTours';
import { closeModules, openModule } from './openModule';

Object.defineProperty(globalThis, 'crypto', { value: webcrypto });

interface TourOptions {
  settings?: Record<string, unknown>;
  tours?: readonly PlannedTour[];
}

let starting: Promise<Model> | undefined;

/**
 * Starts the real model with the tours of the development back-end and a database in memory. The tests of a file share
 * the model. Each call ends the modules of the last one, and stores the tours again.
 */
export async function startTour({ settings = {}, tours = [dayTour] }: TourOptions = {}) {
  closeModules();
  starting ??= startDrivingDevice(createSqlitePlugin(), new ScriptedDrive(depot).plugin, {});
  const model = await starting;
  const mdSettings = Container.get(MdSettings);
  mdSettings.overrideSettings(null);
  mdSettings.overrideSettings({ masterData: { status: statusMasterData }, ...settings });
  await model.repository.deleteGroupageData();
  await storeTours(model.repository, model.groupageCache, model.registration.getRegistration(), tours);
  return { model, openModule };
}

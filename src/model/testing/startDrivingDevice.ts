/*
 * Builds a complete model for tests in the shared service container, on top of the given database
 * and location plugins. Texts, services and settings are prepared first, and the model is
 * requested and initialized last, so that its start already runs with the test's database,
 * transport and settings.
 */
import type { PluginFactory } from '../../../platform/bridge';
import { createTestPlatform } from '../../../platform/testing/plugins';
import { provideServices } from '../../application/providedServices';
import { mox } from '../../contracts/mox';
import { Container } from '../../core/dependencyInjection';
import { WebServiceMapper } from '../../core/objectMapper';
import { Location } from '../../device/location';
import type { SQLitePlugin } from '../../device/sqlite/plugin';
import { MdSettings } from '../../masterData/mdSettings';
import { allTexts } from '../../translations/defaultTranslations';
import { Model } from '../model';
import { Repository } from '../repository/repository';
import { startRepository } from '../repository/testing/startRepository';
import { WebServiceClient } from '../webservice/client';
import { mappings } from '../webservice/mapping';
import { createWebService } from '../webservice/testing/requestTools';
import { sendFromNode } from '../webservice/testing/sendFromNode';

/**
 * Starts the model on a device with a database and a receiver of positions. For the next start of the app, load this
 * file again: `vi.resetModules()`, then `await import('./testing/startDrivingDevice')`.
 */
export async function startDrivingDevice(
  database: SQLitePlugin,
  location: PluginFactory,
  settings: Record<string, unknown>,
): Promise<Model> {
  mox.languages = {};
  for (const [code, texts] of Object.entries(allTexts))
    mox.languages[code] = { texts, addDateNames: () => undefined };
  provideServices();
  const repository = await startRepository(database);
  // Must come before the model is requested below, so that a lookup of `Repository` during its
  // start gets the one that works on `database`.
  Container.provide(Repository, () => repository);
  Container.get(WebServiceMapper).initialize([mappings]);
  createWebService();
  Container.get(WebServiceClient).transport = sendFromNode;
  await Container.get(Location).initialize(createTestPlatform({ Location: location }).platform.location);
  // Overridden before `initialize`, so that the given settings already apply while the model
  // starts.
  Container.get(MdSettings).overrideSettings(settings);
  const model = Container.get(Model);
  await model.initialize('MorvellApp', 'QORE');
  // Skipped if the model has no such member. Otherwise, the caller gets the model only after this
  // has finished, and a failure rejects the whole start.
  await model.toursToCome?.();
  return model;
}

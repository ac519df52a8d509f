/** Runs in the page: two screens for a tour that is stored on the device. */
import { statusMasterData } from '../../../backend/statuses';
import { dayTour } from '../../../backend/tours';
import { Container } from '../../../src/core/dependencyInjection';
import { MdSettings } from '../../../src/masterData/mdSettings';
import { MdStatus } from '../../../src/masterData/mdStatus';
import { Registration } from '../../../src/model/data/registrationRecord';
import { Model } from '../../../src/model/model';
import { storeTours } from '../../../src/model/testing/storeTours';
import { startPackage } from '../demo/demoPage';
import { openRepository } from '../entries';
import { registerTour } from './screens';

/**
 * Opens the repository first, because the callback needs it to store the tour that both screens
 * read later.
 */
export async function start(): Promise<void> {
  const repository = await openRepository();
  await startPackage(registerTour, async () => {
    // The status list has to be in the settings before MdStatus is initialized from them.
    Container.get(MdSettings).setTemporarySettings({ masterData: { status: statusMasterData } });
    await Container.get(MdStatus).initialize();
    const { groupageCache } = Container.get(Model);
    // Fills the database and the cache of the model together, so that the screens find the tour
    // without a back-end.
    await storeTours(repository, groupageCache, new Registration(), [dayTour]);
  });
}

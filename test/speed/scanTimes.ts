/** Runs in the page: measures how long the driver waits after scanning a package of a large tour. */
import { statusMasterData } from '../../backend/statuses';
import { makeDepot } from '../../backend/tours';
import { provideServices } from '../../src/application/providedServices';
import { moment } from '../../src/core/date';
import { Container } from '../../src/core/dependencyInjection';
import { MdSettings } from '../../src/masterData/mdSettings';
import { MdStatus } from '../../src/masterData/mdStatus';
import type { Task } from '../../src/model/data/groupage/taskTypes';
import { Registration } from '../../src/model/data/registrationRecord';
import { taskLevels } from '../../src/model/data/taskLevel';
import { Model } from '../../src/model/model';
import { storeTours } from '../../src/model/testing/storeTours';
import { closeModules, openModule } from '../../src/viewmodel/groupage/testing/openModule';
import { openRepository } from '../browser/entries';

/** Returns the milliseconds of each step. */
export async function timeScan(packages: number): Promise<Record<string, number>> {
  // Has to come before the first Container.get, which relies on the provided services.
  provideServices();
  const repository = await openRepository();
  // The statuses are put into the settings before MdStatus is initialized, so that it can find
  // them there.
  Container.get(MdSettings).overrideSettings({ masterData: { status: statusMasterData } });
  await Container.get(MdStatus).initialize();
  const model = Container.get(Model);
  // Storing the depot is preparation and happens before the clock starts.
  await storeTours(repository, model.groupageCache, new Registration(), makeDepot(packages));

  // Two modules have the same tours open: list stands for what is shown, and work for the
  // processing in which the scan happens.
  const [list, work] = [openModule(), openModule()];
  for (const module of [list, work]) await module.getData('tra', [], taskLevels);
  await work.beginProcessing();
  // Takes the last package: with 1000 packages it has index 999. The tour needs at least one, or
  // there is no label to scan.
  const label = work.data().uni()[packages - 1]!.target.refIdLabel;

  // The first step covers finding the barcode, setting the status and saving it.
  const start = performance.now();
  const [unit] = work.findBarcodeInData(label, 'uni')!;
  work.setStatus(unit!, moment(), 'C50');
  await work.saveData();
  const scanned = performance.now();
  // Goes upwards one level at a time: from the packages to their consignment, then to the stop,
  // then to the tour. Each call builds on the level that the call before has updated, so the order
  // must stay.
  await work.followStatus('job', 'uni', true);
  await work.followStatus('tra', 'job', true);
  await work.followStatus('pro', 'tra', true);
  const followed = performance.now();

  // The status was set through work but is read from list. This proves that the saved scan has
  // reached the other module; if not, the function throws instead of returning a time for a scan
  // that nobody sees.
  const shown = list.data().getIdMap().uni[unit!.taskRefId] as Task;
  if (shown.currentStatus.value !== 'C50') throw new Error('The list does not show the scan');
  // Ends the processing while its module is still open, and then closes both modules.
  await work.abortProcessing();
  closeModules();
  return {
    'A scanned package has its status in the list': scanned - start,
    'Consignment, stop and tour have followed': followed - scanned,
  };
}

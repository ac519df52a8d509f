/** Runs in the page: measures how long a list of tours needs to compute its icons and notes. */
import { makeDepot } from '../../backend/tours';
import { provideServices } from '../../src/application/providedServices';
import { CodeBinder } from '../../src/core/codeBinder';
import { Container } from '../../src/core/dependencyInjection';
import { MdSettings } from '../../src/masterData/mdSettings';
import { makeTourTasks } from '../../src/model/data/testing/tourTasks';
import { type GroupageModule, groupageEx } from '../../src/packages/groupageEx/groupageEx';
import type { Item } from '../../src/packages/groupageEx/items';

/** Returns the milliseconds for the stops, consignments and packages of a depot. */
export function timeLists(packages: number): Record<string, number> {
  // Comes first, because the Container.get calls below ask for services that have to be provided.
  provideServices();
  const set = makeTourTasks(makeDepot(packages));
  const mdSettings = Container.get(MdSettings);
  // Read once, before the clock starts, so looking up the settings is not part of the measured
  // time.
  const settings = mdSettings.getSettings('transactionSelect');
  // Puts just the members assigned here over the real groupageEx object. Its methods for icons and
  // notes then work on the depot's data without an opened screen; a method that needs another
  // member of a running screen would need it added here.
  const list = Object.assign(groupageEx(), {
    mdSettings,
    codeBinder: Container.get(CodeBinder),
    settings: () => settings,
    groupage: { data: () => set },
  }) as unknown as GroupageModule;

  // The depot and the list are ready by now, so only the calls in the three loops count. Their
  // results are dropped, and nothing is drawn.
  const start = performance.now();
  for (const stop of set.tra() as unknown as readonly Item[]) {
    const { checkpoint, currentStatus } = stop;
    list.getTransactionOrderStateIcon(currentStatus.orderState, checkpoint);
    list.getTransactionOrderStateColor(currentStatus.orderState, checkpoint);
    list.getCategoryCss(stop, 'tra');
    // Each of the four methods is called by its name with the same arguments, so every stop adds
    // four searches.
    for (const find of ['getLoadingAids', 'getDangerousGoods', 'getCash', 'getAdvice'] as const)
      list[find](stop, 'job');
    list.getAppointmentObject(stop);
  }
  for (const job of set.job()) {
    list.getJobOrderStateIcon(job);
    list.getJobOrderStateColor(job);
    list.getTodoIcons(job);
  }
  for (const unit of set.uni() as unknown as readonly Item[]) {
    list.getUnitOrderStateIcon(unit);
    list.getUnitOrderStateColor(unit);
    list.getTodoIcons(unit);
  }
  // One sum for stops, consignments and packages together, so a slower loop shows up only in this
  // total.
  return { 'A list knows its icons, notes and what is missing': performance.now() - start };
}

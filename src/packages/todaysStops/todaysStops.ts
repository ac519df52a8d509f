/**
 * The smallest app with tours: it lists the stops of today, and a tap on one reports the arrival. No released edition
 * contains it. New apps can begin with a copy.
 */
import { moment } from '../../core/date';
import { Container } from '../../core/dependencyInjection';
import { ignoreError } from '../../core/ignoreError';
import { registerModule, registerRoutes, registerTemplate, UserPackage } from '../../core/userPackage';
import type { ModuleDefinition } from '../../core/workflowDefinition';
import { finalStep, functionSteps, links, viewStep } from '../../core/workflowTable';
import type { BaseVm } from '../../viewmodel/baseVm';
import { registerSharedScreens } from '../shared/sharedScreens';
import list from './list.html?raw';

/** A real app lets the driver enter the tour. This one always uses the tour of the development back-end. */
const addressee = { branch: '12', tourNo: '4711' };

async function fetchAll({ registration, device, software, groupage }: BaseVm): Promise<void> {
  // The back-end answers only devices that are registered.
  if (!registration.deviceId())
    await registration.registration.change({ items: { deviceId: device.uniqueDeviceId, ...addressee } });
  await software.requestCheckSettings();
  await software.reloadTranslations();
  await groupage.requestDataUpdate(false);
}

const stops: ModuleDefinition = {
  defineWorkflow: () => ({
    steps: [
      ...functionSteps<BaseVm>({
        async read(viewmodel) {
          const { groupage } = viewmodel;
          groupage.setDataSetSortCriterias('tra', 'tra', '', 'positionNo', '', true);
          groupage.registerForUpdate();
          await groupage.getData('tra', null, ['tra']);
          // The driver does not wait for the network: the page is updated when data arrives.
          fetchAll(viewmodel).catch(ignoreError);
        },
        async arrive({ groupage }, _result, { stop }: { stop: string }) {
          await groupage.beginProcessing();
          for (const task of groupage.data().tra())
            if (task.taskRefId === stop) groupage.setStatus(task, moment(), 'ANK');
          await groupage.saveData();
          await groupage.endProcessing();
        },
      }),
      viewStep('list', 'todaysStops/list'),
    ],
    flow: links(['start', 'every', 'read'], ['list', 'arrive', 'arrive'], ['every', 'every', 'list']),
  }),
};

const fetchChanges: ModuleDefinition = {
  defineWorkflow: () => ({
    steps: [
      ...functionSteps<BaseVm>({ fetch: ({ groupage }) => groupage.requestDataUpdate(false) }),
      finalStep,
    ],
    flow: links(['start', 'every', 'fetch'], ['fetch', 'every', 'finish']),
  }),
};

export function registerTodaysStops(): void {
  Container.get(UserPackage).userPackage = { infos: { packageName: 'todaysStops' } };
  registerSharedScreens();
  registerTemplate('todaysStops/list', list);
  registerModule('todaysStopsWf', () => stops);
  registerModule('fetchChangesWf', () => fetchChanges);
  registerRoutes(
    ['startup', 'Stops of today', 'todaysStopsWf', 'transactionList'],
    // Opened when the back-end pushes that the tours have changed.
    ['tourTriggerUpdate', 'Changes', 'fetchChangesWf', 'transactionList', {}, { background: true }],
  );
}

/** Runs in the page: the whole app with a package for this test, which works on the tours as screens do. */
import { Application } from '../../src/application/application';
import { provideServices } from '../../src/application/providedServices';
import { getBaseConfig } from '../../src/contracts/mox';
import { moment } from '../../src/core/date';
import { Container } from '../../src/core/dependencyInjection';
import { registerRoutes, registerTemplate, registerWorkflow } from '../../src/core/userPackage';
import { startViewBinding } from '../../src/core/viewBinding';
import type { WorkflowDefinition } from '../../src/core/workflowDefinition';
import { loadLastLanguage } from '../../src/model/appearance/languageFiles';
import { AddInfo } from '../../src/model/data/addInfo';
import type { GroupageSet } from '../../src/model/data/groupage/groupageSet';
import type { Task } from '../../src/model/data/groupage/taskTypes';
import { Message } from '../../src/model/data/message';
import { taskLevels } from '../../src/model/data/taskLevel';
import { Model } from '../../src/model/model';
import { workAtStop } from '../../src/model/testing/workAtStop';
import { provideViewModels } from '../../src/viewmodel/viewModels';

/** The routes that the model has opened, with the tasks or the text that they got. */
export const opened: string[] = [];

const describeTasks = (set: GroupageSet): string =>
  taskLevels
    .flatMap((level) =>
      Array.from(set[level]() as readonly Task[], ({ taskRefId, target }) => `${taskRefId} ${target.value}`),
    )
    .join(', ');

const steps = (func: () => unknown): WorkflowDefinition => ({
  steps: [{ id: 'act', type: 'functionStep', params: { func }, final: true }],
  flow: [{ steps: 'start', results: 'every', followStep: 'act' }],
});

function registerPackage(): void {
  registerTemplate('start', '<div><p>The driver is on the way.</p></div>');
  registerWorkflow('start', {
    steps: [{ id: 'view', type: 'viewStep', params: { template: 'start' } }],
    flow: [{ steps: 'start', results: 'every', followStep: 'view' }],
  });
  // The model repeats failed requests.
  const fetchTours = () => model.requestGroupageServerDataUpdate().catch(() => undefined);
  registerWorkflow('fetchTours', steps(fetchTours));
  const fetchMessages = () => model.requestMessengerUpdate(false).catch(() => undefined);
  registerWorkflow('fetchMessages', steps(fetchMessages));
  registerWorkflow('keep', {
    ...steps(() => undefined),
    extendViewmodel: (_viewmodel, { route, data, resultViewText }) => {
      opened.push(`${route}: ${data ? describeTasks(data) : resultViewText}`);
      return {};
    },
  });
  const inBackground = { background: true, multipleInstance: true };
  registerRoutes(
    ['startup', 'Start', 'start', 'start', {}, { withoutTours: true }],
    ['tourTriggerUpdate', 'Fetch', 'fetchTours', 'start', {}, inBackground],
    ['messengerTriggerUpdate', 'Fetch', 'fetchMessages', 'start', {}, inBackground],
    ...['tourUpdateResult', 'resultView'].map((route): Parameters<typeof registerRoutes>[0] => [
      route,
      'Keep',
      'keep',
      'start',
      { route },
      inBackground,
    ]),
  );
}

loadLastLanguage();
const config = getBaseConfig();
config.env.type = 'ENTERPRISE';
startViewBinding();
provideServices();
provideViewModels();
const model = Container.get(Model);
registerPackage();
export const started = Container.get(Application).initialize(config);
/** Resolves when the test can work on tours. Modules that need them also begin then. */
export const toursRead = started.then(() => model.toursToCome?.());

/** @param tourNo without it, all tours of the branch are for the device */
export async function register(tourNo?: string): Promise<void> {
  const items = { deviceId: '1', branch: '12', tourNo, driverNo: '7' };
  await model.registration.change({ items });
}

export const fetchTour = async (): Promise<void> => {
  await model.requestGroupageServerData();
};

export const countUnread = (): number => model.getUnreadMsgCnt().normal;

/** Reads the last message, answers it and deletes it. */
export async function answerMessage(text: string): Promise<void> {
  const set = await model.getMessengerData();
  await model.markMessagesAsReceived(set);
  const [message] = set.messages;
  await model.markMessageAsRead(message!);
  const answer = new Message();
  Object.assign(answer, { msgText: text, inReplyToId: message!.messageId, dateTime: moment() });
  answer.sender.deviceId = '1';
  await model.createNewMessage(answer);
  await model.markMessageAsDeleted(message!);
}

/** Switches training mode on, which has its own tour in the configuration. */
export async function practise(): Promise<void> {
  await model.mdSettings.checkForUpdate();
  await setTrainingMode(true);
  await model.requestGroupageServerData();
}

export async function setTrainingMode(enabled: boolean): Promise<void> {
  const changed = new Promise((resolve) => {
    model.trainingModeChangedEvent.add(resolve);
  });
  model.setTrainingMode(enabled);
  await changed;
}

export const deleteTour = (): Promise<void> => model.deleteGroupageData();

/** Returns how many tours, stops, consignments and packages there are in memory and in the database. */
export async function count(): Promise<number[][]> {
  const stored = await model.repository.loadGroupageData(taskLevels);
  return [model.groupageCache._data, stored].map((set) => taskLevels.map((level) => set[level]().length));
}

/** Returns the current statuses of tasks. */
export const getStatuses = (...ids: string[]): (string | undefined)[] => {
  const held = model.groupageCache._data.getIdMap();
  return ids.map((id) => {
    const task = taskLevels.map((level) => held[level][id]).find(Boolean);
    return task && task.currentStatus.value + (task.toTime ? ' deleted' : '');
  });
};

let screen: Awaited<ReturnType<typeof workAtStop>>;

export async function openStop(id: string): Promise<void> {
  screen = await workAtStop(model, id, null);
}

export const arrive = (id: string): Promise<void> => screen.report({ [id]: 'ANK' }, 1050);

/** Reports the tasks as delivered, with one signature for all of them. */
export async function deliver(ids: readonly string[]): Promise<void> {
  const signatureData = 'data:image/png;base64,QUJD';
  const addInfo = Object.assign(new AddInfo(), { refId: 'S', signerName: 'Eva', signatureData });
  await screen.report(Object.fromEntries(ids.map((id) => [id, 'C50'])), 1100, addInfo);
}

export const endStop = (): Promise<void> => screen.end();

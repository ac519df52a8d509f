// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { moment } from '../core/date';
import { Image } from '../model/data/image';
import type { Job } from '../model/data/task/job';
import { taskLevels } from '../model/data/taskLevel';
import type { BaseVm } from './baseVm';
import { startBackendAndDevice } from './testing/startBackendAndDevice';
import { nodesAt } from './vehicleCheck/testing/startCheck';

/**
 * The message sends this object itself, while the delivery adds a clone of it. The subject is the
 * name by which the attachment is recognised at the back-end.
 */
const photo = Object.assign(new Image(), { subject: 'Ramp', content: 'data:image/jpeg;base64,QUJD' });

/**
 * The nesting gives the path device/optics/lens, under which the check finds this node. Its status
 * LENS is the value that the back-end must receive in the end.
 */
const scanner = { optics: { lens: { '.status': 'LENS', '.info': '', '.addInfos': [] } } };
const statusForChecklist = [{ status: { device: scanner }, addInfos: {} }];

/** Delivers at a stop. Nobody is there, so the goods are left and photographed. Then the customer comes after all. */
async function deliver({ groupage, signature, image }: BaseVm): Promise<void> {
  await groupage.getData('tra', 'T4711-1', taskLevels);
  await groupage.beginProcessing(false, false, { screen: 'stop' });
  // A copy of the list, so that all later steps work on the same consignments even if the module
  // changes its own list.
  const jobs = [...groupage.data().job()] as Job[];
  // C50 is only the first status here. The back-end is expected to receive C55 for each
  // consignment.
  for (const job of jobs) groupage.setStatus(job, moment(), 'C50');
  const codes = 'satisfactionRating/codeGroups/group1';
  signature.checkpointSettings = { satisfactionRating: { enabled: ['config'], codes } };
  signature.showDepositCB('user');
  signature.checkDepositFlag(jobs);
  // The order matters: the images of the tasks are loaded for this type, then the photo is added,
  // then the list is saved to the tasks. The expectation below proves that the photo was attached,
  // as its absence from the requests would otherwise mean nothing.
  image.getImagesFromItem(jobs, 'DEPOSIT_PERMISSION', 'deposit_permission');
  image.addImageToImageList(photo.clone());
  image.saveImagesToItem(jobs);
  expect(image.existsImageTypeForItem(jobs, 'DEPOSIT_PERMISSION')).toBe(true);

  // The customer signs after all, which replaces the permission to leave the goods. The test
  // checks at its end that neither the permission nor its photos are sent.
  signature.checkReceiptFlag(jobs);
  const [{ question, ratings }] = signature.satisfactionQuestionsList();
  signature.setSatisfaction({ question, value: 3, rating: ratings[2] });
  expect([signature.saveSatisfaction(), signature.allowSignatureNext()]).toEqual([true, true]);
  await groupage.saveData();
  await groupage.endProcessing();
}

const openScannerCheck = ({ checkList }: BaseVm) => {
  checkList.checkType('DEVICE');
  checkList.itemType('device');
  checkList.listTypes = { device: 'device' };
  const { item } = nodesAt(checkList, 'device/optics/lens');
  // isMarked is the observable itself, so callers read it with isMarked() and tick the entry with
  // isMarked(true).
  return { checkList, item, isMarked: item.meta!.checked };
};

interface Scenario {
  isDown?: boolean;
  isKilled?: boolean;
}

/**
 * The killed app is also offline, because otherwise its entries could be sent before the restart
 * and the test would not show that they survive it.
 */
const scenarios: [name: string, scenario: Scenario][] = [
  ['as planned', {}],
  ['with a back-end that is down until the end', { isDown: true }],
  ['with an app that is killed before it could send', { isDown: true, isKilled: true }],
];

test.each(scenarios)('every entry of the driver reaches the back-end once, %s', async (_name, scenario) => {
  const { backend, startApp: start } = await startBackendAndDevice({ masterData: { statusForChecklist } });
  const { entries, mailbox, reports } = backend.state;
  // Each call starts the app against the same back-end and device, but with a new module. View
  // models of an earlier start must not be used after a restart.
  const startApp = async () => {
    const app = await start();
    return { ...app, vm: app.openModule('test') };
  };
  let app = await startApp();
  await app.model.registration.change({ items: { deviceId: '1', driverNo: '7', vehicleNo: 'V1' } });

  const { messenger } = app.vm;
  expect(messenger.getIcon()).toBe('mox_icons_nonewmail');
  await messenger.requestMessengerUpdate();
  expect(messenger.getIcon()).toBe('mox_icons_mail');
  // The tour is requested before the connection may go down, since the delivery needs its data in
  // every scenario.
  await app.vm.groupage.requestData(true, false);
  app.setOnline(!scenario.isDown);
  await messenger.getData();
  expect(messenger.selectFirstNew()).toBe(true);
  await messenger.markMessageAsRead();
  // Reading the only new message resets the icon and leaves nothing to select.
  expect([messenger.getIcon(), messenger.selectFirstNew()]).toEqual(['mox_icons_nonewmail', false]);
  messenger.msgText('Gate 3 is closed');
  await messenger.createNewMessage(messenger.activeData(), [{ images: () => [photo] }]);
  expect(messenger.data().messages.map(({ msgText }) => msgText)).toEqual([
    'Gate 3 is closed',
    'Heute bitte an Tor 3 laden.',
  ]);

  await deliver(app.vm);
  const { checkList, item, isMarked } = openScannerCheck(app.vm);
  isMarked(true);
  checkList.switchStatus(item);
  await checkList.saveData();

  // Amounts are typed with a decimal comma: "78,45" has to arrive as the number 78.45, and "45,30"
  // as 45.3.
  await app.vm.fueling.saveFuelingInfo('78,45', 'DIESEL', 'EUR', '45,30', 'R1', 'full', 'Shell');

  if (scenario.isKilled) {
    app.run.survives(0, async () => undefined);
    app = await startApp();
    await app.vm.messenger.getData();
    // These view models belong to the second start, so both messages and the ticked entry must
    // come from storage and not from the memory of the first run.
    expect(app.vm.messenger.data().messages).toHaveLength(2);
    const next = openScannerCheck(app.vm);
    expect([await next.checkList.getLastItemCheck(), next.isMarked()]).toEqual([true, true]);
  }
  app.setOnline(true);
  // This also runs when the app was online all the time, so the checks below would notice entries
  // that are sent a second time.
  await app.model.triggerDataTransmission();

  // The question and the driver's answer are all that the mailbox may hold. A repeated answer
  // would end up in others.
  const [question, answer, ...others] = mailbox.messages;
  expect(question!.flags).toEqual(['RECEIVED', 'READ']);
  expect(answer!.MessageData).toMatchObject({
    Message: 'Gate 3 is closed',
    MessageThreadId: question!.MessageId,
    AttachmentList: [{ Name: 'Ramp' }],
  });
  expect(others).toEqual([]);
  expect(entries['VehicleStatus/json/SetVehicleStatusList']).toMatchObject([
    {
      Value: 'FUEL',
      AddInfo: {
        Fueling: { FuelDataList: [{ Costs: { Value: 78.45, Currency: 'EUR' }, Quantity: 45.3 }] },
      },
    },
  ]);
  expect(entries['ItemCheck/json/SetItemCheckResultList']).toMatchObject([
    { CheckType: 'DEVICE', AddInfo: { ItemList: [{ No: '1', StatusList: [{ Value: 'LENS' }] }] } },
  ]);

  const delivered = backend.requests.filter(({ operation }) => operation.endsWith('ServiceStatusList'));
  const text = JSON.stringify(delivered);
  // The exact list rules out a repeated report as well as a C50 that is sent before the C55.
  expect(reports.statuses.map(({ id, value }) => `${id} ${value}`)).toEqual([
    'T4711-1-1 C55',
    'T4711-1-2 C55',
    'T4711-1-3 C55',
  ]);
  // The requests are searched as one text, so three matches mean one flag for each of the three
  // consignments, however they are spread over requests.
  expect(text.match(/"FlagList":\["SIGN_ON_SHIPPING_NOTE"\]/g)).toHaveLength(3);
  expect(text.match(/"Rating":3/g)).toHaveLength(3);
  expect(text, 'the photos of the empty ramp went with the permission').not.toMatch(/DEPOSIT|ImageList/);
});

// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { moment } from '../core/date';
import { MiscItem } from '../model/data/miscItem';
import { startTour } from './groupage/testing/startTour';
import { MiscItemVm } from './miscItemVm';
import type { RegistrationFields } from './registration/fields';

const item = (ident: string, members: Partial<MiscItem> = {}) =>
  Object.assign(new MiscItem(), { ident, itemType: 'KEY', currentState: 1, ...members });

test('an update from the back-end changes keys, but not those that the driver has just edited', async () => {
  const { model } = await startTour();
  const vm = new MiscItemVm({ registration: { branch: () => '12' } as RegistrationFields });
  for (const ident of ['A', 'B', 'C', 'D'])
    await model.saveMiscItem(item(ident, { currentStatus: 'OUT' }), true);
  await vm.getData('A');
  expect(vm.activeData()!.meta!.active()).toBe(true);
  const [a, b, c] = ['A', 'B', 'C'].map((ident) => vm.findByMiscItemByIdent(ident)!);
  const steps: string[] = [];
  vi.spyOn(model, 'sendUnsentMiscItems').mockImplementation(async () => void steps.push('queue'));
  vi.spyOn(model.webserviceQueue, 'run').mockImplementation(async (reported) => {
    steps.push(`send ${reported}`);
  });
  vi.spyOn(model, 'requestMiscItemMasterData').mockImplementation(async () => {
    steps.push('ask');
    b!.meta!.switchInProgress();
    await vm.saveData('BACK', c!);
    const content = [
      item('A', { currentState: 2 }),
      item('B', { currentStatus: 'LOST' }),
      item('C', { currentStatus: 'LOST' }),
      item('D', { deleted: true }),
      item('E', { currentStatus: 'NEW' }),
    ];
    return { content, requestTime: moment() };
  });
  await vm.setDataRequest({});
  expect(steps, 'entries about deleted items are sent before the request').toEqual([
    'queue',
    'send setMiscItemStatus',
    'ask',
    'queue',
  ]);
  const shown = () =>
    vm
      .data()
      .map(({ ident, currentStatus, currentState }) => `${ident} ${currentStatus} ${currentState}`)
      .sort();
  await vi.waitFor(() => expect(shown()).toEqual(['A OUT 2', 'B OUT 1', 'C BACK 1', 'E NEW 1']));
  const unsent = await model.repository.loadUnsentMiscItems();
  expect(unsent.map(({ ident }) => ident)).toEqual(['C']);
  expect([vm.countMiscItemsStatus(['OUT', 'NEW']), vm.countMiscItemsStatus()]).toEqual([3, 0]);

  a!.currentStatusValidTime = moment().subtract(90, 'seconds');
  expect(vm.getStatusTimeDiff(a)).toBe(1);
  await vm.sendUnsentMiscItems();
  expect(b!.meta!.inProgress()).toBe(false);
});

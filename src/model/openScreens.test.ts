// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { startDay } from './testing/startDay';
import { workAtStop } from './testing/workAtStop';

test('what is entered on a screen while the tours are deleted and fetched anew arrives at its consignments', async () => {
  const { model, hear, look } = await startDay();
  hear();
  const stop = await workAtStop(model, 'T4711-3');
  await stop.report({ 'T4711-3-1': 'C50' });
  await model.deleteGroupageData();
  expect(await look('T4711-3', 'T4711-3-1', 'T4711-3-2')).toEqual(['ACP deleted', 'C50 deleted', undefined]);
  await stop.report({ 'T4711-3-2': 'C60' });
  await model.requestGroupageServerData();
  await stop.report({ 'T4711-3': 'ATCL' });
  expect(await look('T4711-3', 'T4711-3-1', 'T4711-3-2')).toEqual(['ATCL', 'C50', 'C60']);
  await stop.end();
  await model.triggerDataTransmission();
  expect(hear().statuses).toEqual(['T4711-3 ATCL', 'T4711-3-1 C50', 'T4711-3-2 C60']);
});

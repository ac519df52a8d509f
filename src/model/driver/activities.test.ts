import { expect, test } from 'vitest';
import { moment } from '../../core/date';
import { modelWith } from '../testing/modelWith';

test('a record from a time when the clock was wrong does not keep the others from being cleaned up', async () => {
  const record = (value: string, minutes: number) => ({
    value,
    timestamp: moment().add(minutes, 'minutes').toISOString(),
  });
  const model = modelWith({ savePersistantData: async () => undefined });
  for (const entry of [record('future', 9e6), record('old', -90), record('new', -10)])
    model.saveActivity(entry, false, true);
  await model.deleteActivityHistoryEntry(60);
  expect(model.getActivityHistory().map(({ value }) => value)).toEqual(['future', 'new']);
});

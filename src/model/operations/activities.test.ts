/*
 * Checks that cleaning up the history by age looks at each record by itself and not only at the
 * first ones.
 */
import { expect, test } from 'vitest';
import { moment } from '../../core/date';
import { Signal } from '../../core/signal';
import { modelWith } from '../testing/modelWith';

test('a record from a time when the clock was wrong does not keep the others from being cleaned up', async () => {
  const record = (value: string, minutes: number) => ({
    value,
    timestamp: moment().add(minutes, 'minutes').toISOString(),
  });
  // With a limit of 60 minutes, only `old` with its age of 90 is dropped; the age of `future` is
  // negative.
  const model = modelWith({
    _activityHistory: [record('future', 9e6), record('old', -90), record('new', -10)],
    activitiesDataChangeEvent: new Signal(),
    savePersistantData: async () => undefined,
  });
  await model.deleteActivityHistoryEntry(60);
  expect(model.getActivityHistory().map(({ value }) => value)).toEqual(['future', 'new']);
});

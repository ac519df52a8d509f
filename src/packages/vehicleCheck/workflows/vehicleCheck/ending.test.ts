/*
 * Checks that the status for the start of a check is saved again after a failed attempt, but not
 * after a successful one.
 */
import { observable } from 'knockout';
import { expect, test, vi } from 'vitest';
import { makeEnding } from './ending';

test('the status for the start of a check is saved once, when there is one', async () => {
  const saveActivityStatus = vi.fn(async (_code: string) => {});
  const viewmodel = {
    code: '',
    settings: () => ({ setStartActivityStatus: 'self.code' }),
    sendStartActivity: observable(false),
    saveActivityStatus,
  };
  const { setStartActivityStatus } = makeEnding(viewmodel as never);
  await setStartActivityStatus();
  viewmodel.code = 'BEG';
  saveActivityStatus.mockRejectedValueOnce(new Error('disk full'));
  await expect(setStartActivityStatus()).rejects.toThrow('disk full');
  await setStartActivityStatus();
  await setStartActivityStatus();
  // The mock also records the rejected call, so the two entries are the failed save and its
  // repetition. The call with the empty code and the last call add none.
  expect(saveActivityStatus.mock.calls).toEqual([['BEG'], ['BEG']]);
});

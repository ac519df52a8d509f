/*
 * Checks with a fake clock that an unanswered request for the last status of a loading unit delays
 * the start of its check but does not block it.
 */
import { observable, observableArray } from 'knockout';
import { expect, test, vi } from 'vitest';
import { vehicleCheck as settings } from '../../../../settings/vehicleCheck';
import { makeOpeningMembers } from './openingMembers';

test('the check of a loading unit begins even if the back-end does not answer', async () => {
  vi.useFakeTimers();
  // This promise neither resolves nor rejects, so nothing but the time limit can end the waiting.
  const getLastVehicleStatus = vi.fn(() => new Promise<boolean>(() => undefined));
  const vehicleCheck = {
    vehicleCheckType: observable(''),
    vehicleType: observable(''),
    vehicleTypeList: observableArray(),
    loadingUnitNumber: observable(''),
    loadingUnitTruckType: observable(''),
    getLastVehicleStatus,
  };
  const loadingUnit = { equipmentId: 'WB 1', truckType: 'SWAP_BODY' };
  const callParams = { type: 'loadingCheck', loadingUnit, getLastVehicleStatus: true };
  const members = makeOpeningMembers({ settings: () => settings, vehicleCheck } as never, callParams);
  const beginning = members.initializeWf();
  // The fake clock must pass `ANSWER_TIMEOUT`, or `beginning` would stay pending and the test
  // would hang.
  await vi.advanceTimersByTimeAsync(3000);
  expect(await beginning).toBe('viewVehicleCheckList');
  expect(getLastVehicleStatus).toHaveBeenCalledWith('WB 1');
  vi.useRealTimers();
});

import { observable } from 'knockout';
import { expect, test, vi } from 'vitest';
import { makeClosingMembers } from './closingMembers';

test('the status for the start of a check is saved once, when there is one', async () => {
  const saveActivityStatus = vi.fn(async (_code: string) => {});
  const viewmodel = {
    code: '',
    settings: () => ({ setStartActivityStatus: 'self.code' }),
    sendStartActivity: observable(false),
    saveActivityStatus,
  };
  const { setStartActivityStatus } = makeClosingMembers(viewmodel as never);
  await setStartActivityStatus();
  viewmodel.code = 'BEG';
  saveActivityStatus.mockRejectedValueOnce(new Error('disk full'));
  await expect(setStartActivityStatus()).rejects.toThrow('disk full');
  await setStartActivityStatus();
  await setStartActivityStatus();
  expect(saveActivityStatus.mock.calls).toEqual([['BEG'], ['BEG']]);
});

test.each([
  ['nothing', {}, 1],
  ['the vehicle', { vehicleNo: 'V9' }, 0],
  ['the mode', { isTraining: true }, 0],
])(
  'the checked vehicle is registered unless %s has changed since the signature',
  async (_name, change, calls) => {
    const device = { vehicleNo: 'V1', isTraining: false };
    const registerVehicleInTime = vi.fn(async () => {});
    const viewmodel = {
      settings: () => ({ registerVehicleAfterVehicleCheck: "'ask'" }),
      vehicleCheck: { unregisteredVehicle: () => ({ vehicleNo: 'F 6' }), _isOwnVehicle: () => false },
      registration: {
        registration: { getVehicleNo: () => device.vehicleNo },
        canRegisterVehicle: () => true,
        takeOwnVehicle: () => false,
        registerVehicleInTime,
      },
      model: { isTrainingModeEnabled: () => device.isTraining, openCheck: { end: () => undefined } },
    };
    const members = makeClosingMembers(viewmodel as never);
    members.endCheck();
    expect(members.checkRegisterUnregisteredVehicle()).toBe('ask');
    Object.assign(device, change);
    expect(members.checkRegisterUnregisteredVehicle()).toBe(calls ? 'ask' : 'off');
    await members.registerCheckedVehicle();
    expect(registerVehicleInTime).toHaveBeenCalledTimes(calls);
  },
);

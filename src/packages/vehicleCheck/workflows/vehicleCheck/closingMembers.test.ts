/*
 * Runs the closing members of a check against small hand-made view models that hold just the parts
 * the tested member reads, which is why they are cast with `as never`. Settings that are
 * expressions are really evaluated, with the stub as `self`. Each case builds its own members,
 * because `makeClosingMembers` keeps the state of one check in its closure: the device at the
 * signature, and whether the signature page was prepared.
 */
import { observable } from 'knockout';
import { expect, test, vi } from 'vitest';
import { makeClosingMembers } from './closingMembers';

test('the status for the start of a check is saved only once', async () => {
  const saveActivityStatus = vi.fn(async (_code: string) => {});
  const viewmodel = {
    code: '',
    settings: () => ({ setStartActivityStatus: 'self.code' }),
    sendStartActivity: observable(false),
    saveActivityStatus,
  };
  const { setStartActivityStatus } = makeClosingMembers(viewmodel as never);
  await setStartActivityStatus();
  // The empty code gave no status, so nothing was saved and `sendStartActivity` is still false.
  // The next call therefore tries again.
  viewmodel.code = 'BEG';
  saveActivityStatus.mockRejectedValueOnce(new Error('disk full'));
  await expect(setStartActivityStatus()).rejects.toThrow('disk full');
  // The failed save left `sendStartActivity` false, so this call saves again and sets it to true.
  // The call after it then saves nothing.
  await setStartActivityStatus();
  await setStartActivityStatus();
  expect(saveActivityStatus.mock.calls).toEqual([['BEG'], ['BEG']]);
});

test.each([
  ['optional', 'optional', true, 120_000, '120000'],
  ['optional', 'optional', true, '', undefined],
  ['optional', 'no', true, 120_000, undefined],
  ['no', 'optional', true, 120_000, undefined],
  ['optional', 'optional', false, 120_000, undefined],
])(
  'the next check offers the mileage of the signature page if both pages have the field (%s, %s, of a vehicle: %s, %j)',
  async (before, beside, isOfVehicle, mileage, expected) => {
    const stored: Record<string, string> = {};
    const { saveDriverSignature } = makeClosingMembers({
      settings: () => ({
        vehicleData: { editMileage: before },
        vehicleCheckSignature: { editMileage: beside },
      }),
      vehicleCheck: {
        signerName: () => 'Kim Berger',
        mileage: () => mileage,
        editMileage: () => isOfVehicle,
      },
      savePersistantData: async (name: string, text: string) => void Object.assign(stored, { [name]: text }),
    } as never);
    await saveDriverSignature();
    // 120_000 is stored as the text '120000'. If no mileage is expected, spreading undefined adds
    // no key, so a stored `vehicleMileage` would fail the test.
    expect(stored).toEqual({ signerName: 'Kim Berger', ...(expected && { vehicleMileage: expected }) });
  },
);

test.each([
  ['no change', {}, 1],
  ['another vehicle', { vehicleNo: 'V9' }, 0],
  ['training mode', { isTraining: true }, 0],
])(
  'the checked vehicle is only registered if the device has the same vehicle and mode as at the signature: %s',
  async (_name, change, calls) => {
    // The stubs read this object at each call, so changing it later acts like a change on the
    // device after the signature.
    const device = { vehicleNo: 'V1', isTraining: false };
    const registerVehicleInTime = vi.fn(async () => {});
    const viewmodel = {
      // The inner quotes make the expression a text literal, so it evaluates to `ask`.
      settings: () => ({ registerVehicleAfterVehicleCheck: "'ask'" }),
      vehicleCheck: { unregisteredVehicle: () => ({ vehicleNo: 'F 6' }), _isOwnVehicle: () => false },
      registration: {
        registration: { getVehicleNo: () => device.vehicleNo },
        canRegisterVehicle: () => true,
        // Without an own vehicle, `registerCheckedVehicle` returns right after the registration,
        // so the stub needs neither vehicle data nor a trailer.
        takeOwnVehicle: () => false,
        registerVehicleInTime,
      },
      model: { isTrainingModeEnabled: () => device.isTraining, openCheck: { end: () => undefined } },
    };
    const members = makeClosingMembers(viewmodel as never);
    // Records the device as '["V1",false]'. With vehicle V9 the later comparison sees
    // '["V9",false]', so the answer becomes `off` and nothing is registered.
    members.endCheck();
    expect(members.checkRegisterUnregisteredVehicle()).toBe('ask');
    Object.assign(device, change);
    expect(members.checkRegisterUnregisteredVehicle()).toBe(calls ? 'ask' : 'off');
    await members.registerCheckedVehicle();
    expect(registerVehicleInTime).toHaveBeenCalledTimes(calls);
  },
);

const eva = { driver: 'D1', user: 'eva' };

test.each([
  ['the same driver', eva, eva, 'Jo'],
  [
    'the same driver after the back-end has added zeros to the number',
    { driver: '7', user: '' },
    { driver: '0007', user: '' },
    'Jo',
  ],
  ['the same user, who now has a driver number', { driver: '', user: 'eva' }, eva, 'Jo'],
  ['a driver after somebody who was not registered', { driver: '', user: '' }, eva, 'Dana Driver'],
  ['nobody registered after a driver', { driver: 'D1', user: '' }, { driver: '', user: '' }, 'Jo'],
  ['nobody registered after a user', { driver: '', user: 'eva' }, { driver: '', user: '' }, 'Jo'],
  ['another driver', { driver: 'D2', user: 'eva' }, eva, 'Dana Driver'],
  ['another user', { driver: 'D2', user: 'max' }, { driver: '', user: 'eva' }, 'Dana Driver'],
])(
  'the name of the last signer is offered only if it may be the same person: %s',
  async (_name, last, now, offered) => {
    const signerName = observable('');
    const viewmodel = {
      settings: () => ({ vehicleCheckSignature: { signer: "'employee'", showCoSignatureField: true } }),
      vehicleCheck: { signerName },
      registration: {
        driverName: observable('Dana Driver'),
        driverId: () => now.driver,
        userName: () => now.user,
      },
      // This stored name replaces `Dana Driver` in `driverName` unless somebody else signed. The
      // signer kind `employee` then copies `driverName` to `signerName`.
      loadPersistantData: async () => 'Jo',
      model: { getLastVehicleCheck: () => ({ timestamp: '2026-12-24T06:00:00Z', ...last }) },
    };
    await makeClosingMembers(viewmodel as never).prepareDriverSignature();
    expect(signerName()).toBe(offered);
  },
);

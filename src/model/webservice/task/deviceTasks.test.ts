/*
 * Checks which data the device tasks send for given items and settings, how an answer becomes
 * model data, and that a failed request is sent again. The first two tests only create tasks and
 * look at their parameters; the others run against a test back-end. Services come from a shared
 * container, so each test begins by preparing the web service and the mappings and by reverting
 * temporary settings.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { moment } from '../../../core/date';
import { Container } from '../../../core/dependencyInjection';
import { WebServiceError } from '../../../core/errors';
import { WebServiceMapper } from '../../../core/objectMapper';
import { MdSettings } from '../../../masterData/mdSettings';
import { ComObject } from '../../data/comObject';
import { startRegistration } from '../../registration/testing/startRegistration';
import { mappings } from '../mapping';
import { asSent, createWebService } from '../testing/requestTools';
import { startTestBackend } from '../testing/startTestBackend';
import { ActivateDataTransferTask } from './wsqTaskActivateDataTransfer';
import { RegisterToDeviceTask } from './wsqTaskRegisterToDevice';
import { UnRegisterToDeviceTask } from './wsqTaskUnRegisterToDevice';

const time = moment('2027-01-04T12:00:00.000Z');
const Device = { No: '12', UniqueNo: 'U12', Type: 'QORE' };
const common = { DateTime: '2027-01-04T12:00:00.000Z', OmDeactivateAutoOpenProcessing: false };
const addressee = new ComObject({ branch: 'B1', tourNo: 'T1' });

beforeEach(() => {
  createWebService();
  Container.get(WebServiceMapper).initialize([mappings]);
  Container.get(MdSettings).revertTemporarySettings();
});

test('the items of a device are sent when their registration begins, and when it ends', () => {
  // `create` is taken off the class and called on its own, so it has to work without the class as
  // `this`.
  const { create } = RegisterToDeviceTask;
  const sent = ({ parameters }: { parameters: { params: { Reqdata?: object } } }) =>
    asSent(parameters.params.Reqdata);
  // While a registration begins, the device carries `Active: true`. The request that ends it is
  // expected below with the plain `Device`, without this member.
  const known = { ...common, Device: { ...Device, Active: true } };
  expect(sent(create(3, time, 'U12', '12'))).toEqual(known);
  // A vehicle without a number is not sent, nor is an incomplete addressee.
  const invalid = new ComObject({ branch: 'B1', tourNo: '' });
  expect(sent(create(3, time, 'U12', '12', '', 'R1', '', '', '', '', '', '', invalid, 'Red one'))).toEqual(
    known,
  );

  // Only `useOrderManagementInterface` is switched on here, yet `OmDeactivateAutoOpenProcessing`
  // is expected to be true below. As both settings are needed for that,
  // `deactivateAutoOpenProcessing` has to be on already. The co-driver's branch setting is left
  // out, so only the driver gets `Branches`.
  Container.get(MdSettings).setTemporarySettings({
    core: {
      groupage: { useOrderManagementInterface: true },
      registration: { driver: { registerDriverForBranch: true } },
    },
  });
  // The order is that of the positional parameters: vehicle number, registration number, driver
  // number, name and phone, co-driver number, subcontractor, user. `as const` makes this a tuple,
  // which TypeScript needs to spread it into them.
  const items = ['V1', 'R1', '7', 'Eva', '', '8', 'S1', 'eva'] as const;
  // The id is put together from the addressee: branch B1 and tour T1 give `BB1_TT1`.
  const ComObj = { ComId: 'BB1_TT1', Branch: 'B1', Tour: 'T1' };
  // The addressee is the exception among the items: with automatic opening deactivated it is
  // expected with `Active: false`, while the others are active. Its branch B1 is also the source
  // of the driver's `Branches`.
  expect(sent(create(3, time, 'U12', '12', ...items, addressee, 'Red one'))).toEqual({
    ...known,
    Vehicle: { No: 'V1', Active: true, RegistrationNo: 'R1', SymbolicName: 'Red one' },
    Driver: { No: '7', Active: true, Branches: ['B1'] },
    AddInfo: { Driver: { Name: 'Eva', PhoneNo: '' } },
    CoDriver: { No: '8', Active: true },
    OmDeactivateAutoOpenProcessing: true,
    Subcontractor: { Id: 'S1', Active: true },
    User: { Name: 'eva' },
    ComObj: { ...ComObj, Active: false },
  });
  // At the end of a registration the items are only identified: the driver's name is passed again,
  // but no `AddInfo` is expected, and neither are `Branches` or `Active`.
  expect(sent(UnRegisterToDeviceTask.create(time, 'U12', '12', ...items, addressee))).toEqual({
    ...common,
    Device,
    Vehicle: { No: 'V1', RegistrationNo: 'R1' },
    Driver: { No: '7' },
    CoDriver: { No: '8' },
    OmDeactivateAutoOpenProcessing: true,
    Subcontractor: { Id: 'S1' },
    User: { Name: 'eva' },
    ComObj,
  });
  // The temporary settings from above still hold, hence the true flag here too.
  expect(ActivateDataTransferTask.create('U12', '12', addressee).parameters.params).toEqual({
    ActivateData: [{ Device, DataType: 'COM_ID', Value: false, OmDeactivateAutoOpenProcessing: true }],
  });
});

test('a device is registered even if a configuration sets groups of settings to null', () => {
  const registration = { driver: { registerDriverForBranch: null }, coDriver: null };
  // `groupage` and `coDriver` are null themselves, so the path to a setting breaks off before its
  // last name. Reading it must count as off instead of throwing, or the device could not be
  // registered.
  Container.get(MdSettings).setTemporarySettings({ tracking: null, core: { registration, groupage: null } });
  const items = ['', '', '7', '', '', '8', '', ''] as const;
  const { parameters } = RegisterToDeviceTask.create(3, time, 'U12', '12', ...items, addressee);
  expect(asSent(parameters.params.Reqdata)).toMatchObject({
    Driver: { No: '7', Active: true },
    CoDriver: { No: '8', Active: true },
    OmDeactivateAutoOpenProcessing: false,
  });
});

test('a registration returns the data of the back-end, or samples in training mode', async () => {
  const backend = await startTestBackend();
  const task = RegisterToDeviceTask.create(3, time, 'U12', '12', 'V1', 'R1', '7');
  task.isSync = true;
  const Appointments = [{ Appointment: '2027-02-01T00:00:00Z' }];
  const DriverLicenseCheckTask = { Type: 'CHECK_DRIVING_LICENCE', Severity: 'WARNING', Appointments };
  const Result = {
    ComObj: { Branch: 'B1', Tour: 'T1' },
    Vehicle: {
      No: 'V1',
      Type: 'LKW',
      Fleets: [{ BranchNo: '46', Name: 'Pool', Type: 'P', Description: '' }],
    },
    Driver: { No: '7', Address: { Name1: 'Eva' }, DriverLicenseCheckTask },
    CoDriver: { No: '8', ToTime: '2027-01-04T11:00:00Z', PreferredLanguage: 'pl' },
    SecondDeviceOnVehicle: { Type: 'ZK3' },
    SecondDeviceRegistration: { Driver: { CardNo: 'C7' } },
  };
  backend.prepare('Registration/json/RegisterToDevice', { answer: { Result } });
  // Members that the answer lacks are expected as defaults: `vehicleExternalNo` is 0 and
  // `driverName2` is empty. The list of appointments becomes the single `appointment` of the
  // licence check.
  expect(await task.execute()).toMatchObject({
    comObj: { comId: 'BB1_TT1', valid: true },
    vehicle: {
      vehicleNo: 'V1',
      vehicleType: 'LKW',
      vehicleExternalNo: 0,
      fleets: [{ branchNo: '46', name: 'Pool', type: 'P' }],
    },
    driver: {
      driverName1: 'Eva',
      driverName2: '',
      driverLicenseCheck: { severity: 'WARNING', appointment: moment('2027-02-01T00:00:00Z') },
    },
    coDriver: { preferredLanguage: '', toTime: moment('2027-01-04T11:00:00Z') },
    secondDeviceOnVehicleType: 'ZK3',
    secondDeviceRegistration: { driver: { driverCardNo: 'C7' } },
  });
  // An answer without `Result` has to reject, so that the caller does not take it for a
  // registration without items.
  backend.prepare('Registration/json/RegisterToDevice', { answer: {} });
  await expect(task.execute()).rejects.toThrow('Missing Result');

  const sample = await task.executeTrainingMode();
  expect(sample).toMatchObject({
    vehicle: { vehicleNo: 'V1' },
    driver: { driverNo: '7', driverCardNo: '7' },
  });
  // `toMatchObject` ignores additional members, so the keys are compared separately: no co-driver
  // was passed to `create`, and the sample must not invent one.
  expect(Object.keys(sample)).toEqual(['vehicle', 'driver']);
  // The two requests are those of the two `execute` calls; training mode has sent none.
  expect(backend.requests).toHaveLength(2);
});

test.each([
  ['RegisterToDevice', 'V2'],
  ['UnRegisterToDevice', ''],
])('%s is sent again after an internal error of the back-end', async (operation, vehicleNo) => {
  // Only the clock is faked. Timers such as `setTimeout` stay real, so that code waiting for them
  // can still go on.
  vi.useFakeTimers({ toFake: ['Date', 'performance'] });
  // Registered before the first step that can fail, so the real clock returns even then.
  onTestFinished(() => void vi.useRealTimers());
  const { state, prepare } = await startTestBackend();
  const { registration, queue } = await startRegistration();
  await registration.setDeviceId('12');
  // V1 is registered before the errors are prepared, so they meet only the change that follows. An
  // empty number then ends the registration of V1, which is the second row of the table.
  await registration.setVehicleNo('V1', '');
  prepare(operation, { statusName: 'InternalError' }, 2);
  await expect(registration.setVehicleNo(vehicleNo, '')).rejects.toBeInstanceOf(WebServiceError);
  // The outcome of this run does not matter. What counts is the run after the clock has moved on
  // by 5 * 60,000 ms, five minutes.
  await queue.run().catch(() => undefined);
  vi.advanceTimersByTime(5 * 60_000);
  await queue.run();
  const known = state.devices.registrationOf(registration.device.getUniqueDeviceId());
  // After the change to V2 the back-end must know V2; after the end of the registration, no
  // vehicle at all.
  expect(known?.Vehicle).toEqual(vehicleNo ? expect.objectContaining({ No: vehicleNo }) : undefined);
});

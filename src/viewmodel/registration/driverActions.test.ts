/*
 * Runs the registration view model through registering, restoring and unregistering people, and
 * through the lists, the last tour and the login data. Each test opens its own module. Tests that
 * depend on settings override them before opening, because the view model works with copies taken
 * at that moment.
 */
import { afterEach, expect, test } from 'vitest';
import { Container } from '../../core/dependencyInjection';
import { WebServiceError } from '../../core/errors';
import { MdSettings } from '../../masterData/mdSettings';
import { openRegistration, REGISTER } from './testing/openRegistration';

const settings = Container.get(MdSettings);
/**
 * The login is a number while the typed password is text, so a match relies on the conversion to
 * text. `MAX` has no login at all, which makes every password acceptable.
 */
const EVA = { No: '7', DeviceLogin: 4711 };
const MAX = { No: '8' };

// The overrides sit on a shared instance and would otherwise reach the next test.
afterEach(() => settings.revertTemporarySettings());

/**
 * Driver master data are on by default, since filling a driver list stops at once without them.
 * The later spread lets a test override that.
 */
const configure = (registration: object, masterData: object = {}) =>
  settings.setTemporarySettings({ core: { registration, masterData: { driver: true, ...masterData } } });

test('after a failed registration, the former driver is restored, and the field keeps the typed number', async () => {
  configure({ driver: { showMasterDataDriverList: true } });
  const { vm, registration, backend } = await openRegistration({ drivers: [EVA, MAX] });
  // With the list shown, the number comes from the selected entry. Success then stores "7" as the
  // number to roll back to.
  vm.selectedDriver(EVA);
  await vm.registerDriver();
  // A selected entry takes precedence over the typed text, so "12" counts only once the selection
  // is gone.
  vm.selectedDriver(null);
  vm.searchTextDriver('12');
  vm.driverSignature('drawn by 12');
  // The rejection comes before the rollback number is updated, so that remains "7".
  backend.prepare(REGISTER, { httpStatus: 503 });
  await expect(vm.registerDriver()).rejects.toThrow();
  await vm.recoverDriverRegistration();
  // Recovery registers "7" again and only then puts the typed "12" back into the field.
  expect([registration.getDriverId(), vm.registeredDriverId(), vm.driverId()]).toEqual(['7', '7', '12']);
  expect(registration.getDriver().signature?.signatureData).toBeFalsy();

  await vm.unregisterDriver();
  expect([registration.getDriverId(), vm.driverRegistered()]).toEqual(['', false]);
});

// The columns are the co-driver setting, whether a co-driver is registered, and the expected
// state, where 1 means complete.
test.each([
  ['no', false, 1],
  ['optional', false, 1],
  ['mandatory', false, 0],
  ['mandatory', true, 1],
])('with a co-driver that is "%s", registered: %s, the state is %i', async (enable, hasCoDriver, state) => {
  configure({ coDriver: { enable } });
  const { vm, registration } = await openRegistration();
  // Starts from the opposite state, so the expected value cannot simply be left over from the
  // beginning.
  await registration.setRegistrationState(1 - state);
  vm.driverId('7');
  await vm.registerDriver();
  vm.coDriverId(hasCoDriver ? '8' : '');
  await vm.registerCoDriver();
  expect(vm.checkRegisterDriverComplete()).toBe(!!state);
  expect([registration.getRegistrationState(), vm.getRegistrationState()]).toEqual([state, state]);
});

test('a password is only refused if the back-end has no newer one either', async () => {
  configure({ driver: { usePassword: true } });
  const { vm, parent } = await openRegistration({ drivers: [EVA, MAX] });
  const check = (driverId: string, password: string) => {
    vm.driverId(driverId);
    vm.driverIdPassword(password);
    return vm.checkMasterDataDriver();
  };
  const { requestDriverMasterData } = parent.software;
  // Both are decided from the data on the device, hence no request: "4711" matches, and driver 8
  // has no login to compare.
  expect([await check('7', '4711'), await check('8', 'any')]).toEqual(['valid', 'valid']);
  expect(requestDriverMasterData).not.toHaveBeenCalled();
  // A wrong password and an unknown number each lead to a request, which brings nothing new here.
  expect([await check('7', '1'), await check('9', '')]).toEqual(['invalidDriver', 'invalidDriver']);
  // The request replaces the stored login with "1", so the second look at the master data accepts
  // it.
  requestDriverMasterData.mockImplementationOnce(async () =>
    vm.mdDriver.setData([{ No: '7', DeviceLogin: '1' }]),
  );
  expect(await check('7', '1')).toBe('valid');
  const request = { httpMethod: 'POST', serviceName: 'MasterData', methodName: 'GetDrivers' };
  // Only a web service error turns into "noData"; the plain error further down is passed on to the
  // caller.
  requestDriverMasterData.mockRejectedValueOnce(WebServiceError.createAjaxError(request, {}, {}));
  expect(await check('7', '2')).toBe('noData');
  requestDriverMasterData.mockRejectedValueOnce(new Error('disk full'));
  await expect(check('7', '2')).rejects.toThrow('disk full');
});

test('the list of drivers is filtered by an expression, and complete if that fails', async () => {
  configure({}, { checkDriverMasterData: true });
  // `MAX` is passed first, so the expected order below also shows the sorting.
  const { vm } = await openRegistration({ drivers: [MAX, EVA] });
  vm.coDriverId('7');
  expect(vm.setCoDriverForListView("list.filter(driver => driver.No === '7')")).toBe(true);
  expect([vm.viewCoDriverList(), vm.selectedCoDriver()]).toEqual([[EVA], EVA]);
  // False because no driver number is in the field, not because the expression fails. The failure
  // only shows in the complete list.
  expect(vm.setDriverForListView('list.no.such')).toBe(false);
  expect(vm.viewDriverList()).toEqual([EVA, MAX]);

  vm.searchTextCoDriver('7');
  expect(vm.checkViewAllowDriverRegistration('CODRIVER')).toBe(true);
  vm.selectedCoDriver(null);
  expect(vm.checkViewAllowDriverRegistration('CODRIVER')).toBe(false);
});

test('the selected or typed user is registered, with the name from the master data', async () => {
  settings.setTemporarySettings({
    core: { masterData: { user: true }, registration: { user: { showMasterDataUserList: true } } },
  });
  const user = { UserName: 'eva', PersonnelNumber: 12, Name1: 'Eva', Name2: '', Name3: 'Muster' };
  const { vm, registration } = await openRegistration({ users: [user] });
  vm.searchTextUser('max');
  await vm.registerUser();
  expect(registration.getUserName()).toBe('max');
  // The test leaves the typed "max" alone, yet the selected entry decides.
  vm.selectedUser(user);
  await vm.registerUser();
  expect(registration.getUserName()).toBe('eva');
  expect(vm.getPersonnelNumberForRegisteredUser()).toBe('12');
  // The empty `Name2` adds no extra space.
  expect(vm.getFullNameForUserFromMasterData('eva')).toBe('Eva Muster');
  expect(vm.getFullNameForUserFromMasterData('eva', ['Name3', 'Name1'], ', ')).toBe('Muster, Eva');
  await vm.unregisterUser();
  expect([registration.getUserName(), vm.getUserFromList()]).toEqual(['', undefined]);
});

test('the tour that was registered last is offered in the field', async () => {
  const { vm, repository } = await openRegistration();
  await repository.savePersistantData('lastTourNo', '99');
  // The argument names the member that receives the value in addition to the caller.
  expect(await vm.getLastTourNo('tourNo')).toBe('99');
  expect(vm.tourNo()).toBe('99');
});

test('the login data are available until the user logs out', async () => {
  const { vm, open, model } = await openRegistration();
  model.userLoginChangedEvent.dispatch(true, { user: 'eva', password: 'secret' });
  expect([vm.userLoggedIn(), vm.userLoginData()]).toEqual([true, { user: 'eva', password: 'secret' }]);
  model.getLoggedInUser.mockReturnValue('eva');
  // This module missed the login event. It learns the user name from the model, but the password
  // stays empty.
  expect(open().userLoginData(), 'a module that opens later').toEqual({ user: 'eva', password: '' });
  model.userLoginChangedEvent.dispatch(false);
  expect([vm.userLoggedIn(), vm.userLoginData()]).toEqual([false, { user: '', password: '' }]);
  model.authenticationStateChangedEvent.dispatch('authenticated', 'authenticated');
  expect(vm.authenticated()).toBe(true);
});

/*
 * Builds the surroundings in which tests open a RegistrationVm. The registration, its repository
 * and the back-end come from the helpers of the model, while the model and the parent view model
 * are plain objects with mocks. Master data and the model are put into the container before the
 * view model is created. The parts are returned along with it, so that tests can change answers
 * and look at calls.
 */
import { observable } from 'knockout';
import { type Mock, vi } from 'vitest';
import { Container } from '../../../core/dependencyInjection';
import { Signal } from '../../../core/signal';
import type { FoundDevice } from '../../../device/bluetooth/transition';
import type { MasterDataEntry } from '../../../masterData/mdArrayManager';
import { MdDriver } from '../../../masterData/mdDriver';
import { MdUser } from '../../../masterData/mdUser';
import { MdVehicle } from '../../../masterData/mdVehicle';
import { CoupleState } from '../../../model/data/coupleState';
import { LoadingUnitSet } from '../../../model/data/loadingUnitSet';
import { Model } from '../../../model/model';
import { startRegistration } from '../../../model/registration/testing/startRegistration';
import { startTestBackend } from '../../../model/webservice/testing/startTestBackend';
import { RegistrationVm } from '../../registrationVm';

/**
 * Exported so that tests can name the same request that is answered below.
 */
export const REGISTER = 'Registration/json/RegisterToDevice';

/**
 * A list that is left out is set as an empty one.
 */
interface MasterData {
  vehicles?: MasterDataEntry[];
  drivers?: MasterDataEntry[];
  users?: MasterDataEntry[];
}

/** Opens the registration of the device "12" in a module, with a real database, queue and back-end. */
export async function openRegistration({ vehicles = [], drivers = [], users = [] }: MasterData = {}) {
  // The answer is made by the back-end's own list of devices, so what was registered can be looked
  // up there afterwards.
  const backend = await startTestBackend({
    [REGISTER]: ({ parameters }, { devices }) => ({ Result: devices.register(parameters.Reqdata) }),
  });
  const { registration, repository } = await startRegistration();
  // The number is awaited before the view model is created, so it is already registered when the
  // module opens.
  await registration.setDeviceId('12');
  Container.get(MdVehicle).setData(vehicles);
  Container.get(MdDriver).setData(drivers);
  Container.get(MdUser).setData(users);

  // These are the only members of the model that exist here. The cast below hides missing ones
  // from the type check, so a member that is newly used has to be added, or it fails only when the
  // test runs.
  const model = {
    userLoginChangedEvent: new Signal<[isLoggedIn: boolean, login?: { user: string; password: string }]>(),
    authenticationStateChangedEvent: new Signal<[state: string, lastKnownState: string]>(),
    // The device was authenticated before but is not now, and no user is logged in.
    getAuthenticationState: () => 'unauthenticated',
    getLastKnownAuthenticationState: () => 'authenticated',
    isUserLoggedIn: () => false,
    getLoggedInUser: vi.fn(() => ''),
    openCheck: { isOpen: vi.fn(() => false) },
    // Writes to the same repository that is returned, so tests can load what was stored.
    savePersistantData: (name: string, text: string) => repository.savePersistantData(name, text),
    sendCoupleState: vi.fn(async (_states: CoupleState[]) => {}),
    getLastCoupleState: vi.fn(async (_vehicleNo: string) => new CoupleState()),
  };
  Container.provide(Model, () => model as unknown as Model);

  // The parent and the test share this set. Units that a test adds later are seen by the view
  // model, but `data` itself does not notify anyone.
  const loadingUnits = new LoadingUnitSet();
  // By default there is no Bluetooth, each given vehicle counts as near, and requests for master
  // data succeed without changing anything.
  const parent = {
    subscriptions: [] as { dispose(): void }[],
    onRegistrationChanged: vi.fn(),
    software: {
      requestVehicleMasterData: vi.fn(async () => {}),
      requestDriverMasterData: vi.fn(async () => {}),
      requestVehicleIdsInProximity: vi.fn(async (near: MasterDataEntry[]) => near) as Mock<
        (vehicles: MasterDataEntry[], kind?: string) => Promise<MasterDataEntry[]>
      >,
    },
    periphery: {
      btSearchResult: observable<FoundDevice[]>([]),
      dravikIsStarted: observable(0),
      startDravik: vi.fn(async () => true),
      isBluetoothAvailable: vi.fn(() => false),
      startBluetoothDeviceSearch: vi.fn(() => true as const),
      stopBluetoothDeviceSearch: vi.fn(() => true as const),
      getBluetoothDevice: vi.fn(async () => ({ deviceAddress: '', deviceName: '' })),
      setBluetoothDevice: vi.fn(),
      setBluetoothDevicesByRegistration: vi.fn(async () => {}),
      removeBluetoothBondWithDevice: vi.fn(),
    },
    loadingUnit: { data: observable(loadingUnits), getData: vi.fn(async () => {}) },
    vehicleCheck: { searchForLoadingUnit: vi.fn() },
  };
  // A further call creates a second view model on the same registration and parent, as if the
  // module were opened again.
  const open = () => new RegistrationVm(parent);
  return { vm: open(), open, parent, model, registration, repository, backend, loadingUnits };
}

import { AppInfo } from '../core/appInfo';
import { Container } from '../core/dependencyInjection';
import { ignoreError } from '../core/ignoreError';
import { listOf, type OneOrMore } from '../core/oneOrMore';
import { Router } from '../core/router';
import { compareVersions } from '../core/text';
import { Mdm } from '../device/mdm';
import { MdCustomer } from '../masterData/mdCustomer';
import { MdPacking } from '../masterData/mdPacking';
import { MdSettings } from '../masterData/mdSettings';
import { LanguageModule } from '../model/appearance/languageModule';
import { Model } from '../model/model';
import { type OfficeActions, OfficeChanges } from '../model/officeChanges';
import { Registration } from '../model/registration/registration';
import type { ItemName } from '../model/registration/registrationItems';
import { onPushedCardChange, onPushedVehicleData } from './boxEvents';
import { Channel } from './controlChannelLogic';
import { couplingActions } from './coupling';
import { fixConnection } from './fixConnection';
import type { PushEvent } from './pushes';
import { debug, executeCommand, showBluetooth, showPosition, showRegistration } from './remoteSupport';
import { installVersion } from './softwareUpdate';
import { logSupportAnswer, toJsonText } from './supportLog';
import { createTourTrigger } from './tourTrigger';

// biome-ignore lint/suspicious/noExplicitAny: every push has data of its own, with the names of the back-end
type PushData = any;
type Action = (data: PushData) => unknown;

/** The items of a registration, by their names in a push. */
const registrationItems: Record<string, ItemName> = {
  DeviceNo: 'deviceId',
  TourNo: 'tourNo',
  VehicleNo: 'vehicleNo',
  VehicleRegNo: 'vehicleRegNo',
  DriverNo: 'driverNo',
  CoDriverNo: 'coDriverNo',
  Branch: 'branch',
  SubcontractorNo: 'subcontractor',
  UserName: 'user',
  HubId: 'hubId',
  Label: 'label',
};

/**
 * Registers the pushed items. Items that are missing in the push stay unchanged. The registration itself sends the
 * change to the back-end, and repeats the request if it fails.
 */
function modifyRegistration(pushed: Record<string, string | null>): void {
  const items: Partial<Record<ItemName, string>> = {};
  for (const [name, item] of Object.entries(registrationItems)) {
    const value = pushed[name];
    if (value != null) items[item] = value;
  }
  if (Object.keys(items).length > 0) Container.get(Registration).change({ items }).catch(ignoreError);
}

/** Fetches the customers again if the push concerns a branch whose customers are on the device. */
async function updateCustomers(branches?: OneOrMore<string> | null): Promise<void> {
  logSupportAnswer('customerMasterDataUpdate', { branches: toJsonText(branches) });
  const { customer, customerBranches } = Container.get(MdSettings).getGroup('core.masterData');
  const branch = Container.get(Registration).getBranch();
  const ownBranches: Partial<Record<string, string[]>> = {
    registration: [branch],
    configuration: customerBranches ?? [],
  };
  const own = ownBranches[customer.replace('IncludeGeofence', '')];
  const isOwn = !branches?.length || listOf(branches).some((name) => own?.includes(name));
  if (customer === 'all' || (own && isOwn)) await Container.get(MdCustomer).checkForUpdate(branch, false);
}

/** Returns an action that throws if the push lacks one of these members. */
const needing =
  (names: string[], act: Action): Action =>
  (data) => {
    const missing = names.filter((name) => data[name] == null);
    if (missing.length > 0) throw new Error(`The push lacks ${missing.join(', ')}`);
    return act(data);
  };

const route =
  (name: string, toParams?: (data: PushData) => object): Action =>
  (data) =>
    Container.get(Router).routeTo(name, { ...toParams?.(data) });

/** Changes of the registration by the office. */
const officeActions: OfficeActions = {
  renewRegistration: () => Container.get(Registration).verifyLater(),
  modifyRegistration,
  userUnregistered: needing(['UserName'], ({ UserName, DateTime }) =>
    Container.get(Registration).checkUnregister(UserName, DateTime),
  ),
  ...couplingActions,
  coupleStateChanged: needing(['VehicleNo1'], couplingActions.coupleStateChanged),
};

/** @param application its members are the variables of scripts that remote support sends */
function createActions(application: object): Record<PushEvent, Action> {
  const model = Container.get(Model);
  const settings = Container.get(MdSettings);
  const byOffice =
    (name: string): Action =>
    (data) =>
      Container.get(OfficeChanges).note(name, data);
  const updateMessages = () => !model.isTrainingModeEnabled() && route('messengerTriggerUpdate')({});

  return {
    // Pushes about the driver's work.
    orderdata: createTourTrigger(),
    updateOrderingOfStops: route('orderingOfStopsTriggerUpdate'),
    etaUpdate: route('etaTriggerUpdate'),
    messengerdata: () => {
      if (!settings.getSettings('core.messenger.updateLock')) updateMessages();
      else model.executeWithinUpdateLock({ key: 'messengerdata', soft: true, func: updateMessages });
    },
    geofencedata: () => model.checkForGeofenceUpdate(),
    driverLicenseCheck: () => model.checkDriverLicenseTask(),
    newDDDInstruction: () =>
      settings.getSettings('tachoArchiveLog.enabled') && model.getTachoArchiveLog(true),
    routeTo: needing(['Module'], ({ Module, CallParams }) => route(Module, () => CallParams)({})),

    // Pushes about the registration.
    renewRegistration: byOffice('renewRegistration'),
    modifyRegistration: byOffice('modifyRegistration'),
    userUnregistered: byOffice('userUnregistered'),
    vehicleCoupled: byOffice('vehicleCoupled'),
    vehicleDecoupled: byOffice('vehicleDecoupled'),
    coupleStateChanged: byOffice('coupleStateChanged'),
    reassignDevice: (data) => {
      const { VehicleNo: vehicleNo, DeviceGroupName: deviceGroupName, FleetId: fleetId, ComId: comId } = data;
      if (Object.keys(data).length === 0)
        logSupportAnswer('invalidReassignDeviceData', { Data: toJsonText(data) });
      else route('reassignDevice', () => ({ vehicleNo, deviceGroupName, fleetId, comId }))(data);
    },

    // Pushes with data of the vehicle.
    dravikDriverCardChange: onPushedCardChange,
    dravikD8Info: onPushedVehicleData,
    sensorAlarmsUpdate: route('temperatureMonitoring', () => ({ getAlarmsUpdate: true })),
    sensorToleranceExceeded: route('temperatureMonitoring', (data) => ({
      sensorData: model.mapSensorData(data.Sensors),
      toleranceExceeded: true,
    })),

    // Pushes about master data, texts, settings and versions.
    packingdata: () => Container.get(MdPacking).checkForUpdate(undefined, true),
    customerMasterDataUpdate: ({ BranchNo }) => updateCustomers(BranchNo),
    translationsUpdate: needing(['code'], ({ code }) =>
      Container.get(LanguageModule).reloadLanguageFromServer(code),
    ),
    settingsUpdate: needing(['SoftwareVersion'], ({ SoftwareVersion: softwareVersion }) => {
      const isMeant = compareVersions(Container.get(AppInfo).version, softwareVersion) <= 0;
      return isMeant && route('settingsUpdate', () => ({ softwareVersion }))({});
    }),
    setTrainingMode: needing(['Enabled'], ({ Enabled }) => model.setTrainingMode(Enabled)),
    lockedVersionsChanged: () => model.requestLockedVersionsUpdate(),
    mdmInstall: installVersion,

    // Pushes about the connections of the app.
    dataLock: () => model.invokeDataLock(true),
    dataUnlock: () => model.invokeDataLock(false),
    authBlock: () => model.heartbeat(),
    authUnblock: () => model.heartbeat(),
    fixConnection: ({ BackendUrl }) => fixConnection(BackendUrl),
    fixMDMConnection: ({ BackendUrl }) => Container.get(Mdm).fixConnection(BackendUrl),
    connectBluetooth: needing(['DeviceAddress', 'DeviceType'], ({ DeviceAddress, DeviceName, DeviceType }) =>
      model.setBluetoothDeviceData(DeviceAddress, DeviceName ?? '', DeviceType, false),
    ),
    disconnectBluetooth: needing(['DeviceType'], ({ DeviceType }) =>
      model.setBluetoothDeviceData('', '', DeviceType, false),
    ),

    // Requests of remote support.
    queryReport: ({ Period }) => model.sendReportDB(Period?.From, Period?.To),
    queryDeviceStats: () => model.sendDeviceStats(false),
    showRegistration,
    showBluetooth,
    showGPS: showPosition,
    debug: (data) => debug(data, application),
    executeCommand,
  };
}

/** Carries out the pushes of the back-end. If one fails, later ones still work. */
export function followPushes(application: object): void {
  const actions: Partial<Record<string, Action>> = createActions(application);
  Container.get(OfficeChanges).start(officeActions);
  Container.get(Channel).event.add(async (event, data) => {
    try {
      await actions[event]?.(data ?? {});
    } catch (error) {
      ignoreError(error);
    }
  });
}

/** The operations of the development back-end. The name of each consists of service and method, as in its address. */
import { configuration } from './configuration';
import { reportDamages, type VehicleCheck } from './damageReport';
import { drivingTimes } from './drivingTimes';
import { equipment } from './equipment';
import { masterData } from './masterData';
import type { Operation } from './operation';
import { reroutes } from './reroutes';
import { samples } from './samples';
import { tourReads } from './tourReads';
import { tourWrites } from './tourWrites';

/** Operations that always succeed with an empty answer. */
const accepted = [
  'Registration/json/SetDeviceLocked',
  'DeviceConfig/json/SetQoreDeviceInfo',
  'Reporting/json/InsertLeanReport',
  'Reporting/json/InsertLeanDeviceStats',
  'Mdm/json/SaveFile',
  'DeviceCombinationRecognition/json/SetCoupleStateWithNos',
  'Activities/json/SetActivityStatus',
  'DeviceReassignment/json/SetDeviceReassignmentStatus',
  'DeviceCombinationRecognition/json/GetLastCoupleStateOfVehicle',
  'OrderData/json/ActivateProcessForTransfer',
  'OrderData/json/DeactivateProcessForTransfer',
  'OrderData/json/CompleteRetourOrder',
  'OrderData/json/SendRetourOrder',
  'MasterData/json/GetCurrentVehicleInfos',
  'MasterData/json/GetDddDriverEventMasterData',
  'VehicleStatus/json/GetLastVehicleStatus',
];

/** Operations that only store what they receive, with the name of the list in the request. */
const storedLists: Record<string, string> = {
  'LoadingUnit/json/SetLoadingStatusUnit': 'LoadingUnitElementList',
  'ItemStatus/json/SetMiscItemStatusList': 'ItemStatusList',
  'ItemManagement/json/DoTransaction': 'Transactions',
  'PackingAccount/json/DoTransaction': 'Transactions',
  'Ddd/json/SetInstructionStatus': 'StatusValues',
  'Ddd/json/InsertDriverEvent': 'DriverEvents',
  'Ddd/json/InsertComment': 'Comments',
  'VehicleStatus/json/SetVehicleStatusList': 'VehicleStatusList',
};

/**
 * Builds an operation that collects the named list of every request. The lists are kept by
 * operation and not by list name, so the two `DoTransaction` operations stay apart although both
 * read `Transactions`.
 */
const storeList =
  (list: string): Operation =>
  ({ operation, parameters }, { entries }) => {
    // A new array replaces the old one, so an array that somebody took from `entries` earlier does
    // not grow. Two stored elements and a request with three give an array of five. If the request
    // lacks the list, the spread throws and the stored elements stay as they were.
    entries[operation] = [...(entries[operation] ?? []), ...parameters.Reqdata[list]];
    return {};
  };

/**
 * The order matters: if a name occurs twice, the later entry wins. An operation written out below
 * therefore replaces one of the same name from the spread objects.
 */
export const operations: Record<string, Operation> = {
  ...Object.fromEntries(accepted.map((name) => [name, () => ({})])),
  ...Object.fromEntries(Object.entries(storedLists).map(([name, list]) => [name, storeList(list)])),
  ...configuration,
  ...masterData,
  ...drivingTimes,
  ...equipment,
  ...reroutes,
  ...samples,
  ...tourReads,
  ...tourWrites,
  'Messenger/json/GetInboxAndOutboxTextMessage': ({ parameters }, { mailbox }) => ({
    Response: mailbox.find(parameters.Reqdata),
  }),
  'Messenger/json/AddTextMessage': async ({ parameters }, { mailbox }) => ({
    Response: { EntryMessageIds: await mailbox.add(parameters.Reqdata.TextMessageList) },
  }),
  'Messenger/json/SetTextMessageStatusOrSynchronization': ({ parameters }, { mailbox }) => {
    // `mark` looks up all messages before it changes anything. If one is unknown it throws, so no
    // flag is set and no receipt is deleted, and the device can send the same request again.
    // Without `SynchronizationData`, no receipt counts as confirmed.
    mailbox.mark(parameters.Reqdata.TextMessageList, parameters.Reqdata.SynchronizationData);
    return {};
  },
  'GeoData/json/SetGeoPosition': async ({ parameters }, { trackFileWriter }) => {
    // Without a writer the position is dropped, and the device still gets a successful answer.
    await trackFileWriter?.write(parameters.Reqdata);
    return {};
  },
  'Reporting/json/SaveFailedWebserviceCall': ({ parameters }, { refusals, log }) => {
    // This request spells the member `ReqData`, while the other operations here read `Reqdata`.
    const { Service, Method } = parameters.ReqData;
    // The joined text must equal the full operation name, such as `Auth/json/Heartbeat`, or the
    // reason of the refusal is not found.
    const operation = `${Service}/${Method}`;
    log(`The app gives up ${operation}: ${refusals.get(operation) ?? 'it was never refused here'}`);
    return {};
  },
  'Auth/json/Heartbeat': () => ({}),
  'Auth/json/ImportPublicKey': ({ parameters }, { devices }) => {
    // This operation is listed in `openOperations`, since a device cannot have a known key before
    // it has delivered one.
    devices.importPublicKey(parameters.Reqdata.Jwk);
    return {};
  },
  'Registration/json/RegisterToDevice': ({ parameters }, { devices }) => ({
    Result: devices.register(parameters.Reqdata),
  }),
  'Registration/json/UnRegisterToDevice': ({ parameters }, { devices }) => {
    devices.unregister(parameters.Reqdata);
    return {};
  },
  'VehicleCheck/json/SetVehicleCheckResultList': async (
    { parameters },
    { vehicleChecks, checkFileWriter },
  ) => {
    const checks: VehicleCheck[] = parameters.Reqdata.VehicleCheckList.VehicleCheckResultElement;
    // The checks are written one after another, so the files get them in the order of the request.
    for (const check of checks) await checkFileWriter?.write(check);
    // The checks count for the damage report only once all of them are written. If a write fails,
    // none of this request is added.
    vehicleChecks.push(...checks);
    return {};
  },
  'ItemCheck/json/SetItemCheckResultList': async (request, state) => {
    for (const check of request.parameters.Reqdata.ItemCheckList) await state.checkFileWriter?.write(check);
    // The checks are stored under the name of this operation, as with the plain lists above, but
    // only after they are written. The operation is therefore not in `storedLists`.
    return storeList('ItemCheckList')(request, state);
  },
  'Damage/json/GetDamageStatusReport': ({ parameters }, { vehicleChecks }) => ({
    Result: reportDamages(parameters.Reqdata.Nos, vehicleChecks),
  }),
};

/** Operations that devices may call before their key is known. */
export const openOperations = new Set(['Auth/json/ImportPublicKey']);

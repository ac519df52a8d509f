/** What the back-end can do. Each operation is named by service path and method, as in its address. */
import type { IncomingHttpHeaders } from 'node:http';
import { configuration } from './configuration';
import { reportDamages, type VehicleCheck } from './damageReport';
import type { Devices } from './devices';
import type { Dispatcher } from './dispatcher';
import { drivingTimes } from './drivingTimes';
import { equipment } from './equipment';
import type { Mailbox } from './mailbox';
import { masterData } from './masterData';
import type { ReceivedChecks } from './receivedChecks';
import type { ReceivedTracks } from './receivedTracks';
import type { Reports } from './reports';
import { samples } from './samples';
import { tourReads } from './tourReads';
import { tourWrites } from './tourWrites';

export interface ServiceRequest {
  /** Such as "VehicleCheck/json/SetVehicleCheckResultList". */
  operation: string;
  // biome-ignore lint/suspicious/noExplicitAny: each operation has parameters of its own
  parameters: any;
  headers: IncomingHttpHeaders;
}

/** What the back-end remembers as long as it runs. */
export interface BackendState {
  readonly devices: Devices;
  readonly dispatcher: Dispatcher;
  readonly reports: Reports;
  readonly mailbox: Mailbox;
  /** What was moved, booked or noted, by operation. */
  readonly entries: Record<string, object[]>;
  /** The results of vehicle checks, each once. */
  readonly vehicleChecks: VehicleCheck[];
  /** Where people can read them. */
  readonly receivedChecks?: ReceivedChecks;
  readonly receivedTracks?: ReceivedTracks;
}

/** Gives what stands beside the envelope of the answer, mostly a `Result`. */
export type Operation = (request: ServiceRequest, state: BackendState) => object | Promise<object>;

/** Thrown by an operation that does not do what it was asked for. */
export class Refusal extends Error {
  constructor(
    readonly statusName: string,
    message = '',
    /** More for `ResponseData`, such as `AuthenticationError`. */
    readonly details: object = {},
  ) {
    super(message);
  }
}

/** What it takes without doing anything with it, or knows nothing about. */
const accepted = [
  'Registration/json/SetDeviceLocked',
  'DeviceConfig/json/SetQoreDeviceInfo',
  'Reporting/json/InsertLeanReport',
  'Reporting/json/InsertLeanDeviceStats',
  'Reporting/json/SaveFailedWebserviceCall',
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

/** What it keeps as it comes: the name of the list in the request. */
const kept: Record<string, string> = {
  'LoadingUnit/json/SetLoadingStatusUnit': 'LoadingUnitElementList',
  'ItemStatus/json/SetMiscItemStatusList': 'ItemStatusList',
  'ItemManagement/json/DoTransaction': 'Transactions',
  'PackingAccount/json/DoTransaction': 'Transactions',
  'Ddd/json/SetInstructionStatus': 'StatusValues',
  'Ddd/json/InsertDriverEvent': 'DriverEvents',
  'Ddd/json/InsertComment': 'Comments',
  'VehicleStatus/json/SetVehicleStatusList': 'VehicleStatusList',
};

const keep =
  (list: string): Operation =>
  ({ operation, parameters }, { entries }) => {
    entries[operation] = [...(entries[operation] ?? []), ...parameters.Reqdata[list]];
    return {};
  };

export const operations: Record<string, Operation> = {
  ...Object.fromEntries(accepted.map((name) => [name, () => ({})])),
  ...Object.fromEntries(Object.entries(kept).map(([name, list]) => [name, keep(list)])),
  ...configuration,
  ...masterData,
  ...drivingTimes,
  ...equipment,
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
    mailbox.mark(parameters.Reqdata.TextMessageList, parameters.Reqdata.SynchronizationData);
    return {};
  },
  'GeoData/json/SetGeoPosition': async ({ parameters }, { receivedTracks }) => {
    await receivedTracks?.tell(parameters.Reqdata);
    return {};
  },
  'Auth/json/Heartbeat': () => ({}),
  'Auth/json/ImportPublicKey': ({ parameters }, { devices }) => {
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
    { vehicleChecks, receivedChecks },
  ) => {
    const checks: VehicleCheck[] = parameters.Reqdata.VehicleCheckList.VehicleCheckResultElement;
    for (const check of checks) await receivedChecks?.keep(check);
    vehicleChecks.push(...checks);
    return {};
  },
  'ItemCheck/json/SetItemCheckResultList': async (request, state) => {
    for (const check of request.parameters.Reqdata.ItemCheckList) await state.receivedChecks?.keep(check);
    return keep('ItemCheckList')(request, state);
  },
  'Damage/json/GetDamageStatusReport': ({ parameters }, { vehicleChecks }) => ({
    Result: reportDamages(parameters.Reqdata.Nos, vehicleChecks),
  }),
};

/** Devices whose key is not known yet may call these. */
export const openOperations = new Set(['Auth/json/ImportPublicKey']);

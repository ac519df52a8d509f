/** A type of push. */
export interface Push {
  /** The name of the action that the app carries out for this push, see `pushActions.ts`. */
  event: string;
  /** This text and the tags are for the log. */
  text: string;
  tags: string[];
}

type Row = readonly [recordType: string, event: string, text: string, topic?: string];

const rows = [
  ['UPD_ORDERING_OF_STOPS', 'updateOrderingOfStops', 'UPD new ordering of stops'],
  ['ORDER', 'orderdata', 'Order update push', 'groupage'],
  ['MESSAGE', 'messengerdata', 'Messenger update push', 'messenger'],
  ['PACKING', 'packingdata', 'Packing update push', 'packing'],
  ['GEOFENCE', 'geofencedata', 'Geofence update push', 'geofence'],
  ['DATA_LOCK', 'dataLock', 'Webrequest data lock', 'messenger'],
  ['DATA_UNLOCK', 'dataUnlock', 'Webrequest data unlock', 'messenger'],
  ['UPD_SETTINGS', 'settingsUpdate', 'Settings update push', 'settings'],
  ['REPORT', 'queryReport', 'Query report push'],
  ['DEVICE_STATS', 'queryDeviceStats', 'Query device stats push'],
  ['DEBUG', 'debug', 'Debug push'],
  ['UPD_TRANSLATIONS', 'translationsUpdate', 'Translations update push'],
  ['ROUTE_TO', 'routeTo', 'Route to push'],
  ['EXECUTE_COMMAND', 'executeCommand', 'Execute command push'],
  ['RENEW_REGISTRATION', 'renewRegistration', 'Renew registration push'],
  ['MODIFY_REGISTRATION', 'modifyRegistration', 'Modify registration push'],
  ['USER_UNREGISTERED', 'userUnregistered', 'User unregistered push'],
  ['SHOW_REGISTRATION', 'showRegistration', 'Show registration push'],
  ['DRIVER_LICENSE_CHECK', 'driverLicenseCheck', 'Driver license check push'],
  ['NEW_DDD_INSTRUCTION', 'newDDDInstruction', 'New DDD instruction push'],
  ['CONNECT_BLUETOOTH', 'connectBluetooth', 'Connect bluetooth push'],
  ['DISCONNECT_BLUETOOTH', 'disconnectBluetooth', 'Disconnect bluetooth push'],
  ['SHOW_BLUETOOTH', 'showBluetooth', 'Show bluetooth push'],
  ['SHOW_GPS', 'showGPS', 'Show GPS push'],
  ['SET_TRAININGMODE', 'setTrainingMode', 'Set trainingMode push'],
  ['ETA_UPDATE', 'etaUpdate', 'ETA Update Push'],
  ['DRAVIK_DRIVERCARD_CHANGE', 'dravikDriverCardChange', 'Dravik drivercard change'],
  ['DRAVIK_D8_INFO', 'dravikD8Info', 'DRAVIK D8 Info Push'],
  ['FIX_CONNECTION', 'fixConnection', 'Fix connection push'],
  ['FIX_MDM_CONNECTION', 'fixMDMConnection', 'Fix MDM connection push'],
  ['AUTH_BLOCK', 'authBlock', 'Authentication block push'],
  ['AUTH_UNBLOCK', 'authUnblock', 'Authentication unlock push'],
  ['LOCKED_VERSIONS_CHANGED', 'lockedVersionsChanged', 'Locked versions changed push'],
  ['VEHICLE_COUPLED', 'vehicleCoupled', 'Vehicle coupled push'],
  ['VEHICLE_DECOUPLED', 'vehicleDecoupled', 'Vehicle decoupled push'],
  ['COUPLE_STATE_CHANGED', 'coupleStateChanged', 'Couple state changed'],
  ['UPDATE_CUSTOMER_MASTERDATA', 'customerMasterDataUpdate', 'Customer masterdata update'],
  ['UPDATE_SENSOR_ALARMS', 'sensorAlarmsUpdate', 'Sensor alarms update'],
  ['SENSOR_TOLERANCE_EXCEEDED', 'sensorToleranceExceeded', 'Sensor tolerance exceeded'],
  ['MDM_INSTALL', 'mdmInstall', 'Installation trigger'],
  ['REASSIGN_DEVICE', 'reassignDevice', 'Reassign device (group and registration)'],
] as const satisfies Row[];

export type PushEvent = (typeof rows)[number][1];

export const pushes: ReadonlyMap<unknown, Push> = new Map(
  rows.map(([recordType, event, text, topic = 'application']: Row) => [
    recordType,
    { event, text, tags: ['communication', topic] },
  ]),
);

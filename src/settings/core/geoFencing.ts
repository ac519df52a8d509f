const workflowEntries = () => ({
  entriesEnter: [],
  entriesLeave: [],
  entriesInitInside: [],
  entriesInitOutside: [],
});

export const geoFencing = {
  mode: 'off', // "off", "periodical" or "stop"
  interval: 5, // seconds
  numberOfIntervalsForDetection: 1,
  tourGeofence: {
    enableGeofence: true,
    arrivalPauseTime: 0, // seconds
    departureDelayMode: 'off', // "off", "speed" or "stop"
    departureDelaySpeedThreshold: 10,
    departureMinOrderState: 0,
    leavePauseTime: 0, // seconds
    transactionMatchMode: 'all',
    sequentialProcessingMode: 'off',
    strictSequentialProcessing: true,
    forceArrivalDetection: false,
    forceDepartureDetection: false,
    enterGeofenceActivity: '',
    leaveGeofenceActivity: '',
    entriesEnter: [],
    entriesLeave: [],
    showArrivalDialog: true,
  },
  stopGeofence: {
    enableGeofence: false,
    enterGeofenceActivity: '',
    leaveGeofenceActivity: '',
    ...workflowEntries(),
  },
  depotGeofence: {
    enableGeofence: false,
    geofenceForallBranches: false,
    addressTypes: ['DEPOT'],
    enterGeofenceActivity: 'IN',
    leaveGeofenceActivity: 'OUT',
    ...workflowEntries(),
  },
  vehicleGeofence: {
    enableGeofence: false,
    bitMaskForRequest: '',
    enterGeofenceActivity: '',
    leaveGeofenceActivity: '',
    ...workflowEntries(),
  },
};

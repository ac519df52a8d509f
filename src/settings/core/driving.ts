/**
 * Settings for what the app does when the vehicle starts or stops, and for what it does if the vehicle still drives or
 * stands after an interval. Intervals are in seconds. With 0, there is no second reaction.
 */
function drivingStateChanged(stopTimeInterval: number) {
  return {
    followWorkflow: [],
    firstTravellingTimeActivityStatus: "{'activityValue': 'DRV', 'generateActivity': true }",
    firstStopTimeActivityStatus: "{'activityValue': 'HLT', 'generateActivity': true }",
    travellingTimeInterval: 0,
    travellingTimeActivityStatus: "'DRVT'",
    travellingTimeFollowWorkflow: [],
    travellingTimeUseTimerStartTimeForStatusTime: true,
    stopTimeInterval,
    stopTimeActivityStatus: "'HLTT'",
    stopTimeFollowWorkflow: [],
    stopTimeUseTimerStartTimeForStatusTime: true,
  };
}

export const drivetime = {
  enabled: true,
  useClassicWebRequest: false,
  serverReqTimerPeriod: 60, // seconds, 0: no requests
  suspendZkTimerPeriod: 900, // seconds
  adviceDelayTimerPeriod: 2, // seconds
  excludeBreakFromWorkTime: false,
  useD8ServerDataAnyway: false,
};

/** Settings for the driving state that the box reports. */
export const dravik = {
  validityTimeout: 0, // minutes, 0: off
  generateActivity: false,
  generateStopAddress: false,
  generateStopReference: false,
  generateProcessReferences: false,
  drivingStateChanged: drivingStateChanged(120),
};

/** Settings for the positions of the device, and for the driving state that the app derives from them. */
export const geo = {
  apiMode: 2, // 0 none, 1 web view, 2 native, 3 native NMEA, 4 native low power
  validityTimeout: 300, // seconds
  generateTrack: 0,
  transmitTrackInterval: 600, // seconds, 0: off
  trackParameters: {},
  storeTrackDistance: false,
  enableWifiAccessPointPositions: false,
  generateActivity: false,
  generateStopAddress: false,
  generateStopReference: false,
  generateProcessReferences: false,
  drivingStateChanged: drivingStateChanged(0),
  speedCheck: {
    speedThreshold: 0, // 0: off
    numberOfDetections: 3,
    executeFunctionAboveSpeed: '',
    executeFunctionBelowSpeed: '',
  },
  generateStatisticActivity: false,
  statisticSpeedThreshold: 10,
  statisticNumberOfDetections: 5,
  statisticActivityPeriod: 60, // minutes, 0: off
  watchdog: {
    enabled: false,
    condition: 'true',
    gpsResetTime: 15, // minutes without a position
    gpsResetInterval: 5, // minutes
    rebootTime: 30, // minutes without a position
  },
};

import { noList } from '../builders/values';

/** Settings for moving the device to another vehicle. */
export const reassignDevice = () => ({
  enable: true,
  blockExecutionCondition: 'self.registration.userName()',
  ...noList('beforeChangeFollowWorkflow', 'afterChangeFollowWorkflow'),
  remindInterval: 300, // seconds
});

export const temperatureMonitoring = () => ({
  pollingTimerPeriod: 120, // seconds
  measuringTypesForRequest: ['TEMPERATURE'],
});

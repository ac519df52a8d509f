import { truckCheck } from './builders/vehicleCheckMenu';

export const vehicleCheckReminder = () => ({
  showVehicleCheckReminder: false,
  vehicleCheckRemindTime: '08:00:00',
  vehicleCheckInterval: '', // how long a check is valid: hours:minutes:seconds; empty: the rest of its day
  startVehicleCheckCondition: 'false',
  vehicleCheckDaily: false,
  callParams: truckCheck('yes'),
});

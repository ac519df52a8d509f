/** Periods and ages in minutes. */
export const maintenanceTasks = () => ({
  performMaintenanceTasksPeriod: 0, // 0: off
  deleteExpiredMessages: true,
  maxAgeOfMessages: 20160,
  deleteExpiredActivityHistoryEntry: true,
  maxAgeOfActivityHistoryEntry: 1440,
  maxAgeOfSavedAttachments: 1440,
  closeExpiredGroupageData: true,
  maxAgeOfOpenGroupageData: 40320,
  maxAgeOfImagePoolData: 1440,
});

import type { GroupageVm } from '../groupageVm';

type Expression = string;

/** The settings for new statuses at one checkpoint. All members may be missing. */
export interface StatusSettings {
  changeJobStatus?: Expression;
  changeUnitStatus?: Expression;
  /** The data that a new status copies from the former one. */
  copyStatusData?: string[];
  jobStatusEnrichment?: {
    setPlanningTimeOfDay?: Expression;
    setProcessingAddressId?: Expression;
    setLineCode?: Expression;
    statusEnrichment?: Expression;
  };
  unitStatusEnrichment?: { statusEnrichment?: Expression };
  unitPacking?: {
    no?: Expression;
    name?: Expression;
    accountSource?: Expression;
    accountDestination?: Expression;
  };
  /** The status that a scanned package gets. */
  unitScanStatus?: string;
}

const modules: Record<string, string | undefined> = { job: 'jobSetStatus', uni: 'unitSetStatus' };

/** Returns the settings for new statuses. Only consignments and packages have any. */
export const readStatusSettings = (
  { mdSettings }: Pick<GroupageVm, 'mdSettings'>,
  level: string,
  checkpoint: string,
): StatusSettings =>
  (modules[level] && mdSettings.getSettings<StatusSettings | undefined>(`${modules[level]}.${checkpoint}`)) ||
  {};

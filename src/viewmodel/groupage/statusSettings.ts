import type { GroupageVm } from '../groupageVm';

type Expression = string;

/** What the settings say of new statuses at one checkpoint. All of it may be missing. */
export interface StatusSettings {
  changeJobStatus?: Expression;
  changeUnitStatus?: Expression;
  /** What a new status takes over from the one before. */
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
  /** The value that a scanned package gets. */
  unitScanStatus?: string;
}

const modules: Record<string, string | undefined> = { job: 'jobSetStatus', uni: 'unitSetStatus' };

/** Only consignments and packages have such settings. */
export const readStatusSettings = (
  { mdSettings }: Pick<GroupageVm, 'mdSettings'>,
  level: string,
  checkpoint: string,
): StatusSettings =>
  (modules[level] && mdSettings.getSettings<StatusSettings | undefined>(`${modules[level]}.${checkpoint}`)) ||
  {};

import type { CheckResult } from '../../masterData/inputProcessor';
import type { itemRegistration } from '../../settings/builders/itemRegistration';
import type { GroupageVm } from '../groupageVm';

/** The settings of a workflow for new tasks. All members may be missing. */
export type NewItemSettings = Partial<ReturnType<typeof itemRegistration>> & { newJobTicketId?: string };

/** A text that was scanned or typed, with the values that the input rules have found in it. */
export type Scan = Pick<CheckResult, 'valid' | 'dataType' | 'output'> & {
  isMaster?: boolean;
  isSubMaster?: boolean;
};

const emptyLabels = () => ({
  refIdLabelUnit: '',
  zel3RefIdLabelUnit: '',
  refIdLabelJob: '',
  ticketIdJob: '',
  refIdLabelTra: '',
  refIdLabelPro: '',
  zel3RefIdLabelProcess: '',
});

export const newItemLabels = {
  /**
   * Returns labels for a new package and the tasks above it. The labels for the tasks above come from templates of the
   * settings, or from the tasks that the module already has.
   */
  createRefIdLabelForRegistration(
    scan: Scan,
    settings: NewItemSettings,
    secondScan?: Scan | null,
  ): ReturnType<typeof emptyLabels> {
    const labels = emptyLabels();
    const id = scan.output?.id;
    if (!id) return labels;
    const fill = (template?: string, second?: Scan | null) =>
      this.baseVm.generateIdFromTemplate(template, id, scan, second);
    labels.refIdLabelUnit = fill(settings.newUnitIdLabel, secondScan);
    labels.zel3RefIdLabelUnit = fill(settings.newUnitZel3RefIdLabel, secondScan);

    const data = this.data();
    const [job, stop, tour] = [data.job()[0], data.tra()[0], data.pro()[0]];
    if (!job || settings.registerNewJobMode === 'label') {
      labels.refIdLabelJob = fill(settings.newJobIdLabel);
      labels.ticketIdJob = fill(settings.newJobTicketId);
    } else {
      const active = settings.registerNewJobMode === 'active' ? this.getActiveJob() : undefined;
      labels.refIdLabelJob = active?.target.refIdLabel || job.target.refIdLabel;
    }
    labels.refIdLabelTra =
      !stop || settings.registerNewTransactionMode === 'label'
        ? fill(settings.newTransactionIdLabel)
        : stop.target.refIdLabel;
    if (!tour || settings.registerNewProcessMode === 'label')
      labels.refIdLabelPro = fill(settings.newProcessIdLabel);
    else {
      labels.refIdLabelPro = tour.target.refIdLabel;
      labels.zel3RefIdLabelProcess = tour.target.zel3RefIdLabel;
    }
    return labels;
  },
} satisfies ThisType<GroupageVm>;

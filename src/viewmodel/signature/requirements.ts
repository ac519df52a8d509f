import { ignoreDependencies } from 'knockout';
import { listOf, type OneOrMore } from '../../core/oneOrMore';
import { findCustomerRefIds } from '../../model/data/status/taskStatus';
import type { Job } from '../../model/data/task/job';
import { addStatusFlag, removeStatusFlag } from '../../model/utils/statusFlags';
import { tasksOfLevel } from '../groupage/entriesOfLevel';
import type { SignatureVm } from '../signatureVm';

type Items = OneOrMore<Job> | null;

/**
 * The requirements of the back-end for the consignments, and the flags that confirm them. Pages call these functions
 * while they are updated. So a second call must not change anything, or the page would be updated for ever.
 */
export const requirements = {
  addStatusFlag(items: OneOrMore<Job>, flag: string): void {
    addStatusFlag(listOf(items), flag);
  },

  removeStatusFlag(items: OneOrMore<Job>, flag: string, withPhotos?: boolean): true {
    if (withPhotos) this.removeStatusFlagImages(items, flag);
    removeStatusFlag(listOf(items), flag);
    return true;
  },

  /** Deletes the photos that belong to a flag. Their content type is the name of the flag. */
  removeStatusFlagImages(items: OneOrMore<Job>, flag: string): true {
    this.baseVm.image.deleteImageByContentType(items, flag);
    for (const job of listOf(items)) job.changed = true;
    return true;
  },

  _tasksOf(level: string, items?: Items): readonly Job[] {
    return items ? listOf(items) : ((tasksOfLevel(this.baseVm.groupage.data(), level) ?? []) as Job[]);
  },

  /** Adds the flag to the tasks that require it. Returns their number. */
  _addRequiredFlag(
    flag: string,
    level: string,
    tasks: readonly Job[],
    isRequested: (task: Job) => boolean,
  ): number {
    const requiring = tasks.filter(isRequested);
    ignoreDependencies(() => {
      addStatusFlag(requiring, flag);
      if (level === 'job') this.baseVm.groupage.changeDataByRule('jobStatus', tasks);
    });
    return requiring.length;
  },

  checkSignOnShippingNote(level: string, items?: Items): boolean {
    const flag = 'SIGN_ON_SHIPPING_NOTE';
    const tasks = this._tasksOf(level, items);
    this.shippingNoteCount = this._addRequiredFlag(flag, level, tasks, ({ target }) => target.hasFlag(flag));
    return this.shippingNoteCount > 0;
  },

  /** Whether all tasks have to be signed for on their shipping notes. If so, the checkbox is ticked. */
  checkSignOnShippingNoteEqual(level: string, items?: Items): boolean {
    const isRequested =
      this.checkSignOnShippingNote(level, items) &&
      this.shippingNoteCount === this._tasksOf(level, items).length;
    // A tick from the former stop does not apply to this one.
    const isOver = level === 'job' && !items && this.signOnShippingNoteHost.peek();
    if (isRequested || isOver) {
      this.receiptFlag(isRequested);
      this.signOnShippingNoteHost(isRequested);
    }
    return isRequested;
  },

  checkSignOnECMR(level: string, items?: Items): boolean {
    this.ecmrCount = 0;
    if (!this.mdSettings.getSettings('core.eCMR.useTransfollowECMR')) return false;
    const hasNote = ({ target }: Job) =>
      findCustomerRefIds(target.customerRefList, 'CMR_NUMBER').some(Boolean);
    this.ecmrCount = this._addRequiredFlag('SIGN_ON_ECMR', level, this._tasksOf(level, items), hasNote);
    return this.ecmrCount > 0;
  },

  /** Whether all tasks are signed for on electronic consignment notes. If so, no checkbox can replace a signature. */
  checkSignOnECMREqual(level: string, items?: Items): boolean {
    const tasks = this._tasksOf(level, items);
    if (!this.checkSignOnECMR(level, items) || this.ecmrCount !== tasks.length) return false;
    for (const checkbox of [
      this.noCustomerFlag,
      this.depositFlag,
      this.signatureRefusedFlag,
      this.receiptFlag,
    ])
      checkbox(false);
    ignoreDependencies(() => {
      for (const flag of ['DEPOSIT_PERMISSION', 'SIGNATURE_REFUSED', 'SIGN_ON_SHIPPING_NOTE'])
        removeStatusFlag(tasks, flag);
      if (level === 'job') this.baseVm.groupage.changeDataByRule('jobStatus', tasks);
    });
    return true;
  },

  checkDeliverOriginalDocuments(level: string, items?: Items): boolean {
    const isRequested = ({ target }: Job) => target.hasFlag('DELIVER_ORIGINAL_DOCUMENTS');
    this.deliverOriginalDocumentsCount = this._tasksOf(level, items).filter(isRequested).length;
    this.deliverOriginalDocumentsHost(this.deliverOriginalDocumentsCount > 0);
    return this.deliverOriginalDocumentsHost();
  },

  checkDeliverOriginalDocumentsHostEqual(level: string, items?: Items): boolean {
    const isRequested = this.checkDeliverOriginalDocuments(level, items);
    return isRequested && this.deliverOriginalDocumentsCount === this._tasksOf(level, items).length;
  },

  verifyDepositAllowed(jobs: readonly Job[]): void {
    this.depositAllowed(!jobs.some(({ currentStatus }) => currentStatus.value === '002'));
  },
} satisfies ThisType<SignatureVm>;

import { ReportingLevel } from '../../device/reporting';
import type { GroupageSet } from '../../model/data/groupage/groupageSet';
import type { ChildTask, ParentTask } from '../../model/data/groupage/taskTypes';
import { OrderState } from '../../model/data/orderState';
import type { Job } from '../../model/data/task/job';
import { gather } from '../../model/data/task/relatives';
import type { Unit } from '../../model/data/task/unit';
import { type TaskLevel, taskLevels } from '../../model/data/taskLevel';
import type { GroupageVm } from '../groupageVm';
import { countForFollowUp } from './followUpCounter';

const NOT_CONFIGURED = '<configuration required>';

/**
 * Copies the chamber and the relation of the packages to their consignment. If the packages differ, the last value is
 * used.
 */
function copyChamberAndRelation(job: Job): void {
  for (const name of ['chamber', 'chamberType', 'relation'] as const) {
    const places = (job.unit() as readonly Unit[])
      .map(({ currentStatus }) => currentStatus[name])
      .filter(Boolean);
    if (places.length > 0) job.currentStatus[name] = places[places.length - 1]!;
  }
}

/**
 * Determines the statuses of tasks by the statuses of the tasks below them, with the follow-up rules of the master
 * data.
 */
export const parentStatuses = {
  /**
   * Updates the statuses of `parentLevel`. Call it for one level after the other, from below. It works on the stored
   * tasks, so call `saveData` before. The data of the module are updated automatically.
   *
   * @param withAddInfo adds the position, mileage and consumption to the new statuses
   * @param given a set that already contains the tasks, so that they need not be read again
   */
  async followStatus(
    parentLevel: 'pro' | 'tra' | 'job',
    childLevel: TaskLevel,
    withAddInfo = false,
    given?: GroupageSet | null,
    isCopying = false,
    trackingContext?: unknown,
  ): Promise<void> {
    const processing = this._getProcessing();
    const data = this.data();
    const children = Array.from(data.getDataForLevel(childLevel)) as ChildTask[];
    const ids = new Set([
      ...data.getIdsForLevel(parentLevel),
      ...gather<ChildTask, ParentTask, ParentTask[]>([], children, (child) => child.parent()).map((parent) =>
        parent.getId(),
      ),
    ]) as Set<string>;
    if (ids.size === 0) return;
    const levels = taskLevels.slice(0, taskLevels.indexOf(childLevel) + 1);
    const set = given ?? this.model.getGroupageDataForTasks(parentLevel, Array.from(ids), levels);

    const changed = (Array.from(set.getDataForLevel(parentLevel)) as ParentTask[]).filter((parent) =>
      this._followChildren(parent, childLevel, isCopying, trackingContext),
    );
    if (withAddInfo && changed.length > 0)
      this._appendAddInfo(parentLevel, {
        withPosition: true,
        withMileage: true,
        withGpsTrackDistance: true,
        withFuelConsumption: true,
        withGasConsumption: true,
        set,
        tasks: changed,
      });
    await this.model.saveStatusWithinProcessing(set, processing);
  },

  /** Sets the status of a task by the statuses of the tasks below it. Returns whether it has got another status. */
  _followChildren(
    parent: ParentTask,
    childLevel: TaskLevel,
    isCopying: boolean,
    trackingContext: unknown,
  ): boolean {
    const level = parent.getLevel();
    const counter = countForFollowUp(this.mdStatus, childLevel, parent.child());
    const rule = this.mdStatus.getStatusGroupRule(parent.checkpoint, level, counter);
    const isOther = !!rule && !rule.status.includes(parent.currentStatus.value);
    const isChanged = isOther && this._isConfigured(parent, rule.def);
    if (isChanged) {
      this._enterStatus(parent, rule.def, { isCopying, trackingContext });
      if (level === 'job' && childLevel === 'uni') copyChamberAndRelation(parent as Job);
      if (level === 'tra' && this.startProcessingByStoppScan && !parent.currentStatus.hasFlag('SCANNED'))
        parent.currentStatus.flagList.push('SCANNED');
    }
    if (level === 'job') this._setUnitCounter(parent as Job, counter.movement ?? 0);
    return isChanged;
  },

  _setUnitCounter(job: Job, count: number): void {
    const { currentStatus } = job;
    if (!this.mdSettings.getSettings('core.groupage.getUnitCounterFromProcessing')) return;
    if (currentStatus.orderState < OrderState.FINISHED || currentStatus.unitCounter === count) return;
    currentStatus.unitCounter = count;
    job.changed = true;
  },

  /** Whether a rule determines the status to set. If it does not, that is reported, and the task keeps its status. */
  _isConfigured(parent: ParentTask, value: string): boolean {
    if (value && value !== NOT_CONFIGURED) return true;
    const [level, checkpoint, status] = [parent.getLevel(), parent.checkpoint, parent.currentStatus.value];
    this.reporting.report(
      ReportingLevel.CRITICAL,
      'application',
      'viewmodel/groupageVm',
      'followStatus',
      `Missing follow-up-rule status configuration! Level: ${level}; Checkpoint: ${checkpoint}; Previous status: ${status}; New status: ${value}`,
      [
        ['checkpoint', checkpoint],
        ['parentLevel', level],
        ['parentStatus', status],
        ['parentTaskRefId', parent.taskRefId],
      ],
      'MOXOBSERVER',
    );
    return false;
  },
} satisfies ThisType<GroupageVm>;

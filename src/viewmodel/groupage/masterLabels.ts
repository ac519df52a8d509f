import type { Task } from '../../model/data/groupage/taskTypes';
import type { UnitStatus } from '../../model/data/status/unitStatus';
import { Job } from '../../model/data/task/job';
import type { Unit } from '../../model/data/task/unit';

/** A kind of group to which packages can belong: master or sub-master. */
export interface MasterKind {
  /** The data type of the group's label. Its rules decide whether a scanned text is such a label. */
  dataType: string;
  /** The flag of a package that represents its group. */
  flag: string;
  /**
   * The members in which a package has the label of its group: `element` as the driver has entered it, `label` as
   * planned.
   */
  element: 'masterElement' | 'subMasterElement';
  label: 'masterRefIdLabel' | 'subMasterRefIdLabel';
  /**
   * The names of two settings of a checkpoint: which barcodes count as labels of such a group, and what a scan of one
   * does.
   */
  allowedTypes: string;
  action: string;
  /** The name of the setting that lets every package represent the group with the same label, even without the flag. */
  usesUnits: string;
}

export const master: MasterKind = {
  dataType: 'master',
  flag: 'IS_MASTER_UNIT',
  element: 'masterElement',
  label: 'masterRefIdLabel',
  allowedTypes: 'allowedMasterBarcodeTypes',
  action: 'actionForMasterScan',
  usesUnits: 'useUnitBarcodeForSetMasterStatus',
};

export const subMaster: MasterKind = {
  dataType: 'subMaster',
  flag: 'IS_SUB_MASTER_UNIT',
  element: 'subMasterElement',
  label: 'subMasterRefIdLabel',
  allowedTypes: 'allowedSubMasterBarcodeTypes',
  action: 'actionForSubMasterScan',
  usesUnits: 'useUnitBarcodeForSetSubMasterStatus',
};

const enteredLabel = ({ currentStatus }: Task, { element }: MasterKind): unknown =>
  (currentStatus as Partial<UnitStatus>)[element]?.refIdLabel;

const plannedLabel = ({ target }: Task, { label }: MasterKind): unknown =>
  (target as Partial<UnitStatus>)[label];

export const belongsTo = (unit: Unit, label: string, kind: MasterKind): boolean =>
  [unit.target.refIdLabel, plannedLabel(unit, kind), enteredLabel(unit, kind)].includes(label);

/**
 * Returns the label of the group to which a task belongs. For a consignment, it can come from the first package with a
 * group.
 */
export function labelOfGroup(task: Task, kind: MasterKind): string {
  const units = Job.isJob(task) ? Array.from(task.unit()) : [];
  const labels = [
    task.target.hasFlag(kind.flag) && task.target.refIdLabel,
    enteredLabel(task, kind),
    plannedLabel(task, kind),
    ...units.map((unit) => enteredLabel(unit, kind)),
    ...units.map((unit) => plannedLabel(unit, kind)),
  ];
  return (labels.find(Boolean) as string | undefined) ?? '';
}

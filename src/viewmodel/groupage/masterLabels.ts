import type { Task } from '../../model/data/groupage/tasks';
import type { UnitStatus } from '../../model/data/status/unitStatus';
import { Job } from '../../model/data/task/job';
import type { Unit } from '../../model/data/task/unit';

/** Groups of packages can be put together in groups of a second kind. */
export interface MasterKind {
  /** Of its label, for scans. */
  dataType: string;
  /** A package that stands for its group has it. */
  flag: string;
  /** Where a package names its group: as the driver put it, and as it was planned. */
  element: 'masterElement' | 'subMasterElement';
  label: 'masterRefIdLabel' | 'subMasterRefIdLabel';
  /** What the settings of a checkpoint say of it. */
  allowedTypes: string;
  action: string;
  /** Every package stands for the group that has its label. */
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

/** The group of a task; that of a consignment is the group of its first package that has one. */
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

import type { CheckResult } from '../../masterData/inputProcessor';
import type { TaskId } from '../../model/data/task/baseTask';
import type { Unit } from '../../model/data/task/unit';
import type { GroupageVm } from '../groupageVm';
import { taskOf } from './entriesOfLevel';
import type { CheckpointSettings } from './itemActions';
import { belongsTo, labelOfGroup, type MasterKind, master, subMaster } from './masterLabels';

/** If the driver sets the status of a whole group, packages with a higher order state than this are left out. */
const HIGHEST_STATE = 1200;

const idOf = ({ valid, output }: CheckResult): string => (valid && output?.id) || '';

const kindOf = (isSubMaster?: boolean): MasterKind => (isSubMaster ? subMaster : master);

/** Packages that are grouped under the label of a master. A group can contain other masters. */
export const masterUnits = {
  isUnitMaster(unit?: Unit | null): boolean {
    return !!unit?.target.hasFlag(master.flag);
  },

  isUnitSubMaster(unit?: Unit | null): boolean {
    return !!unit?.target.hasFlag(subMaster.flag);
  },

  /** Returns the packages of a group, including the one that represents it. */
  getUnitsForMasterReference(label: string, checkpoint: string, isSubMaster?: boolean): Unit[] {
    const kind = kindOf(isSubMaster);
    return Array.from(label ? this.data().uni() : []).filter(
      (unit) => unit.checkpoint === checkpoint && belongsTo(unit, label, kind),
    );
  },

  /**
   * Returns the packages of a group, including the packages of other masters in it.
   *
   * @param highestState packages with a higher order state are left out, but only if other masters add packages
   * @param visited masters whose packages are not added
   */
  getUnitsForMasterUnitByRefIdLabel(
    label: string,
    checkpoint: string,
    highestState: number,
    isSubMaster?: boolean,
    visited: readonly Unit[] = [],
  ): Unit[] {
    const direct = this.getUnitsForMasterReference(label, checkpoint, isSubMaster);
    const all = new Set(direct);
    // The loop also visits packages that are added to the set meanwhile.
    for (const unit of all) {
      if (!unit.target.hasFlag(kindOf(isSubMaster).flag) || visited.includes(unit)) continue;
      const nested = this.getUnitsForMasterReference(unit.target.refIdLabel, checkpoint, isSubMaster);
      for (const each of nested) all.add(each);
    }
    if (all.size === direct.length) return direct;
    return Array.from(all).filter(({ currentStatus }) => currentStatus.orderState <= highestState);
  },

  /** @param usesUnitLabel also accepts the code of a package */
  getUnitsForMasterUnitByBarcode(
    barcode: string,
    checkpoint: string,
    highestState: number,
    allowedTypes?: string[],
    isSubMaster?: boolean,
    usesUnitLabel?: boolean,
  ): Unit[] {
    const read = (dataType: string, types?: string[]) =>
      idOf(this.baseVm.checkScannerInput(barcode, dataType, types));
    const label = read(kindOf(isSubMaster).dataType, allowedTypes) || (usesUnitLabel ? read('unit') : '');
    return this.getUnitsForMasterUnitByRefIdLabel(label, checkpoint, highestState, isSubMaster);
  },

  /** Returns the ids of all packages that get the status which the driver chooses for one of them. */
  getUnitIdsForStatusFromMenu(
    unit: Unit | null | undefined,
    settings: CheckpointSettings | null | undefined,
    checkpoint: string,
  ): TaskId[] {
    if (!unit) return [];
    const kind = settings && [master, subMaster].find((each) => this._representsGroup(unit, each, settings));
    const { refIdLabel } = unit.target;
    const units = kind
      ? this.getUnitsForMasterUnitByRefIdLabel(refIdLabel, checkpoint, HIGHEST_STATE, kind === subMaster)
      : [];
    return (units.length > 0 ? units : [unit]).map((each) => each.getId());
  },

  _representsGroup({ target }: Unit, kind: MasterKind, settings: CheckpointSettings): boolean {
    if (settings[kind.usesUnits]) return true;
    const types = settings[kind.allowedTypes] as string[] | undefined;
    const isMaster =
      target.hasFlag(kind.flag) ||
      this.baseVm.checkKeyboardInput(target.refIdLabel, kind.dataType, types).valid;
    return isMaster && this.getActionForMasterScan(settings[kind.action] as string) === 'setMasterStatus';
  },

  /** Returns the initial text of an input field: the scanned label, or the label of the active entry's group. */
  getPresetMaster(input?: CheckResult | string | null, allowedTypes?: string[], isOn?: boolean): string {
    return isOn ? this._findPreset(master, input, allowedTypes) : '';
  },

  getPresetSubMaster(input?: CheckResult | string | null, allowedTypes?: string[], isOn?: boolean): string {
    return isOn ? this._findPreset(subMaster, input, allowedTypes) : '';
  },

  _findPreset(kind: MasterKind, input?: CheckResult | string | null, allowedTypes?: string[]): string {
    const scanned =
      typeof input === 'string'
        ? input && this.baseVm.checkScannerInput(input, kind.dataType, allowedTypes)
        : input;
    const task = taskOf(this.activeData());
    return (scanned && idOf(scanned)) || (task ? labelOfGroup(task, kind) : '');
  },
} satisfies ThisType<GroupageVm>;

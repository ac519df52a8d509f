import type { CheckResult } from '../../masterData/inputProcessor';
import type { Task } from '../../model/data/groupage/taskTypes';
import type { TaskLevel } from '../../model/data/taskLevel';
import type { GroupageVm } from '../groupageVm';
import { tryExpression } from './tryExpression';

/** The reason why a status cannot be set: "invalidChamberId", "invalidCompression", or a word from the settings. */
type Refusal = string;

/** Whether a status may be set. */
export const statusPermission = {
  /**
   * @param chamberInput the typed chamber
   * @param compressionRule an expression that returns false if packages must not be combined
   * @param chamberRule an expression that returns a refusal if the load must not be put into the chamber
   */
  checkAllowSetStatus(
    item: Task,
    value: string,
    checkpoint: string,
    level: TaskLevel,
    checksChamber?: boolean,
    chamberInput = '',
    allowedChamberTypes?: string[],
    compressionRule?: string,
    chamberRule?: string,
    masterRefIdLabel?: string,
    relationRefIdLabel?: string,
    subMasterRefIdLabel?: string,
  ): true | Refusal {
    const { baseVm } = this;
    if (checksChamber) {
      const demand = this.getStatusFlag(checkpoint, level, value, 'captureChamber');
      if (!demand || demand === 'no') return true;
      const result = baseVm.checkKeyboardInput(chamberInput, 'chamber', allowedChamberTypes);
      if (!result.valid && demand !== 'optional') return 'invalidChamberId';
      const refusal = this._refuseChamber(item, checkpoint, result, chamberRule);
      if (refusal) return refusal;
    }
    const labels = { masterRefIdLabel, subMasterRefIdLabel, relationRefIdLabel };
    const isAllowed = tryExpression(compressionRule, { self: baseVm, item, ...labels });
    return isAllowed === false ? 'invalidCompression' : true;
  },

  _refuseChamber(item: Task, checkpoint: string, result: CheckResult, rule?: string): Refusal | undefined {
    if (!result.output?.type) return undefined;
    return tryExpression(rule, { self: this.baseVm, data: item, checkpoint, result });
  },
} satisfies ThisType<GroupageVm>;

import type { CheckResult } from '../../masterData/inputProcessor';
import type { Task } from '../../model/data/groupage/tasks';
import type { TaskLevel } from '../../model/data/taskLevel';
import type { GroupageVm } from '../groupageVm';
import { tryExpression } from './tryExpression';

/** What keeps a status from being set: "invalidChamberId", "invalidCompression", or what the settings say. */
type Refusal = string;

/** Whether a status may be set. */
export const statusPermission = {
  /**
   * @param chamberInput as it was typed
   * @param compressionRule an expression that gives false where packages must not be put together
   * @param chamberRule an expression that gives a refusal where the load does not belong into the chamber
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

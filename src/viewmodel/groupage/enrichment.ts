/*
 * Evaluates the expressions that the status settings hold for a task's checkpoint, and gives the
 * results to the caller or writes them into the task. The methods run with the view model as
 * `this`; expressions see the task as `item` and the base view model as `self`. Settings of
 * consignments that yield a text go through `_evaluateForJob`, while the other two evaluating
 * methods read their own block of the settings.
 */
import { Address } from '../../model/data/address';
import type { Task } from '../../model/data/groupage/taskTypes';
import type { PackingAccount } from '../../model/data/packing';
import type { Job } from '../../model/data/task/job';
import type { Unit } from '../../model/data/task/unit';
import { UnitPacking } from '../../model/data/unitPacking';
import type { GroupageVm } from '../groupageVm';
import { evaluate } from './evaluate';
import { readStatusSettings, type StatusSettings } from './statusSettings';

type JobExpression = Exclude<keyof NonNullable<StatusSettings['jobStatusEnrichment']>, 'statusEnrichment'>;

/**
 * Checks only for a non-null object, so a text or number from an expression is dropped, but the
 * fields of an object are not checked.
 */
const isAccount = (value: unknown): value is PackingAccount => typeof value === 'object' && value !== null;

/** Data that the settings add to new statuses of consignments and packages. */
export const enrichment = {
  /** Evaluates the expression that changes the new status. Returns its value, or false if there is none. */
  setStatusEnrichment(task: Task): unknown {
    const level = task.getLevel();
    const settings = readStatusSettings(this, level, task.checkpoint);
    // Each level other than "job" uses the block for packages.
    const block = level === 'job' ? settings.jobStatusEnrichment : settings.unitStatusEnrichment;
    const expression = block?.statusEnrichment;
    // A failed expression also gives false, through the fallback below, so callers cannot tell it
    // from a missing one.
    if (!task.checkpoint || !expression) return false;
    const inputs = { item: task, self: this.baseVm };
    return evaluate(expression, inputs, 'setStatusEnrichment', `statusEnrichment Syntax(${level}): `, false);
  },

  setPlanningTimeOfDayByConfig(job: Job): string {
    return this._evaluateForJob(job, 'setPlanningTimeOfDay', 'setPlanningTimeOfDayByConfig') || '';
  },

  setProcessingAddressByConfig(job: Job): Address | null {
    const id = this._evaluateForJob(job, 'setProcessingAddressId', 'setProcessingAddressByConfig');
    return id ? Object.assign(new Address(), { valid: true, id }) : null;
  },

  /**
   * Sets the consignment's relation "SHIPMENTRELATION" to the result of the setting `setLineCode`. Returns whether it
   * was set.
   */
  setOrAddLineCodeByConfig(job: Job): boolean {
    const code = this._evaluateForJob(job, 'setLineCode', 'setLineCodeByConfig');
    // An empty code leaves an existing relation as it is.
    return !!code && this.setOrAddRelation(job, 'SHIPMENTRELATION', code);
  },

  _evaluateForJob(job: Job, name: JobExpression, functionName: string): string | undefined {
    const { checkpoint } = job;
    const { jobStatusEnrichment } = readStatusSettings(this, 'job', checkpoint);
    if (!checkpoint) return undefined;
    const fault = `jobSetStatus.${checkpoint}.${name} Syntax: `;
    return evaluate(jobStatusEnrichment?.[name], { item: job, self: this.baseVm }, functionName, fault);
  },

  /** Replaces the packing in the status by the results of the setting `unitPacking`. Returns whether there are any. */
  setUnitPackingElement(unit: Unit, value: string): boolean {
    const { no, name, accountSource, accountDestination } =
      readStatusSettings(this, 'uni', unit.checkpoint).unitPacking ?? {};
    const inputs = { self: this.baseVm, item: unit, statusValue: value };
    // A new object equals only itself, so a failure differs from every value that an expression
    // can return, and from the undefined of an empty setting.
    const failed = {};
    const values: unknown[] = [];
    // The order fixes the indices used below. The first failure ends the loop, but earlier values
    // still count: if `accountSource` fails, `no` and `name` are applied and `accountDestination`
    // is not evaluated.
    for (const text of [no, name, accountSource, accountDestination]) {
      const found = evaluate(text, inputs, 'setUnitPackingElement', 'unitPacking Syntax: ', failed);
      if (found === failed) break;
      values.push(found);
    }
    if (!values.some(Boolean)) return false;
    const packing = new UnitPacking();
    if (values[0]) packing.no = values[0] as string;
    if (values[1]) packing.name = values[1] as string;
    if (isAccount(values[2])) packing.sourceAccount = values[2];
    if (isAccount(values[3])) packing.destinationAccount = values[3];
    // The old packing is replaced as a whole, so a field without a result does not keep its former
    // value.
    unit.currentStatus.packing = packing;
    unit.changed = true;
    return true;
  },
} satisfies ThisType<GroupageVm>;

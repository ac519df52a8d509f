import { type DateTime, moment } from '../../core/date';
import type { StatusProps } from '../../masterData/mdStatusProps';
import { ComObject } from '../../model/data/comObject';
import type { Task } from '../../model/data/groupage/taskTypes';
import { cloneKeyValuePairs } from '../../model/data/keyValuePairs';
import { isInitialized } from '../../model/data/lazy';
import type { JobStatus } from '../../model/data/status/jobStatus';
import type { BaseTaskStatus, Tracking } from '../../model/data/status/taskStatus';
import type { TransactionStatus } from '../../model/data/status/transactionStatus';
import type { UnitStatus } from '../../model/data/status/unitStatus';
import type { Job } from '../../model/data/task/job';
import type { Unit } from '../../model/data/task/unit';
import type { TaskLevel } from '../../model/data/taskLevel';
import type { GroupageVm } from '../groupageVm';
import { copyPreviousData } from './copyPreviousData';
import { evaluate } from './evaluate';
import { readStatusSettings } from './statusSettings';
import { isTimedByArrival, setBack } from './statusTime';

/** Flags that a task keeps when it gets another status. */
const LASTING_FLAGS = ['SCANNED', 'NEW', 'KEYPAD_INPUT', 'SCANED_DURING_UNLOAD'];

const longNames: Partial<Record<TaskLevel, string>> = { uni: 'unit' };

/** Names of addressees that are inserted when the status is sent. Any other text is an expression. */
const KNOWN_ADDRESSEES = ['HubComObj', 'DeviceComObj', 'RerouteComObj'];

interface TrackingSettings {
  /** The levels whose statuses contain the place of the goods. */
  level: string[];
  storageComObj: string;
  removalComObj: string;
}

interface NewStatus {
  value: string;
  previous: BaseTaskStatus;
  master: StatusProps;
  /** Whether data are copied from the former status. */
  isCopying: boolean;
  transferDestination: unknown;
}

/** Functions that complete a new status, by level. */
const completions: Record<TaskLevel, (viewModel: GroupageVm, task: Task, change: NewStatus) => void> = {
  pro: () => undefined,
  tra: (_viewModel, task, { previous }) => {
    (task.currentStatus as TransactionStatus).packing = (previous as TransactionStatus)._packing;
  },
  job: (viewModel, task, change) => {
    const job = task as Job;
    const status = job.currentStatus;
    const previous = change.previous as JobStatus;
    status.planningTimeOfDay = viewModel.setPlanningTimeOfDayByConfig(job) || previous.planningTimeOfDay;
    status.processingAddress = viewModel.setProcessingAddressByConfig(job);
    viewModel.setOrAddLineCodeByConfig(job);
    if (previous.desiredPositionNr !== null) status.desiredPositionNr = previous.desiredPositionNr;
    viewModel._copyConfiguredData(task, change);
    viewModel.setStatusEnrichment(task);
    if (change.master.flags.transferData) status.transferData.destination = change.transferDestination;
  },
  uni: (viewModel, task, change) => {
    const unit = task as Unit;
    const status = unit.currentStatus;
    const previous = change.previous as UnitStatus;
    viewModel._copyConfiguredData(task, change);
    status.unitType = previous.unitType;
    if (change.master.flags.transferData) status.transferData.destination = change.transferDestination;
    if (viewModel.startProcessingByStoppScan && change.value !== 'REG')
      status.flagList.push('TRANSACTION_SCANNED');
    status.masterElement ??= previous.masterElement;
    status.subMasterElement ??= previous.subMasterElement;
    viewModel.setUnitPackingElement(unit, change.value);
    viewModel.setStatusEnrichment(task);
  },
};

/** Sets the master data of a status, and the group flags that depend on them. */
function applyMasterData(status: BaseTaskStatus, master: StatusProps): void {
  status.master = master;
  status.groupFlags = [];
  if (master.flags.technical) status.groupFlags.push('TECHNICAL');
  if (master.flags.customerDone) status.groupFlags.push('CUSTOMER_DONE');
}

/** Copies data that a task keeps when it gets another status. */
function copyLastingData(from: BaseTaskStatus, to: BaseTaskStatus): void {
  if (isInitialized(from, 'flagList')) to.flagList = LASTING_FLAGS.filter((flag) => from.hasFlag(flag));
  if (isInitialized(from, 'transferProps')) to.transferProps = from.transferProps;
  if (isInitialized(from, 'taskKeyValuePairs'))
    to.taskKeyValuePairs = cloneKeyValuePairs(from.taskKeyValuePairs);
  to.zel3RefIdLabel = from.zel3RefIdLabel;
}

const isFilled = (value: unknown): value is object =>
  typeof value === 'object' && value !== null && Object.keys(value).length > 0;

interface StatusOptions {
  /** The time of the status. Now, if it is missing. */
  time?: DateTime | null;
  /** If it is missing or -1, the order state comes from the master data, or else from the former status. */
  orderState?: number | null;
  remark?: string | null;
  /** Whether data are copied from the former status. The settings name them. */
  isCopying?: boolean;
  transferDestination?: unknown;
  /** Whether the status was not set by the driver. */
  isInternal?: boolean;
  /** A value for the expressions that determine where the goods are put. */
  trackingContext?: unknown;
}

/** Sets statuses of tasks in memory. `saveData` records them in the open processing. */
export const statusSetting = {
  setStatus(
    task: Task,
    time: DateTime | null | undefined,
    value: string,
    orderState?: number | null,
    remark?: string | null,
    isCopying = false,
    transferDestination?: unknown,
    isInternal = false,
    trackingContext?: unknown,
  ): true {
    const options = { time, orderState, remark, isCopying, transferDestination, isInternal, trackingContext };
    this._enterStatus(task, value, options);
    return true;
  },

  _enterStatus(task: Task, givenValue: string, options: StatusOptions): void {
    const { time, orderState, remark, isCopying = false, transferDestination } = options;
    const value = this.checkChangeStatusValue(task, givenValue);
    const master = this._findMaster(task.checkpoint, task.getLevel(), value);
    const { flags, base } = master;
    const previous: BaseTaskStatus = task.currentStatus;
    const isGiven = orderState != null && orderState !== -1;
    const state = isGiven ? orderState : (base.orderState ?? previous.orderState);
    const inputs = {
      item: task,
      tracking: options.trackingContext,
      status: value,
      orderState: state,
      self: this.baseVm,
    };
    const tracking = this._findTracking(task, master, inputs);

    const status: BaseTaskStatus = task.createStatus(time, value, state);
    task.currentStatus = status as never;
    if (remark) status.remark = remark;
    applyMasterData(status, master);
    if (options.isInternal) status.groupFlags.push('INTERNAL');
    copyLastingData(previous, status);
    completions[task.getLevel()](this, task, { value, previous, master, isCopying, transferDestination });
    if (tracking) status.tracking = tracking;
    if (flags.unchangedDone && previous.done?.isValid()) status.done = previous.done;
    status.tourContextNo = this.model.getTourContextNo() || null;
    if (['job', 'uni'].includes(task.getLevel()) && flags.captureChamber !== 'no')
      this._setEnteredChamber(status);
    if (flags.done) status.done = status.datetime;
    const anonymous = this.buildAnonymousNodeForItem(task, 'zel3AddInfo');
    if (anonymous) status.anonymous = anonymous;
    status.calcEditState();
    // Notifies the observers of the task again, because they have only seen an incomplete status.
    task.changed = true;
  },

  /** Returns the value of the status to set. The settings can replace the requested one. */
  checkChangeStatusValue(task: Task, value: string): string {
    const { checkpoint } = task;
    const settings = readStatusSettings(this, task.getLevel(), checkpoint);
    const isJob = task.getLevel() === 'job';
    const name = isJob ? 'changeJobStatus' : 'changeUnitStatus';
    const changed = evaluate(
      settings[name],
      { self: this.baseVm, item: task, statusValue: value },
      'ceckChangeStatusValue',
      `${isJob ? 'jobSetStatus' : 'unitSetStatus'}.${checkpoint}.${name} Syntax: `,
    );
    return changed || value;
  },

  /** Changes the current status instead of setting a new one. Returns false if the task has no status. */
  changeStatus(task: Task, value?: string | null, time?: DateTime | null): boolean {
    const status: BaseTaskStatus | undefined = task._currentStatus.peek();
    if (!status) return false;
    if (value === status.value && !time) return true;
    const master = this._findMaster(task.checkpoint, task.getLevel(), value || status.value);
    applyMasterData(status, master);
    if (value) status.value = value;
    if (time?.isValid()) status.datetime = time;
    this._setEnteredChamber(status);
    status.orderState = master.base.orderState ?? status.orderState;
    status.done = master.flags.done ? status.datetime : null;
    status.calcEditState();
    task.changed = true;
    return true;
  },

  /**
   * Sets one status for all tasks of a level in the module's data.
   *
   * @param checkpoint if given, only tasks of this checkpoint get the status
   * @param arrivalTime when the vehicle arrived. If the settings demand it, statuses of an arrival get this time.
   * @param time the time of all other statuses; now if it is missing
   */
  setAllStatus(
    value: string,
    level: string,
    checkpoint?: string | null,
    remark?: string | null,
    isCopying = false,
    transferDestination?: unknown,
    arrivalTime?: DateTime | null,
    time?: DateTime | null,
    isInternal = false,
    trackingContext?: unknown,
  ): true {
    const setTime = isTimedByArrival(this.mdSettings, value, arrivalTime)
      ? arrivalTime
      : setBack(this.mdSettings, value, time ?? moment());
    const options = { time: setTime, remark, isCopying, transferDestination, isInternal, trackingContext };
    const tasks = Array.from(this.data().getDataForLevel(level));
    for (const task of tasks.filter((candidate) => !checkpoint || candidate.checkpoint === checkpoint))
      this._enterStatus(task, value, options);
    return true;
  },

  /** @param names the data to copy from the former status */
  copyStatusData(task: Task, previous: BaseTaskStatus, names: readonly string[]): void {
    const status = task.currentStatus as JobStatus;
    if (copyPreviousData(previous as JobStatus, status, names, status.master.flags ?? {}))
      task.changed = true;
  },

  _copyConfiguredData(task: Task, { isCopying, previous }: NewStatus): void {
    if (!isCopying) return;
    const { copyStatusData = [] } = readStatusSettings(this, task.getLevel(), task.checkpoint);
    this.copyStatusData(task, previous, copyStatusData);
  },

  _findMaster(checkpoint: string, level: TaskLevel, value: string): StatusProps {
    return this.mdStatus.getStatus(checkpoint, level, value) ?? this.mdStatus.getEmptyStatusProps();
  },

  /** Returns where the goods are put and taken from, if that is known before the status is sent. */
  _findTracking(task: Task, { server }: StatusProps, inputs: Record<string, unknown>): Tracking | null {
    const { enable, [task.checkpoint]: settings } = this.mdSettings.getSettings<
      { enable?: boolean } & Record<string, Record<'movement' | 'nonMovement', TrackingSettings> | undefined>
    >('tracking');
    const level = task.getLevel();
    const block = settings?.[server.flags.movement === true ? 'movement' : 'nonMovement'];
    if (!enable || !block?.level.some((name) => name === level || name === longNames[level])) return null;
    const find = (text: string): ComObject | null => {
      if (KNOWN_ADDRESSEES.includes(text)) return null;
      const found = evaluate(text, inputs, 'setStatus', `tracking.${task.checkpoint}.comObj Syntax: `);
      return isFilled(found) ? new ComObject(found) : null;
    };
    const [storageComObj, removalComObj] = [find(block.storageComObj), find(block.removalComObj)];
    return storageComObj || removalComObj ? { storageComObj, removalComObj } : null;
  },

  /** Sets the chamber that the driver has entered, if it is valid. */
  _setEnteredChamber(status: BaseTaskStatus): void {
    const entered = this.chamber();
    if (!entered) return;
    const { valid, output } = this.baseVm.checkKeyboardInput(
      entered,
      'chamber',
      this.allowedChamberBarcodeTypes(),
    );
    if (!valid) return;
    const { chamberId, type } = output;
    Object.assign(status, chamberId && { chamber: chamberId }, type && { chamberType: type });
  },

  getUnitScanStatusForCheckpointFromSetting(checkpoint: string): string | undefined {
    return readStatusSettings(this, 'uni', checkpoint).unitScanStatus;
  },
} satisfies ThisType<GroupageVm>;

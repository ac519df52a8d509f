/*
 * Decides which entries the driver still has to make before leaving a task. Each field check first
 * asks `checkCall` for the edit state and then, for some fields, a condition from the settings.
 * Conditions can only drop an entry: where none is configured, the entry stays wanted.
 * `checkJobsProcessedWithAllAddInfo` runs the checks of consignments together, and a separate
 * search finds tasks that were left without a status next to finished ones.
 */
import { ReportingLevel } from '../../device/reporting';
import { OrderState } from '../../model/data/orderState';
import type { Payment } from '../../model/data/payment';
import { type EditStateField, pathOf } from './editStates';
import type { GroupageModule } from './groupageEx';
import { distinct, evaluate, type Item, type Items, orderStateOf, tasksOf, toItems } from './items';

/**
 * Checks are called as methods of the module, since they reach `checkCall` and the conditions
 * through `this`.
 */
type Check = (this: GroupageModule, items: Items, hasAcquired?: boolean, hasCalls?: boolean) => boolean;
type Condition =
  'checkRemarkByConfig' | 'checkImageByConfig' | 'checkPaymentRecType' | 'checkPackingByConfig';

/**
 * Returns a function that checks whether the driver has to fill in this field. That depends on its edit state, and on a
 * condition of the settings.
 */
const checkField = (name: EditStateField, condition?: Condition, kind = ''): Check =>
  function (items, hasAcquired, hasCalls) {
    // The edit state comes first, so the condition is not evaluated for a closed field, and no
    // skipped entry is reported for it.
    const isOpen = this.checkCall(items, pathOf(name), name, hasAcquired, hasCalls);
    return isOpen && (!condition || this[condition](items, kind));
  };

/** For each kind of entry, the name of the function below that returns whether a consignment needs it. */
const checksOfJobs = {
  dataEdit: 'checkDataEdit',
  packing: 'checkPacking',
  remark: 'checkRemark',
  image: 'checkImageCapture',
  payment: 'checkPayment',
  positionInfo: 'checkPositionInfo',
  docImage: 'checkDocImageCapture',
  goodsImage: 'checkGoodsImageCapture',
  newAppointment: 'checkNewAppointment',
  waitingTime: 'checkWaitingTime',
} as const;

/**
 * Maps a task level to the settings that hold its conditions. A level that is not listed has no
 * condition, so its entries stay wanted.
 */
const statusSettings: Partial<Record<string, string>> = {
  tra: 'transactionSetStatus',
  job: 'jobSetStatus',
  uni: 'unitSetStatus',
};

/**
 * Kinds that are not listed, such as "image", use the condition for plain photos.
 */
const imageConditions: Partial<Record<string, string>> = {
  goods: 'checkConditionCallGoodsImage',
  documentation: 'checkConditionCallDocumentImage',
};

/** Checks for entries that are missing before the driver leaves a task. */
export const captureChecks = {
  checkRemark: checkField('remark', 'checkRemarkByConfig'),
  checkImageCapture: checkField('image', 'checkImageByConfig', 'image'),
  checkDocImageCapture: checkField('docImage', 'checkImageByConfig', 'documentation'),
  checkGoodsImageCapture: checkField('goodsImage', 'checkImageByConfig', 'goods'),
  checkPayment: checkField('payment', 'checkPaymentRecType'),
  checkPacking: checkField('packing', 'checkPackingByConfig'),
  checkDataEdit: checkField('jobData'),
  checkNewAppointment: checkField('newAppointment'),
  checkWaitingTime: checkField('waitingTime'),
  checkPositionInfo: checkField('positionInfo'),
  checkPackingAddress: checkField('packingAddress'),
  checkPackingRemark: checkField('packingRemark'),
  checkExtraServices: checkField('extraServices'),

  // Only the first item is asked; an empty list gives false.
  checkReasonCode: (items: Items): boolean => !!toItems(items)[0]?.currentStatus.master.flags?.reasonCode,

  checkCompanyHoliday: (items: Items): boolean =>
    !!toItems(items)[0]?.currentStatus.master.flags?.companyHoliday,

  /**
   * Whether the settings want the entry. A condition that cannot be evaluated counts as true, so that no entry is
   * skipped by mistake.
   */
  _isWantedByConfig(
    items: Items,
    path: string,
    functionName: string,
    what: string,
    describeFault: (condition: string) => string,
  ): boolean {
    const list = toItems(items);
    // The condition is read only if there is an item. An empty list therefore counts as wanted, as
    // does a setting that is missing or empty.
    const condition = list[0] && (this.mdSettings.getSettings(path) as string | undefined);
    if (!condition) return true;
    const inputs = { self: this, items: list };
    if (evaluate(condition, inputs, functionName, describeFault(condition), true)) return true;
    const text = `Skip ${what} by config`;
    // Leaves a trace in the report, so that an entry that was not asked for can be explained by
    // the settings.
    this.reporting.report(ReportingLevel.IMPORTANT, 'workflow', 'groupageEx', functionName, text);
    return false;
  },

  checkPackingByConfig(items: Items): boolean {
    const condition = 'checkConditionCallPacking';
    // The checkpoint of the first item selects the setting for the whole list. With an empty list
    // this path is useless, but `_isWantedByConfig` then returns before reading it.
    const path = `jobPacking.${toItems(items)[0]?.checkpoint}.${condition}`;
    return this._isWantedByConfig(
      items,
      path,
      'checkPackingByConfig',
      'packing',
      () => `${condition} Syntax: `,
    );
  },

  // Builds the path from level and checkpoint of the first item; for a consignment it begins with
  // "jobSetStatus". An empty result means that there is no condition to look up, which the callers
  // treat as wanted.
  _getStatusCondition(items: Items, condition: string): string {
    const [first] = toItems(items);
    const settings = first && statusSettings[first.getLevel()];
    return settings ? `${settings}.${first.checkpoint}.${condition}` : '';
  },

  checkRemarkByConfig(items: Items): boolean {
    const condition = 'checkConditionCallRemark';
    const path = this._getStatusCondition(items, condition);
    const level = toItems(items)[0]?.getLevel();
    const describeFault = () => `${condition} (${level})  Syntax: `;
    // An empty path must be caught here, because it names no setting that could be read.
    return !path || this._isWantedByConfig(items, path, 'checkRemarkByConfig', 'remark', describeFault);
  },

  /** @param kind "goods", "documentation", or any other for plain photos */
  checkImageByConfig(items: Items, kind: string): boolean {
    const path = this._getStatusCondition(items, imageConditions[kind] ?? 'checkConditionCallImage');
    const describeFault = (condition: string) => `${condition}Syntax: `;
    return !path || this._isWantedByConfig(items, path, 'checkImageByConfig', 'image', describeFault);
  },

  // The setting holds an expression that yields a list of payment types. The result is an empty
  // list if evaluating gives null or undefined, so callers can spread it.
  _getPaymentTypes(setting: 'editRecType' | 'useRecType', functionName: string, fault: string): string[] {
    const text: string | undefined = this.mdSettings.getSettings(`jobPayment.${setting}`);
    return evaluate(text, { self: this }, functionName, fault, []) ?? [];
  },

  /** Whether there is a payment of a type that drivers handle. */
  checkPaymentRecType(items: Items): boolean {
    // A payment counts if its type is in either list. If both are empty no payment matches, and
    // the payment entry is not asked for.
    const types = [
      ...this._getPaymentTypes('editRecType', 'checkPaymentRecType', 'editRecType Syntax: '),
      ...this._getPaymentTypes('useRecType', 'checkPaymentRecType', 'useRecTypes Syntax: '),
    ];
    const isUsed = ({ recType }: Payment) => types.includes(recType);
    return toItems(items).some(({ target }) => target.payment?.some(isUsed));
  },

  /** Whether all consignments are finished and no entry is missing. */
  checkJobsProcessedWithAllAddInfo(
    jobs?: Items,
    hasAcquired?: boolean,
    hasCalls?: boolean,
    kinds?: readonly string[],
  ): boolean {
    // Without an argument, all consignments of the current groupage data are checked.
    const list = jobs ? toItems(jobs) : this.groupage.data().job();
    // One unfinished consignment is enough for false, and the entries are then not checked at all.
    if (list.some((job) => orderStateOf(job) < OrderState.FINISHED)) return false;
    // Stops at the first missing entry. `kinds` limits the checks to some keys of `checksOfJobs`:
    // with only "remark", a missing photo does not matter.
    return !Object.entries(checksOfJobs).some(
      ([kind, check]) => (!kinds || kinds.includes(kind)) && this[check](list, hasAcquired, hasCalls),
    );
  },

  /** Returns the ids of tasks without a status although a sibling is finished: the driver may have forgotten them. */
  getUnitIdsWithNoStatusForJobCompletion(level: string, limit?: number): string[] {
    const ids: string[] = [];
    // Siblings share a parent, so remembering parents makes sure that each group is handled once,
    // at its first task.
    const visited = new Set<object>();
    for (const task of tasksOf(this.groupage.data(), level)) {
      const parent: object | undefined = (task as unknown as { parent?(): Item[] }).parent?.()[0];
      // Tasks without a parent have no siblings to compare with and are left out.
      if (!parent || visited.has(parent)) continue;
      visited.add(parent);
      const siblings = tasksOf(parent, level);
      // A group in which nothing is finished is skipped, as work on it may not have begun. If one
      // of three packages is finished and the other two have no status, the ids of those two are
      // returned.
      if (!siblings.some((sibling) => orderStateOf(sibling) >= OrderState.FINISHED)) continue;
      for (const sibling of siblings)
        if (!this.groupage.itemHasStatus(sibling, limit)) ids.push(sibling.taskRefId);
    }
    return distinct(ids);
  },
} satisfies ThisType<GroupageModule>;

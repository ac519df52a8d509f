import { moment } from '../../core/date';
import { reportExpression } from '../../core/settingsExpression';
import type { Task } from '../../model/data/groupage/taskTypes';
import type { CustomerReference } from '../../model/data/status/taskStatus';
import { type TaskLevel, taskLevels } from '../../model/data/taskLevel';
import type { GroupageVm } from '../groupageVm';
import { evaluate, reader } from './evaluate';
import type { FoundAddress } from './newItemAddresses';
import type { NewItemSettings, Scan } from './newItemLabels';
import type { PlannedValues } from './newItemTargets';

/** The data of a new task, and of missing tasks above it. */
export interface NewItemData {
  target: Record<TaskLevel, PlannedValues>;
  /** An existing task above the new one. */
  parent: Task | null;
}

/** A decision about an unknown code, for the workflow. */
export interface Verdict {
  /** "add", or another word from the settings. */
  register: string;
  /** A message for the driver. */
  text: string;
  registration?: NewItemData;
}

type References = CustomerReference[] | null;

const allow = (): Verdict => ({ register: 'add', text: '' });

/** Creates new tasks for unknown codes that were scanned. */
export const unknownCodes = {
  /** @param given the member `registration` of a `Verdict` */
  async registerNewItemForWorkflow(
    level: TaskLevel,
    scan: Scan,
    given: Partial<NewItemData> | null | undefined,
    customerRefList: References | undefined,
    settings: NewItemSettings,
    checkpoint?: string,
    orderCode?: string | null,
    append?: boolean,
    positionInfoId?: string,
  ): Promise<Task | null | undefined> {
    this._getProcessing();
    const made = given?.target
      ? undefined
      : await this.getAddInfoForRegistration(level, scan, customerRefList, settings, null, positionInfoId);
    const { target, parent } = made?.registration ?? given ?? {};
    if (!target) return null;
    const uni = customerRefList ? { ...target.uni, customerRefList } : target.uni;
    const { id = '' } = scan.output;
    return this.registerNewItem(level, id, parent, checkpoint, { ...target, uni }, orderCode, append);
  },

  /** Returns whether the driver may add the goods that were scanned, by a rule of the settings. */
  async checkAllowAddNewData(
    level: TaskLevel,
    scan: Scan,
    settings: NewItemSettings,
    secondScan?: Scan | null,
    positionInfoId?: string,
  ): Promise<Verdict> {
    const made = await this.getAddInfoForRegistration(
      level,
      scan,
      null,
      settings,
      secondScan,
      positionInfoId,
    );
    if (!made) return allow();
    const { registration: record } = made;
    return { ...this._judgeNewData(scan, record, settings.allowAddNewData), registration: record };
  },

  _judgeNewData(barcode: Scan, { target, parent }: NewItemData, rule?: string): Verdict {
    if (!rule) return allow();
    const functionName = 'checkAllowAddNewData';
    const fault = 'allowAddNewData Syntax: ';
    const inputs = { self: this.baseVm, barcode, target, parent };
    const verdict = evaluate(rule, inputs, functionName, fault, allow());
    if (typeof verdict === 'object' && verdict) return verdict;
    reportExpression(`${verdict} is no verdict`, { ...reader, functionName, fault });
    return allow();
  },

  /** Returns the data of a new task. Null if there is no code. */
  async getAddInfoForRegistration(
    level: TaskLevel,
    scan: Scan,
    customerRefList: References | undefined,
    settings: NewItemSettings,
    secondScan?: Scan | null,
    positionInfoId = '',
  ): Promise<{ registration: NewItemData } | null> {
    const id = scan.output?.id;
    if (!id) return null;
    const labels = this.createRefIdLabelForRegistration(scan, settings, secondScan);
    const { refIdLabelJob, refIdLabelTra, refIdLabelPro } = labels;
    const parent = this._findParent(level, { pro: refIdLabelPro, tra: refIdLabelTra, job: refIdLabelJob });
    const { stop, addressee, dispatcher } = await this._findNewAddresses(level, parent, scan, settings);
    /** Whether a task has this label already. A new tour or stop then gets the scanned code instead. */
    const isTaken = (label: string) => !!this.findBarcodeInData(label, level);
    const target = {
      pro: {
        refIdLabel: level === 'pro' && isTaken(refIdLabelPro) ? id : refIdLabelPro,
        zel3RefIdLabel: (level !== 'pro' && labels.zel3RefIdLabelProcess) || null,
      },
      tra: { refIdLabel: level === 'tra' && isTaken(refIdLabelTra) ? id : refIdLabelTra, ...stop },
      job: {
        refIdLabel: level === 'job' ? id : refIdLabelJob,
        ticketId: labels.ticketIdJob || null,
        addressee: addressee.address,
        masterAddressee: addressee.masterAddress,
        dispatcher: dispatcher.address,
        masterDispatcher: dispatcher.masterAddress,
        address: stop.address,
        ...(settings.setPlanningDate && { planningDate: moment() }),
      },
      uni: {
        refIdLabel: labels.refIdLabelUnit || id,
        zel3RefIdLabel: labels.zel3RefIdLabelUnit || null,
        isMaster: scan.isMaster,
        isSubMaster: scan.isSubMaster,
        customerRefList,
        unitType: this.baseVm.generateIdFromTemplate(settings.unitType, id, scan),
        positionInfoId,
      },
    };
    return { registration: { target, parent } };
  },

  /** Returns the addresses of the stop, addressee and sender. Those of existing tasks are left out. */
  async _findNewAddresses(
    level: TaskLevel,
    parent: Task | null,
    scan: Scan,
    settings: NewItemSettings,
  ): Promise<Record<'stop' | 'addressee' | 'dispatcher', FoundAddress>> {
    const first = parent ? taskLevels.indexOf(parent.getLevel()) + 1 : 0;
    const newLevels = taskLevels.slice(first, taskLevels.indexOf(level) + 1);
    const find = async (
      each: TaskLevel,
      id?: string,
      source?: string,
      types?: string,
    ): Promise<FoundAddress> =>
      newLevels.includes(each) ? this.getAddressFromMasterData(id, source, types, scan) : {};
    const { newTransactionAddressId, newTransactionAddressSource, newTransactionAddressAddressTypes } =
      settings;
    const { newJobAddresseeId, newJobAddresseeSource, newJobAddresseeAddressTypes } = settings;
    const { newJobDispatcherId, newJobDispatcherSource, newJobDispatcherAddressTypes } = settings;
    const [stop, addressee, dispatcher] = await Promise.all([
      find('tra', newTransactionAddressId, newTransactionAddressSource, newTransactionAddressAddressTypes),
      find('job', newJobAddresseeId, newJobAddresseeSource, newJobAddresseeAddressTypes),
      find('job', newJobDispatcherId, newJobDispatcherSource, newJobDispatcherAddressTypes),
    ]);
    return { stop, addressee, dispatcher };
  },

  /** Returns the nearest existing task above the new one. */
  _findParent(level: TaskLevel, labels: Partial<Record<TaskLevel, string>>): Task | null {
    const above = taskLevels.slice(0, taskLevels.indexOf(level)).reverse();
    for (const each of above) {
      const found = this.findBarcodeInData(labels[each] ?? '', each);
      if (found) return found[0]!;
    }
    return null;
  },
} satisfies ThisType<GroupageVm>;

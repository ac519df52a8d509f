import { Container, Inject, Service } from '../../core/dependencyInjection';
import { runInSlices, runWithoutPauses } from '../../core/inSlices';
import { WebServiceMapper } from '../../core/objectMapper';
import { MdSettings } from '../../masterData/mdSettings';
import { GroupageSet } from '../data/groupage/groupageSet';
import { api } from './api';

/** Tours in the form of the back-end: the tasks of each level, and the relations between them. */
export interface HostGroupage {
  ProcessElementList?: HostTask[] | null;
  TransactionElementList?: HostTask[] | null;
  JobElementList?: HostTask[] | null;
  UnitElementList?: HostTask[] | null;
  MappingElementList?: object[] | null;
}

export interface HostTask {
  AddInfoHost?: object;
  Status?: { AddInfoHost?: { RefIdLabel?: string; FlagList?: string[] | null } };
}

export interface GroupageOptions {
  /** Whether the answer has the short form, in which the plan is part of the task and not of its status. */
  notExtended?: boolean;
  /**
   * Whether the tasks keep their mapping ids. For new tasks, these are their ids on the device. Otherwise, the
   * back-end's ids replace them.
   */
  keepMappingId?: boolean;
}

/** The mapping rule for each list. */
const rules = {
  ProcessElementList: 'process',
  TransactionElementList: 'transaction',
  JobElementList: 'job',
  UnitElementList: 'unit',
  MappingElementList: 'mapping',
} satisfies Record<keyof HostGroupage, string>;

/**
 * Removes null from all lists. Otherwise a single missing appointment or reference would prevent all tours from being
 * read.
 */
function removeNulls(value: unknown): void {
  if (typeof value !== 'object' || value === null) return;
  if (Array.isArray(value) && value.includes(null))
    value.splice(0, value.length, ...value.filter((element) => element !== null));
  for (const member of Object.values(value)) removeNulls(member);
}

const extend = ({ AddInfoHost, ...task }: HostTask): HostTask => ({ ...task, Status: { AddInfoHost } });

type Api = typeof api;

/** The services that return tour data, by their names in the settings. */
export const tourServices: Record<
  string,
  'OrderManagementProcessing' | 'GroupageServiceDirectHost' | 'GroupageServiceProcessing' | undefined
> = {
  OrderManagementProcessing: 'OrderManagementProcessing',
  DirectHostInterface: 'GroupageServiceDirectHost',
  ProcessingInterface: 'GroupageServiceProcessing',
};

type Processing = Api['GroupageServiceDirectHost'] | Api['GroupageServiceProcessing'];

/** Reads tours from answers of the back-end, and selects the services for requests about tours. */
@Service()
export class GroupageWs {
  @Inject(() => WebServiceMapper) private readonly objectMapper!: WebServiceMapper;
  @Inject(() => MdSettings) private readonly mdSettings!: MdSettings;

  constructor() {
    Container.fillInjectionsOf(this);
  }

  /**
   * Reads tours at once. The data of a depot block the page for seconds, so callers that can wait use
   * `readGroupageData`.
   */
  mapGroupageData(answer?: HostGroupage | null, options?: GroupageOptions): GroupageSet {
    const set = this.createSet();
    runWithoutPauses(this.fill(set, answer, options));
    return set;
  }

  /** Reads tours in short steps, so that the page still reacts to taps. */
  async readGroupageData(answer?: HostGroupage | null, options?: GroupageOptions): Promise<GroupageSet> {
    const set = this.createSet();
    await runInSlices(this.fill(set, answer, options));
    return set;
  }

  getProcessingServiceInterface(name?: string | null): Processing;
  getProcessingServiceInterface(
    name: string | null | undefined,
    allowsOrderManagement: boolean,
  ): Processing | Api['OrderManagementProcessing'];
  getProcessingServiceInterface(name?: string | null, allowsOrderManagement = false) {
    return this.findService(name, allowsOrderManagement) ?? api.GroupageServiceProcessing;
  }

  getOrderServiceInterface(name?: string | null, allowsOrderManagement = false) {
    const isAllowed = allowsOrderManagement && name === 'OrderManagementProcessing';
    return isAllowed ? api.OrderManagementProcessing : api.OrderData;
  }

  getServiceInterface(name?: string | null): Processing | Api['OrderData'];
  getServiceInterface(
    name: string | null | undefined,
    allowsOrderManagement: boolean,
  ): Processing | Api['OrderData'] | Api['OrderManagementProcessing'];
  getServiceInterface(name?: string | null, allowsOrderManagement = false) {
    return this.findService(name, allowsOrderManagement) ?? api.OrderData;
  }

  private findService(name: string | null | undefined, allowsOrderManagement: boolean) {
    const service = tourServices[name ?? ''];
    return service && (allowsOrderManagement || service !== 'OrderManagementProcessing')
      ? api[service]
      : undefined;
  }

  private createSet(): GroupageSet {
    const { transactionMatchRule, transactionGroupRule } = this.mdSettings.getSettings('core.groupage');
    return new GroupageSet(transactionMatchRule.default, transactionGroupRule);
  }

  /** Fills the set step by step. Yields true if the next step is long and cannot be divided. */
  private *fill(
    set: GroupageSet,
    answer?: HostGroupage | null,
    { notExtended, keepMappingId }: GroupageOptions = {},
  ): Generator<boolean> {
    if (!answer) return;
    for (const name of Object.keys(rules) as (keyof HostGroupage)[]) {
      const isShort = notExtended && name !== 'MappingElementList';
      for (const element of answer[name] ?? []) {
        removeNulls(element);
        this.objectMapper.map(isShort ? extend(element) : element, set, rules[name]);
        yield false;
      }
    }
    yield true;
    set.finalizeInsert();
    yield true;
    if (!keepMappingId) yield* set._changeIdsInSteps('taskRefId');
  }
}

import { Container, Inject, Service } from '../../core/dependencyInjection';
import { runAtOnce, runInSlices } from '../../core/inSlices';
import { WebServiceMapper } from '../../core/objectMapper';
import { MdSettings } from '../../masterData/mdSettings';
import { GroupageSet } from '../data/groupage/groupageSet';
import { api } from './api';

/** Tours as the back-end sends them: the tasks of each level, and what relates them. */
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
  /** The short form: what was planned stands in the tasks themselves. */
  notExtended?: boolean;
  /** The tasks keep the ids that they have within the answer. */
  keepMappingId?: boolean;
}

/** Relations come last, since they name the tasks by their ids within the answer. */
const rules = {
  ProcessElementList: 'process',
  TransactionElementList: 'transaction',
  JobElementList: 'job',
  UnitElementList: 'unit',
  MappingElementList: 'mapping',
} satisfies Record<keyof HostGroupage, string>;

/** One missing appointment or reference would keep all tours away. */
function dropGaps(value: unknown): void {
  if (typeof value !== 'object' || value === null) return;
  if (Array.isArray(value) && value.includes(null))
    value.splice(0, value.length, ...value.filter((element) => element !== null));
  for (const member of Object.values(value)) dropGaps(member);
}

const extend = ({ AddInfoHost, ...task }: HostTask): HostTask => ({ ...task, Status: { AddInfoHost } });

type Api = typeof api;

/** The services that give tour data, by their names in the settings. */
export const tourServices: Record<
  string,
  'OrderManagementProcessing' | 'GroupageServiceDirectHost' | 'GroupageServiceProcessing' | undefined
> = {
  OrderManagementProcessing: 'OrderManagementProcessing',
  DirectHostInterface: 'GroupageServiceDirectHost',
  ProcessingInterface: 'GroupageServiceProcessing',
};

type Processing = Api['GroupageServiceDirectHost'] | Api['GroupageServiceProcessing'];

/** How tours come from the back-end, and which of its services is asked. */
@Service()
export class GroupageWs {
  @Inject(() => WebServiceMapper) private readonly objectMapper!: WebServiceMapper;
  @Inject(() => MdSettings) private readonly mdSettings!: MdSettings;

  constructor() {
    Container.fillInjectionsOf(this);
  }

  /** A depot keeps the page busy for seconds: whoever can wait calls `readGroupageData`. */
  mapGroupageData(answer?: HostGroupage | null, options?: GroupageOptions): GroupageSet {
    const set = this.createSet();
    runAtOnce(this.fill(set, answer, options));
    return set;
  }

  /** The same, while the page goes on answering taps. */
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

  /** Gives true before each step that cannot be divided. */
  private *fill(
    set: GroupageSet,
    answer?: HostGroupage | null,
    { notExtended, keepMappingId }: GroupageOptions = {},
  ): Generator<boolean> {
    if (!answer) return;
    for (const name of Object.keys(rules) as (keyof HostGroupage)[]) {
      const isShort = notExtended && name !== 'MappingElementList';
      for (const element of answer[name] ?? []) {
        dropGaps(element);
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

/*
 * Turns the loading unit lists of the back-end into equipment objects and answers questions about
 * them for one checkpoint. `requestUpdate` fetches an answer, `processUpdate` decides whether it
 * is stored, and `setData` converts the raw lists into the objects that the getters use. Icons and
 * actions do not come from the back-end but from the settings, and are looked up again at each
 * call. Until `setData` has run, there are no types, and each status asked for is a default one.
 */
import type { MasterDataAnswer, MasterDataParameters } from '../contracts/masterDataRequests';
import { Inject, Service } from '../core/dependencyInjection';
import {
  EquipmentAction,
  EquipmentAddInfo,
  EquipmentPosition,
  EquipmentStatus,
  EquipmentTypes,
} from './equipment';
import { FLAG } from './mdCheckStatus';
import { MdContentManager } from './mdContentManager';
import { MdSettings } from './mdSettings';

interface HostStatus {
  Value?: string;
  OrderState?: number;
  Flags?: Record<string, unknown>;
  Checkpoint?: string;
  State?: unknown;
}

interface HostType {
  Type?: string;
  Checkpoints?: string[] | null;
  Positions?: { id?: string; name?: string }[] | null;
  AddInfos?: { id?: string; text?: string }[] | null;
}

/** The lists of the back-end. Their entries are stored as the back-end sends them. */
interface HostLists {
  statusList?: HostStatus[] | null;
  typeList?: HostType[] | null;
}

interface ManagerSettings {
  iconMap?: { type: string; icon?: string }[];
  actions?: { id: string; name: string }[];
}

/**
 * Missing fields get defaults. A status without a checkpoint belongs to "NEUTRAL", so
 * `getMasterStatusSet('HUB')` does not contain it.
 */
const readStatus = ({ Value, OrderState, Flags, Checkpoint, State }: HostStatus): EquipmentStatus =>
  Object.assign(new EquipmentStatus(), {
    code: Value ?? '',
    orderState: OrderState ?? 0,
    flags: Flags ?? {},
    checkpoint: Checkpoint ?? 'NEUTRAL',
    state: State,
  });

/**
 * Missing and null lists become empty ones, so the getters need no null checks. Empty
 * `checkpoints` mean that the type is used everywhere.
 */
const readType = ({ Type, Checkpoints, Positions, AddInfos }: HostType): EquipmentTypes =>
  Object.assign(new EquipmentTypes(), {
    id: Type ?? '',
    checkpoints: Checkpoints ?? [],
    positions: (Positions ?? []).map(({ id, name }) => new EquipmentPosition(id, name)),
    addInfos: (AddInfos ?? []).map(({ id, text }) => new EquipmentAddInfo(id, text)),
  });

/** The kinds of loading units, and what can happen to them at each checkpoint. */
@Service()
export class MdLoadingUnit extends MdContentManager<HostLists> {
  @Inject(() => MdSettings) private readonly mdSettings!: MdSettings;

  readonly FLAG = FLAG;
  private statuses: EquipmentStatus[] = [];
  private types: EquipmentTypes[] = [];

  constructor() {
    super('loadingUnits');
  }

  /**
   * The base class receives the raw lists, and the converted ones are rebuilt as a whole. Objects
   * handed out earlier by the status getters are no longer part of them.
   */
  override setData(data: HostLists): void {
    super.setData(data);
    this.statuses = (data.statusList ?? []).map(readStatus);
    this.types = (data.typeList ?? []).map(readType);
  }

  /**
   * Ignores an answer that lacks one of the two lists, since both are stored as one unit. With 0
   * statuses and 2 types the sum is 2, so the empty status list is stored, too; only two empty
   * lists change nothing.
   */
  override async processUpdate(answer?: MasterDataAnswer | null): Promise<void> {
    const lists = answer?.content as { StatusList?: HostStatus[]; TypeList?: HostType[] } | null | undefined;
    if (!answer || !lists?.StatusList || !lists.TypeList) return;
    const { StatusList: statusList, TypeList: typeList } = lists;
    if (statusList.length + typeList.length > 0)
      await this.store({ statusList, typeList }, answer.requestTime);
  }

  /** Returns copies of the kinds that a checkpoint uses, with their icons from the settings. */
  getEquipmentTypes(checkpoint: string): EquipmentTypes[] {
    const { iconMap = [] } = this.getManagerSettings(checkpoint);
    const isUsed = ({ checkpoints }: EquipmentTypes) =>
      checkpoints.length === 0 || checkpoints.includes(checkpoint);
    return this.types.filter(isUsed).map((type) => {
      // The first matching entry wins. The icon is set on a clone, because it depends on the
      // checkpoint and must not get into the shared types. Quotes are removed: `'abc'` with its
      // quotes becomes `abc`.
      const icon = iconMap.find((entry) => entry.type === type.id)?.icon ?? '';
      return Object.assign(type.clone(), { icon: icon.replace(/'/g, '') });
    });
  }

  getMasterStatusSet(checkpoint: string): EquipmentStatus[] {
    return this.statuses.filter((status) => status.checkpoint === checkpoint);
  }

  /**
   * Never returns undefined: for an unknown code "X", the caller gets a new status with "X" as its
   * code and name.
   */
  getMasterStatusForValue(checkpoint: string, code: string): EquipmentStatus {
    const known = this.getMasterStatusSet(checkpoint).find((status) => status.code === code);
    return known ?? this.getDefaultStatusForValue(code);
  }

  getDefaultStatusForValue(code: string): EquipmentStatus {
    return Object.assign(new EquipmentStatus(), { code, name: code });
  }

  getMasterActionSet(checkpoint: string): EquipmentAction[] {
    const { actions = [] } = this.getManagerSettings(checkpoint);
    return actions.map(({ id, name }) => new EquipmentAction(id, name));
  }

  protected requestUpdate(parameters?: MasterDataParameters): Promise<MasterDataAnswer | null> {
    return this.model.requestLoadingUnitMasterData(parameters);
  }

  /**
   * The checkpoint becomes part of the settings path, such as `loadingUnitManager.HUB`. The empty
   * object lets callers destructure the result for a checkpoint without settings.
   */
  private getManagerSettings(checkpoint: string): ManagerSettings {
    return this.mdSettings.getSettings<ManagerSettings | undefined>(`loadingUnitManager.${checkpoint}`) ?? {};
  }
}

import type { OneOrMore } from '../../core/oneOrMore';
import type { GroupageSet, SetChange } from '../../model/data/groupage/groupageSet';
import type { MasterUnit } from '../../model/data/task/masterUnit';
import type { Process } from '../../model/data/task/process';
import { gather } from '../../model/data/task/relatives';
import type { GroupageVm } from '../groupageVm';
import { Meta } from './meta';

// biome-ignore lint/suspicious/noExplicitAny: tasks and groups of them have nothing else in common
type Shown = { meta?: any };

/** The entries of a set that pages show, by the names of their lists. */
const entriesOf: Record<string, (set: GroupageSet) => readonly Shown[]> = {
  masterRefCon: (set) => set.masterRefCon.peek(),
  proTraMatchCon: (set) =>
    gather<Process, Shown, Shown[]>([], set.pro.peek(), (tour) => [tour, ...tour.traMatchCon.peek()]),
  traMatchCon: (set) => set.traMatchCon.peek(),
  traGroups: (set) =>
    gather([] as Shown[], set.traGroups.peek(), (group) => [group as Shown, ...group.traMatchCon.peek()]),
  tra: (set) => set.tra.peek(),
  job: (set) => set.job.peek(),
  uni: (set) => set.uni.peek(),
};

/** Sets the display state of entries in the module's data, and marks them as changed. */
export const entries = {
  /** @param kind the name of a list, such as "job". "proTraMatchCon" means the tours with their stops. */
  addMetaDataToAllEntries(set: GroupageSet, kind: string): true {
    for (const entry of entriesOf[kind]?.(set) ?? []) entry.meta = new Meta();
    return true;
  },

  _addMetaData(set: GroupageSet): void {
    for (const kind of Object.keys(entriesOf)) this.addMetaDataToAllEntries(set, kind);
  },

  onBeforeGroupageDataChange({ type, item }: SetChange): void {
    if (type === 'add') item.meta = new Meta();
  },

  _setAllMetaFlags(flag: keyof Meta, value: unknown): void {
    const set = this.data.peek();
    for (const list of [set.pro, set.tra, set.job, set.uni, set.traMatchCon])
      for (const { meta } of list.peek() as readonly Shown[]) meta?.[flag]?.(value);
  },

  getDataItemsHaveFlag(level: string, flag: string): string[] {
    return Array.from(this.data().getDataForLevel(level))
      .filter(({ target }) => target.hasFlag(flag))
      .map(({ taskRefId }) => taskRefId);
  },

  /**
   * Marks the tasks of `levels` as changed, so that their statuses are sent again.
   *
   * @param orderState a task of `level` must be beyond this state; otherwise, nothing is marked
   */
  tagItemsAsChanged(level?: string, levels?: OneOrMore<string>, orderState = 0): boolean {
    const set = this.data.peek();
    if (!level || !levels || set.getDataForLevel(level).maxOrderState() <= orderState) return false;
    set.forEachItem((task) => {
      task.changed = true;
    }, levels);
    return true;
  },

  /** Whether a group of packages is shown. The group is hidden if a package without a group represents it. */
  showMasterRefCon({ refId }: MasterUnit): boolean {
    const single = this.data()
      .masterRefCon()
      .find((master) => !master.refId);
    return !refId || !single?.unit().some(({ target }) => target.zel3RefIdLabel === refId);
  },
} satisfies ThisType<GroupageVm>;

import { Service } from '../core/dependencyInjection';
import { ComObject } from '../model/data/comObject';
import { MdSettingsManager } from './mdSettingsManager';

/** An addressee that the configuration offers, such as a gate. */
export interface ComObjectEntry extends Record<string, unknown> {
  label?: string;
  group?: string[];
  /** The members that identify the addressee. */
  comObj: { branch?: string } & Record<string, unknown>;
  comIdObject: ComObject;
}

interface ComObjectList extends Record<string, unknown> {
  label?: string;
  comObjs?: ComObjectEntry[];
}

function addTo(lists: Map<string, ComObjectEntry[]>, name: string, entry: ComObjectEntry): void {
  lists.set(name, [...(lists.get(name) ?? []), entry]);
}

const without = (entries: ComObjectEntry[] = [], comId?: string): ComObjectEntry[] =>
  comId ? entries.filter((entry) => entry.comIdObject.comId !== comId) : entries;

/**
 * Places and people to which goods and messages can be sent, by group and branch. The group 12 is also found as "12".
 */
@Service()
export class MdComObject extends MdSettingsManager {
  private data: ComObjectList[] = [];
  private groups = new Map<string, ComObjectEntry[]>();
  private branches = new Map<string, ComObjectEntry[]>();

  getData(): ComObjectList[] {
    return this.data;
  }

  getLabel(): (string | undefined)[] {
    return this.data.map(({ label }) => label);
  }

  /** @param comId leaves this addressee out */
  getByGroup(group: string, comId?: string): ComObjectEntry[] {
    return without(this.groups.get(String(group)), comId);
  }

  /** @param comId leaves this addressee out */
  getByBranch(branch: string, comId?: string): ComObjectEntry[] {
    return without(this.branches.get(String(branch)), comId);
  }

  protected update(): void {
    const [first, ...others] = this.mdSettings.getMasterData<ComObjectList[]>('comObject', 'json') ?? [];
    // Copied, because the entries belong to the settings and must not be changed.
    const entries = (first?.comObjs ?? []).map((entry) => ({
      ...entry,
      comIdObject: new ComObject(entry.comObj),
    }));
    const groups = new Map<string, ComObjectEntry[]>();
    const branches = new Map<string, ComObjectEntry[]>();
    for (const entry of entries) {
      for (const group of entry.group ?? []) addTo(groups, String(group), entry);
      addTo(branches, entry.comIdObject.branch ?? '', entry);
    }
    this.data = first ? [{ ...first, comObjs: entries }, ...others] : [];
    this.groups = groups;
    this.branches = branches;
  }
}

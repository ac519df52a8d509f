import type { GroupageModule } from './groupageEx';
import type { Item } from './items';

interface Labelled {
  getLabel(): string;
}
interface MasterElement {
  refIdLabel?: string;
  consolidationStateChanged?: { value?: string } | null;
}
interface Mastered {
  masterRefIdLabel?: string;
  subMasterRefIdLabel?: string;
  masterElement?: MasterElement | null;
  subMasterElement?: MasterElement | null;
}

/** A package that was taken out of its master has none any more. */
const readMasterLabel = (planned: string | undefined, current: MasterElement | null | undefined) => {
  if (!current?.refIdLabel) return planned;
  return current.consolidationStateChanged?.value === 'REMOVED' ? '' : current.refIdLabel;
};

/** What a task is called. */
export const labels = {
  getLabel(status: Labelled, parent?: Labelled): string {
    const label = status.getLabel();
    if (label || !parent) return label;
    return parent.getLabel() || this.i18nTranslate('groupage.noShipmentNo');
  },

  getMasterLabel: ({ masterRefIdLabel }: Mastered, { masterElement }: Mastered) =>
    readMasterLabel(masterRefIdLabel, masterElement),

  getSubMasterLabel: ({ subMasterRefIdLabel }: Mastered, { subMasterElement }: Mastered) =>
    readMasterLabel(subMasterRefIdLabel, subMasterElement),

  /** The first one in the history that says something. */
  getStatusValue(task: Item | null | undefined, field: string): unknown {
    for (const status of task?.status ?? []) {
      const value = (status as unknown as Record<string, unknown>)[field];
      if (value !== null && value !== undefined) return value;
    }
    return undefined;
  },
} satisfies ThisType<GroupageModule>;

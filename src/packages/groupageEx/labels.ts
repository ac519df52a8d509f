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

/**
 * Returns the label of the group that a package belongs to (its master), or an empty text if the package was removed
 * from it.
 */
const readMasterLabel = (planned: string | undefined, current: MasterElement | null | undefined) => {
  if (!current?.refIdLabel) return planned;
  return current.consolidationStateChanged?.value === 'REMOVED' ? '' : current.refIdLabel;
};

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

  /** Returns the first value of the field in the history of the task. */
  getStatusValue(task: Item | null | undefined, field: string): unknown {
    for (const status of task?.status ?? []) {
      const value = (status as unknown as Record<string, unknown>)[field];
      if (value !== null && value !== undefined) return value;
    }
    return undefined;
  },
} satisfies ThisType<GroupageModule>;

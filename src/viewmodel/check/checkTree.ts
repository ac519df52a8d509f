import { deepEquals } from '../../core/deepEquals';
import type { CatalogueNode, Meta, Status } from '../../masterData/checkCatalogue';
import type { CheckStatus } from '../../model/data/checkStatus';

/** Name of a node next to the areas of a check list. It contains the results from which the signer chooses. */
export const RESULT_AREA = 'resultStatus';

/** The place of a status in the catalogue: a position of an item, or the item itself. */
export interface CheckPlace {
  area: Status;
  item: Status;
  position?: Status;
}

type Node = Pick<Status, 'entries'> | { entries: CatalogueNode };

/** Returns the child nodes, or an empty list for a node whose `entries` are stored fields, such as an item. */
export const entriesOf = (node?: Node): Status[] => (Array.isArray(node?.entries) ? node.entries : []);

export const itemsOf = (area: Status): Status[] => (area.name === RESULT_AREA ? [] : entriesOf(area));

export const positionsOf = (item?: Status): Status[] => entriesOf(item?.addInfos?.[0]);

/** Returns the fields that the catalogue stores for an item. */
export const fieldsOf = (item: Status): CatalogueNode => item.entries as CatalogueNode;

/** Returns the first item whose field has this value. */
export function findItem(areas: readonly Status[], field: string, value: unknown): Status | null {
  for (const area of areas) {
    const found = itemsOf(area).find((item) => fieldsOf(item)[field] === value);
    if (found) return found;
  }
  return null;
}

export const entryAt = ({ position, item }: CheckPlace): Status => position ?? item;

/** Returns the display state of a node. The catalogue creates one for every node of a check. */
export const metaOf = (node: Status): Meta => node.meta as Meta;

export const codeOf = (status: Pick<CheckStatus, 'reasonCode'>): string | undefined =>
  status.reasonCode[0]?.code;

/** Returns the name by which the back-end identifies a defect. Two statuses with the same name are the same defect. */
export const nameDefect = (status: CheckStatus): string => `${status.value} ${codeOf(status)}`;

/** Whether a reason code belongs to the position: it is the position's own code, or ends with a dot and this code. */
function isCodeOf(position: Status, code: string): boolean {
  const own = position['.codeElement'];
  return code === own || code.endsWith(`.${own}`);
}

/**
 * Finds the place of a status. Several items of a list can have the code of the status. They are preferred in this
 * order:
 *
 * 1. the item for which the status was created
 * 2. the first item that has the position of the status
 * 3. the first item
 */
export function findPlace(
  areas: readonly Status[],
  status: Pick<CheckStatus, 'value' | 'reasonCode' | 'master'>,
): CheckPlace | undefined {
  const code = codeOf(status);
  const places: CheckPlace[] = [];
  for (const area of areas)
    for (const item of itemsOf(area)) {
      if (fieldsOf(item)['.status'] !== status.value) continue;
      const positions = positionsOf(item);
      const position = code ? positions.find((entry) => isCodeOf(entry, code)) : undefined;
      if (position || !code || !positions.length) places.push({ area, item, position });
    }
  return (
    places.find(({ item }) => item.entries === status.master) ??
    // Compares the contents, because a new tree has equal items, but not the same objects.
    places.find(({ item }) => deepEquals(item.entries, status.master)) ??
    places.find(({ position }) => position) ??
    places[0]
  );
}

/** Finds the place of an item or a position that was touched on a page. */
export function findEntry(areas: readonly Status[], entry: Status): CheckPlace | undefined {
  for (const area of areas)
    for (const item of itemsOf(area)) {
      if (item === entry) return { area, item };
      if (positionsOf(item).includes(entry)) return { area, item, position: entry };
    }
  return undefined;
}

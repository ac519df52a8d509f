import { deepEquals } from '../../core/deepEquals';
import type { CatalogueNode, Meta, Status } from '../../masterData/checkCatalogue';
import type { CheckStatus } from '../../model/data/checkStatus';

/** The node of a list that holds the results from which the signer chooses. */
export const RESULT_AREA = 'resultStatus';

/** Where a status stands in the catalogue: at a position of an item, or at an item that has none. */
export interface CheckPlace {
  area: Status;
  item: Status;
  position?: Status;
}

type Node = Pick<Status, 'entries'> | { entries: CatalogueNode };

/** What a node holds in the tree; nothing when it keeps what is stored. */
export const entriesOf = (node?: Node): Status[] => (Array.isArray(node?.entries) ? node.entries : []);

export const itemsOf = (area: Status): Status[] => (area.name === RESULT_AREA ? [] : entriesOf(area));

export const positionsOf = (item?: Status): Status[] => entriesOf(item?.addInfos?.[0]);

/** What the catalogue stores of an item. */
export const fieldsOf = (item: Status): CatalogueNode => item.entries as CatalogueNode;

/** The first item that has the value in the field of that name. */
export function findItem(areas: readonly Status[], field: string, value: unknown): Status | null {
  for (const area of areas) {
    const found = itemsOf(area).find((item) => fieldsOf(item)[field] === value);
    if (found) return found;
  }
  return null;
}

export const entryAt = ({ position, item }: CheckPlace): Status => position ?? item;

/** The catalogue gives every node of a check a display state. */
export const metaOf = (node: Status): Meta => node.meta as Meta;

export const codeOf = (status: Pick<CheckStatus, 'reasonCode'>): string | undefined =>
  status.reasonCode[0]?.code;

/** What the back-end knows a defect by: two with the same name are the same one. */
export const nameDefect = (status: CheckStatus): string => `${status.value} ${codeOf(status)}`;

/** The code of a status can begin with that of the entry under which its position was chosen. */
function isCodeOf(position: Status, code: string): boolean {
  const own = position['.codeElement'];
  return code === own || code.endsWith(`.${own}`);
}

/**
 * Lists repeat item codes: of the items with the code of the status, the one for which it was made counts, then the
 * first that has its position. Without positions the first item takes it.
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
    // A tree that was built anew has equal items, not the same ones.
    places.find(({ item }) => deepEquals(item.entries, status.master)) ??
    places.find(({ position }) => position) ??
    places[0]
  );
}

/** The place of an item or a position that a screen hands over. */
export function findEntry(areas: readonly Status[], entry: Status): CheckPlace | undefined {
  for (const area of areas)
    for (const item of itemsOf(area)) {
      if (item === entry) return { area, item };
      if (positionsOf(item).includes(entry)) return { area, item, position: entry };
    }
  return undefined;
}

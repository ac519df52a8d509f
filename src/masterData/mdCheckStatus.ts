import {
  AddInfo,
  type CatalogueNode,
  type CatalogueProperties,
  Meta,
  Status,
  StatusObject,
} from './checkCatalogue';
import { MdLargeData } from './mdLargeData';

/** How strictly an item demands a remark or a photo. */
export const FLAG = { NO: 'no', OPTIONAL: 'optional', CALL: 'call', MANDATORY: 'mandatory' } as const;

const isObject = (value: unknown): value is CatalogueNode => typeof value === 'object' && value !== null;

const copiedProperties = ['.last', '.restriction', '.typeCode', '.info', '.status'] as const;

function copyProperties(
  names: readonly (keyof CatalogueProperties)[],
  from: CatalogueProperties,
  to: Status,
): void {
  for (const name of names) if (from[name] !== undefined) Object.assign(to, { [name]: from[name] });
}

/**
 * Whether the children of a node are items. This is true if the node has no ".codeElement", and has either both
 * ".status" and ".info" or neither of them.
 */
const holdsItems = (node: CatalogueNode): boolean =>
  !('.codeElement' in node) && '.status' in node === '.info' in node;

/** A catalogue of checks as the tree of nodes that screens show. */
export abstract class MdCheckStatus extends MdLargeData<unknown[]> {
  readonly FLAG = FLAG;
  private tree: unknown[] = [];

  /** @param statusType the name of the catalogue in the master data */
  constructor(private readonly statusType: string) {
    super();
  }

  /**
   * Builds a new tree with a new display state.
   *
   * @param listTypes the lists to include; positions and dates are always complete
   */
  getData(listTypes?: string[]): unknown[] {
    const tree: unknown[] = [];
    for (const element of this.getContent().filter(isObject))
      for (const [name, value] of Object.entries(element))
        tree.push(isObject(value) ? this.buildGroup(name, value, listTypes) : value);
    this.tree = tree;
    return tree;
  }

  checkListAvailable(listType: string): boolean {
    const [first] = this.getContent();
    const lists = isObject(first) && first.status;
    return isObject(lists) && Object.keys(lists).includes(listType) && !!lists[listType];
  }

  /** Returns the positions or dates that a defect of this item can have. */
  getAddInfos(item: Status): Status | AddInfo {
    const groups = this.tree[1];
    const isNameList = item.name === '.addInfos';
    const stored = item.entries as CatalogueNode;
    const names = isNameList ? stored : stored['.addInfos'];
    const name = isObject(names) ? (names as CatalogueNode)[0] : names;
    const group = groups instanceof StatusObject && groups.entries.find((entry) => entry.name === name);
    if (!group) return new AddInfo();

    const result = new Status();
    if (!isNameList) result.name = group.name;
    copyProperties(['.restriction', '.typeCode'], group, result);
    result.entries = (group.entries as Status[]).map((entry) => {
      const option = new Status();
      option.name = entry.name;
      copyProperties(['.addInfos', '.codeElement'], entry.entries as CatalogueNode, option);
      option.meta = this.addMeta();
      return option;
    });
    return result;
  }

  /** Returns a node for each member that is an object. */
  transformObject(object: object, withMeta: boolean): Status[] {
    const children = Object.entries(object).filter(([name, value]) => isObject(value) && name !== 'meta');
    return children.map(([name, value]) => {
      const node = new Status();
      node.name = name;
      const copy = JSON.parse(JSON.stringify(value));
      node.entries = Array.isArray(copy) ? { ...copy } : copy;
      if (withMeta) {
        node.meta = this.addMeta();
        // By default, lists are unfolded at first, and the nodes in them are folded.
        node.meta.switchExtended();
      }
      return node;
    });
  }

  addMeta(): Meta {
    return new Meta(this.mdSettings.getSettings('vehicleCheck.extendedView') ?? true);
  }

  /** Adds a display state to each node below the given one, unless it has one. */
  addNewMeta(node?: object): boolean {
    if (!node) return false;
    for (const entry of Object.values((node as Partial<Status>).entries ?? {}).filter(isObject)) {
      if ('meta' in entry || '.addInfo' in entry) continue;
      this.addNewMeta(entry);
      entry.meta = this.addMeta();
    }
    return true;
  }

  getEmptyStatusObject(): StatusObject {
    return new StatusObject(this.addMeta().extended());
  }

  getEmptyStatus(): Status {
    return new Status();
  }

  getEmptyAddInfos(): AddInfo {
    return new AddInfo();
  }

  protected getType(): string {
    return this.statusType;
  }

  protected toContent(stored: unknown[]): unknown[] {
    return stored;
  }

  private buildGroup(groupName: string, group: CatalogueNode, listTypes?: string[]): StatusObject {
    const isStatus = groupName !== 'addInfos';
    const result = this.getEmptyStatusObject();
    result.name = groupName;
    for (const [name, list] of Object.entries(group)) {
      if (!isObject(list) || (isStatus && listTypes && !listTypes.includes(name))) continue;
      const node = new Status();
      node.name = name;
      const children = this.transformObject(list, isStatus);
      for (const child of children) {
        const stored = child.entries as CatalogueNode;
        if (!holdsItems(stored)) continue;
        const items = this.transformObject(stored, isStatus);
        // An item without a code gets its name as the code: otherwise, the back-end would not know which item has the
        // defect.
        for (const item of items) (item.entries as CatalogueNode)['.status'] ??= `${child.name}.${item.name}`;
        child.entries = items;
      }
      node.entries = children;
      if (isStatus) node.meta = this.addMeta();
      copyProperties(copiedProperties, list, node);
      result.entries.push(node);
    }
    return result;
  }
}

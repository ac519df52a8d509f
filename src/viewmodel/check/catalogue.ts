import type { AddInfo, Status, StatusObject } from '../../masterData/checkCatalogue';
import type { CheckVm } from '../checkVm';
import { markStatus } from './checkMarks';
import { entriesOf, fieldsOf, findPlace, itemsOf, positionsOf, RESULT_AREA } from './checkTree';

/**
 * Placeholders in `listTypes`. When the vehicle is known, they are replaced by its sub type, which is the name of its
 * check list.
 */
const PLACEHOLDERS = ['truckSubType', 'trailerSubType', 'loadingUnitSubType'];

/** The types of objects that are checked, by the type of the check. */
const checkedObjects: Record<string, string[] | undefined> = {
  DEPARTURE_CHECK: ['truck', 'trailer'],
  LOADING_CHECK: ['loadingUnit'],
  DEVICE: ['device'],
};

/** The check lists that a check uses. */
export const catalogue = {
  // Used by pages.
  itemsOf,
  positionsOf,

  /** Builds a new tree of areas, items and positions if the current one lacks a check list that the check needs. */
  _updateTree(): void {
    this._chooseLists();
    const names = (checkedObjects[this._checkType()] ?? [])
      .map((name) => this.listTypes[name] ?? '')
      .filter((name) => !PLACEHOLDERS.includes(name) && this._catalogue.checkListAvailable(name));
    if (this._status.peek()?.length && this._coversLists(names)) return;

    const tree = this._catalogue.getData(names) as StatusObject[];
    this._digests.remember(entriesOf(tree[0]));
    // The tree is empty as long as the device has no catalogue. Pages need not be updated then.
    if (!tree.length) return;
    this.setAddInfos(entriesOf(tree[0]));
    this._status(tree);
    this._markAll();
  },

  /** Marks the recorded defects in the check list, because a new tree has no marks. */
  _markAll(): void {
    for (const { name, status } of this._elements())
      for (const recorded of status()) {
        const place = findPlace(this._areas(name), recorded);
        if (place) markStatus(place, recorded);
      }
  },

  _isDepartureCheck(): boolean {
    return this._checkType() === 'DEPARTURE_CHECK';
  },

  _lists(): Status[] {
    return entriesOf(this._status.peek()?.[0]);
  },

  /** Returns the areas of the check list for this type of object. */
  _areas(objectType?: string): Status[] {
    // Reading `status` can also change `listTypes`, because it chooses the default lists. So it comes first.
    const lists = entriesOf(this.status[0]);
    const wanted = this.listTypes[objectType ?? this._objectType()];
    return entriesOf(lists.find(({ name }) => name === wanted));
  },

  /** Adds the positions to all items. */
  setAddInfos(lists?: readonly Status[]): void {
    for (const list of lists ?? this._lists()) for (const area of entriesOf(list)) this.addAddInfos(area);
  },

  /** Adds the positions to the items of an area, or to one item. */
  addAddInfos(entry?: Status): true | null {
    if (!entry) return null;
    if (entry.name === RESULT_AREA) return true;
    for (const item of Array.isArray(entry.entries) ? entry.entries : [entry]) {
      item.meta ??= this._catalogue.addMeta();
      item.addInfos ??= [this.getAddInfos(item)];
    }
    return true;
  },

  getAddInfos(item?: Status): Status | AddInfo {
    return item && this._settings().withAddInfo
      ? this._catalogue.getAddInfos(item)
      : this._catalogue.getEmptyAddInfos();
  },

  transformObject(object: object, withMeta = false): Status[] {
    return this._catalogue.transformObject(object, withMeta);
  },

  /** Returns the area that has an item with this code. */
  getParentData(areas: readonly Status[], code: string): Status | null {
    return areas.find((area) => itemsOf(area).some((item) => fieldsOf(item)['.status'] === code)) ?? null;
  },
} satisfies ThisType<CheckVm>;

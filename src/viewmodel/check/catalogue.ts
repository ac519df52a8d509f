import { md5 } from 'js-md5';
import type { AddInfo, Status, StatusObject } from '../../masterData/checkCatalogue';
import type { CheckVm } from '../checkVm';
import { markStatus } from './checkMarks';
import { entriesOf, fieldsOf, findPlace, itemsOf, positionsOf, RESULT_AREA } from './checkTree';

/** Names that stand in until the vehicle is known, whose sub type names its list. */
const PLACEHOLDERS = ['truckSubType', 'trailerSubType', 'loadingUnitSubType'];

/** What is checked, by the type of the check. */
const checkedObjects: Record<string, string[] | undefined> = {
  DEPARTURE_CHECK: ['truck', 'trailer'],
  LOADING_CHECK: ['loadingUnit'],
  DEVICE: ['device'],
};

/** The lists of the catalogue that a check goes through. */
export const catalogue = {
  // For pages.
  itemsOf,
  positionsOf,

  /** Builds the tree anew when it lacks a list that the check needs. */
  _updateTree(): void {
    this._chooseLists();
    const names = (checkedObjects[this._checkType()] ?? [])
      .map((name) => this.listTypes[name] ?? '')
      .filter((name) => !PLACEHOLDERS.includes(name) && this._catalogue.checkListAvailable(name));
    if (this._status.peek()?.length && this._coversLists(names)) return;

    const tree = this._catalogue.getData(names) as StatusObject[];
    for (const list of entriesOf(tree[0])) this._loadedLists.set(list.name, JSON.stringify(list));
    // Without a catalogue there is nothing that pages should follow.
    if (!tree.length) return;
    this.setAddInfos(entriesOf(tree[0]));
    this._status(tree);
    this._markAll();
  },

  /** Of the list as it came from the catalogue: positions are added later. */
  _digestOf(listName: string): string {
    const text = this._loadedLists.get(listName);
    return text ? md5(text) : '';
  },

  /** A new tree has no marks, but what was recorded before still counts. */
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

  /** The areas of the list by which objects of this type are checked. */
  _areas(objectType?: string): Status[] {
    // Default lists are chosen when the tree is read.
    const lists = entriesOf(this.status[0]);
    const wanted = this.listTypes[objectType ?? this._objectType()];
    return entriesOf(lists.find(({ name }) => name === wanted));
  },

  /** Gives all items their positions. */
  setAddInfos(lists?: readonly Status[]): void {
    for (const list of lists ?? this._lists()) for (const area of entriesOf(list)) this.addAddInfos(area);
  },

  /** The same for an area or for one item. */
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

  /** The area with an item of that code. */
  getParentData(areas: readonly Status[], code: string): Status | null {
    return areas.find((area) => itemsOf(area).some((item) => fieldsOf(item)['.status'] === code)) ?? null;
  },
} satisfies ThisType<CheckVm>;

import { md5 } from 'js-md5';
import type { Observable } from 'knockout';
import type { AddInfo, Status, StatusObject } from '../../application/checkCatalogue';
import type { VehicleCheckVm } from '../vehicleCheckVm';
import { markStatus } from './checkMarks';
import { entriesOf, fieldsOf, findPlace, itemsOf, positionsOf, RESULT_AREA } from './checkTree';

/** Names that stand in until the vehicle is known, whose sub type names its list. */
const PLACEHOLDERS = ['truckSubType', 'trailerSubType', 'loadingUnitSubType'];

/** The lists of the catalogue that a check goes through. */
export const catalogue = {
  // For pages.
  itemsOf,
  positionsOf,

  /** Builds the tree anew when it lacks a list that the check needs. */
  _updateTree(): void {
    this.checkAndSetStatusList(true);
    const types = this._isDepartureCheck() ? ['truck', 'trailer'] : ['loadingUnit'];
    const names = types
      .map((type) => this.listTypes[type] ?? '')
      .filter((name) => !PLACEHOLDERS.includes(name) && this.mdStatusVehicleCheck.checkListAvailable(name));
    if (this._status.peek()?.length && this.checkListNamesInStatusList(names)) return;

    const tree = this.mdStatusVehicleCheck.getData(names) as StatusObject[];
    for (const list of entriesOf(tree[0])) this._loadedLists.set(list.name, JSON.stringify(list));
    // Without a catalogue there is nothing that pages should follow.
    if (!tree.length) return;
    this.setAddInfos(entriesOf(tree[0]));
    this._status(tree);
    this._markAll();
  },

  _digestOf(listName: string): string {
    const text = this._loadedLists.get(listName);
    return text ? md5(text) : '';
  },

  /** A new tree has no marks, but what was recorded before still counts. */
  _markAll(): void {
    for (const { name, status } of this.data().vehicleTypeList())
      for (const recorded of status()) {
        const place = findPlace(this._areas(name), recorded);
        if (place) markStatus(place, recorded);
      }
  },

  _isDepartureCheck(): boolean {
    return this.vehicleCheckType() === 'DEPARTURE_CHECK';
  },

  _lists(): Status[] {
    return entriesOf(this._status.peek()?.[0]);
  },

  /** The areas of the list by which vehicles of this type are checked. */
  _areas(vehicleType?: string): Status[] {
    const wanted = this.listTypes[vehicleType ?? this.vehicleType()];
    const lists = entriesOf(this.status[0]);
    return entriesOf(lists.find(({ name }) => name === wanted));
  },

  checkListNamesInStatusList(names: readonly (string | undefined)[]): boolean {
    const lists = this._lists();
    return names.every((name) => !name || lists.some((list) => list.name === name));
  },

  /** Default lists stand in for lists that the catalogue lacks. */
  checkAndSetStatusList(withTrailer: boolean): void {
    const substitute = (type: string, usesDefault: Observable<boolean>) => {
      const isMissing = !this.mdStatusVehicleCheck.checkListAvailable(this.listTypes[type] ?? '');
      if (isMissing) this.listTypes[type] = this.defaultListTypes[type];
      usesDefault(isMissing);
    };
    if (this.vehicleCheckType() === 'LOADING_CHECK')
      substitute('loadingUnit', this.useLoadingUnitDefaultList);
    else {
      if (!this.onlyForTrailer()) substitute('truck', this.useTruckDefaultList);
      if (withTrailer) substitute('trailer', this.useTrailerDefaultList);
    }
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
      item.meta ??= this.mdStatusVehicleCheck.addMeta();
      item.addInfos ??= [this.getAddInfos(item)];
    }
    return true;
  },

  getAddInfos(item?: Status): Status | AddInfo {
    return item && this._settings().withAddInfo
      ? this.mdStatusVehicleCheck.getAddInfos(item)
      : this.mdStatusVehicleCheck.getEmptyAddInfos();
  },

  transformObject(object: object, withMeta = false): Status[] {
    return this.mdStatusVehicleCheck.transformObject(object, withMeta);
  },

  /** The first item that has the value in the field of that name. */
  getStatusObject(field: string, value: unknown, vehicleType: string): Status | null {
    for (const area of this._areas(vehicleType)) {
      const found = itemsOf(area).find((item) => fieldsOf(item)[field] === value);
      if (found) return found;
    }
    return null;
  },

  /** The area with an item of that code. */
  getParentData(areas: readonly Status[], code: string): Status | null {
    return areas.find((area) => itemsOf(area).some((item) => fieldsOf(item)['.status'] === code)) ?? null;
  },
} satisfies ThisType<VehicleCheckVm>;

import { ignoreDependencies, type Observable } from 'knockout';
import type { Status } from '../../masterData/checkCatalogue';
import type { CheckStatus } from '../../model/data/checkStatus';
import { findItem, findPlace } from '../check/checkTree';
import type { CheckedElement } from '../checkVm';
import type { VehicleCheckVm } from '../vehicleCheckVm';

/** The choice of check lists for the vehicles. */
export const checkListChoice = {
  _chooseLists(): void {
    this.checkAndSetStatusList(true);
  },

  _coversLists(names: readonly string[]): boolean {
    return this.checkListNamesInStatusList(names);
  },

  checkListNamesInStatusList(names: readonly (string | undefined)[]): boolean {
    const lists = this._lists();
    return names.every((name) => !name || lists.some((list) => list.name === name));
  },

  /** Uses default lists for lists that the catalogue lacks. */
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

  /** Discards the tree and builds a new one. If the catalogue has none of the lists, the default lists are used. */
  _reloadLists(): void {
    this.status = null;
    const hasLists = !!this.status[0]?.entries.length;
    if (!hasLists) {
      this.listTypes = { ...this.defaultListTypes };
      this.status = null;
    }
    this.useTruckDefaultList(!hasLists);
    this.useTrailerDefaultList(!hasLists);
    if (hasLists) this.useLoadingUnitDefaultList(false);
  },

  /**
   * Whether the check has defects whose items are in no check list any more, because the catalogue has changed. The
   * driver can remove them only in a result list.
   */
  hasUnlistedDefects(): boolean {
    const isUnlisted = ({ name, status }: CheckedElement) =>
      status().some((found: CheckStatus) => !findPlace(this._areas(name), found));
    return ignoreDependencies(() => this._elements().some(isUnlisted));
  },

  /** Returns the first item whose field has this value. */
  getStatusObject(field: string, value: unknown, vehicleType: string): Status | null {
    return findItem(this._areas(vehicleType), field, value);
  },
} satisfies ThisType<VehicleCheckVm>;

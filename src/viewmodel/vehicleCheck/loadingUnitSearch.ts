import type { Observable, ObservableArray } from 'knockout';
import { evaluateExpression } from '../../core/codeBinder';
import type { LoadingUnit } from '../../model/data/loadingUnit';
import type { VehicleCheckVm } from '../vehicleCheckVm';

/** The loading units that a vehicle can carry. */
export const loadingUnitSearch = {
  /** @param vehicleType "truck" or "trailer": the vehicle that will carry the units */
  getFilteredLoadingUnitData(searchText = '', vehicleType?: string): LoadingUnit[] {
    const filter = this.mdSettings.getSettings(
      'vehicleCheck.useLoadingUnitMasterDataList.filterLoadingUnitData',
    );
    const isOffered = (loadingUnit: LoadingUnit): boolean => {
      try {
        return !filter || !!evaluateExpression(filter, { self: this, loadingUnit, type: vehicleType });
      } catch (error) {
        // If the filter fails, the unit is offered, because one offer too many is better than a missing one.
        console.error(error instanceof Error ? error.message : error);
        return true;
      }
    };
    const text = searchText.toLowerCase();
    const units = this.baseVm.loadingUnit?.data().loadingUnits() ?? [];
    return units.filter((unit) => isOffered(unit) && unit.equipmentId?.toLowerCase().includes(text));
  },

  /**
   * Fills a list with the units that were found. A unit is selected if it is the only one and its full number was
   * typed.
   */
  searchForLoadingUnit(
    searchText: string | undefined,
    list: ObservableArray<LoadingUnit>,
    selected: Observable<LoadingUnit | null | undefined>,
    vehicleType: string,
  ): void {
    const order = this.mdSettings.getSettings(
      'vehicleCheck.useLoadingUnitMasterDataList.sortLoadingUnitLists',
    );
    const direction = order === 'ascending' ? 1 : -1;
    const found = this.getFilteredLoadingUnitData(searchText, vehicleType).sort(
      (a, b) => direction * a.equipmentId.localeCompare(b.equipmentId),
    );
    list(found);
    const [unit] = found;
    if (found.length === 1 && searchText && !selected() && unit.equipmentId === searchText) selected(unit);
  },
} satisfies ThisType<VehicleCheckVm>;

import { observableArray } from 'knockout';
import { Signal } from '../../core/signal';
import type { LoadingUnit } from './loadingUnit';

/** The loading units shown for a checkpoint, the newest first. */
export class LoadingUnitSet {
  proTaskIds = observableArray<string>();
  jobTaskIds = observableArray<string>();
  loadingUnits = observableArray<LoadingUnit>();
  /** Dispatched before a unit is added, so that it can get its display state first. */
  beforeChangeEvent = new Signal<[{ type: 'addLoadingUnit'; item: LoadingUnit }]>();

  /** Finds a unit by its number and checkpoint, and also by its type if that is given. */
  findByEquipmentId(equipmentId: string, checkpoint: string, truckType?: string): LoadingUnit | undefined {
    return this.loadingUnits().find(
      (unit) =>
        unit.equipmentId === equipmentId &&
        unit.checkpoint === checkpoint &&
        (!truckType || unit.truckType === truckType),
    );
  }

  addLoadingUnit(unit: LoadingUnit, checkpoint: string, truckType?: string): void {
    if (!unit.equipmentId || this.findByEquipmentId(unit.equipmentId, checkpoint, truckType)) return;
    this.beforeChangeEvent.dispatch({ type: 'addLoadingUnit', item: unit });
    this.loadingUnits.unshift(unit);
  }

  deleteLoadingUnit(unit: LoadingUnit, checkpoint: string, truckType?: string): void {
    if (this.findByEquipmentId(unit.equipmentId, checkpoint, truckType)) this.loadingUnits.remove(unit);
  }

  filterByKeyValue(name: keyof LoadingUnit, value: unknown, loose = false): LoadingUnit[] {
    // biome-ignore lint/suspicious/noDoubleEquals: the caller asks for a comparison with type conversion
    return this.loadingUnits().filter((unit) => (loose ? unit[name] == value : unit[name] === value));
  }
}

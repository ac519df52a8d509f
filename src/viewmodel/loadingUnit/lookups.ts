/*
 * Finds the master data that belongs to the ids and codes stored in a unit. Positions and
 * additional infos are looked up through the equipment type, so a unit whose type is unknown has
 * neither. Types and actions are kept in observables after the first read, while statuses are
 * requested each time.
 */
import type {
  EquipmentAction,
  EquipmentAddInfo,
  EquipmentPosition,
  EquipmentStatus,
  EquipmentTypes,
} from '../../masterData/equipment';
import { LoadingUnit } from '../../model/data/loadingUnit';
import type { LoadingUnitVm } from '../loadingUnitVm';

/** The master data of a unit. */
export const lookups = {
  getEquipmentTypes(): EquipmentTypes[] {
    // An empty list counts as not read yet, so the master data is asked again on the next call.
    if (this.equipmentTypes().length === 0)
      this.equipmentTypes(this.mdLoadingUnit.getEquipmentTypes(this.checkpoint));
    return this.equipmentTypes();
  },

  getMasterActionSet(): EquipmentAction[] {
    if (this.equipmentActions().length === 0)
      this.equipmentActions(this.mdLoadingUnit.getMasterActionSet(this.checkpoint));
    return this.equipmentActions();
  },

  getMasterEquipmentType(unit?: LoadingUnit | null): EquipmentTypes | undefined {
    // Null and plain objects that are not a `LoadingUnit` have no type.
    if (!(unit instanceof LoadingUnit)) return undefined;
    return this.getEquipmentTypes().find(({ id }) => id === unit.truckType);
  },

  getMasterAction(unit: LoadingUnit): EquipmentAction | undefined {
    return this.getMasterActionSet().find(({ id }) => id === unit.action);
  },

  getMasterPosition(unit: LoadingUnit): EquipmentPosition | undefined {
    return this.getMasterEquipmentType(unit)?.getPositionById(unit.swapBodyPosition) ?? undefined;
  },

  getMasterAddInfo(unit: LoadingUnit): EquipmentAddInfo | undefined {
    return this.getMasterEquipmentType(unit)?.getAddInfoById(unit.infoText) ?? undefined;
  },

  getMasterStatusSet(): EquipmentStatus[] {
    return this.mdLoadingUnit.getMasterStatusSet(this.checkpoint);
  },

  getMasterStatus(unit: LoadingUnit): EquipmentStatus {
    const { currentStatus } = unit;
    // A code that the checkpoint does not know still gets a default status, so callers need no
    // check for undefined.
    const known =
      unit instanceof LoadingUnit && this.getMasterStatusSet().find(({ code }) => code === currentStatus);
    return known || this.mdLoadingUnit.getDefaultStatusForValue(currentStatus);
  },

  getMasterStatusVorValue(_unit: LoadingUnit | null, value: string): EquipmentStatus {
    return this.mdLoadingUnit.getMasterStatusForValue(this.checkpoint, value);
  },
} satisfies ThisType<LoadingUnitVm>;

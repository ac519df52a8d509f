/*
 * Takes numbers and parking positions from the scanner or keyboard, checks them through the
 * module's view model, and passes them to the screen or uses them to find a unit. Screens hand in
 * setters for their fields, and a setter that is missing or null is skipped. A scan in a list
 * either makes a known unit the active entry or starts a new one, and the returned step tells the
 * screen what to open. The settings of the checkpoint decide which fields are required and whether
 * new units are allowed.
 */
import { ignoreError } from '../../core/ignoreError';
import type {
  EquipmentAction,
  EquipmentAddInfo,
  EquipmentPosition,
  EquipmentStatus,
  EquipmentTypes,
} from '../../masterData/equipment';
import type { CheckResult } from '../../masterData/inputProcessor';
import type { Image } from '../../model/data/image';
import type { LoadingUnit } from '../../model/data/loadingUnit';
import type { LoadingUnitVm } from '../loadingUnitVm';

type Setter<Value> = ((value: Value) => unknown) | null;

/** The next step of a screen. */
type NextEdit = 'EditLoadingUnit' | 'NewLoadingUnit' | 'Nothing';

/**
 * Gives an empty text for an invalid input as well as for one without an id, so callers need to
 * test only one thing.
 */
const idOf = ({ valid, output }: CheckResult): string => (valid && output?.id) || '';

/** Numbers and parking positions that the driver scans or types. */
export const input = {
  /** Puts a scanned text into a field. Returns whether one could accept it. */
  checkScannerInput(
    text: string,
    setId?: Setter<string>,
    setParkingPosition?: Setter<string>,
    takesAnyId = false,
  ): boolean {
    // The text is checked as both kinds, because it may be valid as either. The unit number is
    // tried first.
    const unitId = idOf(this.baseVm.checkScannerInput(text, 'loadingunit'));
    const position = idOf(this.baseVm.checkScannerInput(text, 'parkingposition'));
    const field = this.preferredScanField();
    const isAuto = field === 'auto';
    // With "auto", a unit number is accepted only if the screen takes any id. Otherwise the text
    // can still be used as a parking position.
    if (unitId && setId && (field === 'loadingUnitId' || (isAuto && takesAnyId))) {
      setId(unitId);
      return true;
    }
    // Even if the parking position is the preferred field, it is filled only if the checkpoint
    // shows it.
    const takesPosition =
      (isAuto || field === 'parkingPosition') && this.checkpointSettings.showParkingPosition;
    if (!position || !setParkingPosition || !takesPosition) return false;
    setParkingPosition(position);
    return true;
  },

  // An invalid text ends here with "Nothing", before any unit is looked up.
  checkScannerInputListView(text: string, dataType: string, startNew?: Setter<string>): NextEdit {
    const id = idOf(this.baseVm.checkScannerInput(text, dataType));
    return id ? this.getScannedLoadingUnit(id, startNew) : 'Nothing';
  },

  /** @param key the member that is compared with the scanned text, if `findsByKey` is set */
  getScannedLoadingUnit(
    id: string,
    startNew?: Setter<string>,
    key?: keyof LoadingUnit | null,
    findsByKey = false,
  ): NextEdit {
    const set = this.data();
    // The search by key takes the first match. Without the flag or the key, the unit is looked up
    // by its number and the current checkpoint.
    const unit =
      findsByKey && key ? set.filterByKeyValue(key, id)[0] : set.findByEquipmentId(id, this.checkpoint);
    if (unit) {
      this.setActiveEntry(unit);
      return 'EditLoadingUnit';
    }
    // An unknown number starts a new unit only where registering is allowed; otherwise the scan
    // has no effect.
    if (!this.checkRegisteringAllowed()) return 'Nothing';
    startNew?.(id);
    return 'NewLoadingUnit';
  },

  /**
   * Whether the entered data can be saved. If the driver has changed the number of the unit, the unit with the old
   * number is deleted.
   */
  checkDataInput(
    edited: LoadingUnit | null | undefined,
    idType: string,
    parkingPositionType: string,
    id: string,
    truckType?: Partial<EquipmentTypes> | null,
    position?: Partial<EquipmentPosition> | null,
    action?: Partial<EquipmentAction> | null,
    status?: Partial<EquipmentStatus> | null,
    parkingPosition = '',
  ): boolean {
    const { showStatus, showPosition, showParkingPosition, showAction } = this.checkpointSettings;
    // An empty text is invalid without being checked.
    const isValid = (text: string, dataType: string) =>
      !!text && this.baseVm.checkKeyboardInput(text, dataType).valid;
    // The number and the type are always required, the other fields only if the checkpoint shows
    // them. A shown status needs a code. A position or action may be missing altogether, but one
    // that is passed must have an id.
    const isComplete =
      isValid(id, idType) &&
      !!truckType?.id &&
      (!showStatus || !!status?.code) &&
      (!showPosition || !position || !!position.id) &&
      (!showParkingPosition || isValid(parkingPosition, parkingPositionType)) &&
      (!showAction || !action || !!action.id);
    // Happens only if the input is complete: with "A1" stored and "A2" entered, the deletion
    // starts, but an invalid "A2" leaves everything as it is. The result does not wait for the
    // deletion, and an error in it does not reach the caller.
    if (isComplete && edited && edited.equipmentId !== id) this.deleteSingleLoadingUnit().catch(ignoreError);
    return isComplete;
  },

  checkRegisteringAllowed(): boolean {
    return !!this.checkpointSettings.registeringNew;
  },

  /** Fills the fields of a screen. */
  setEditValue(
    setId?: Setter<string>,
    setType?: Setter<EquipmentTypes | undefined>,
    setPosition?: Setter<EquipmentPosition | undefined>,
    setAction?: Setter<EquipmentAction | undefined>,
    setStatus?: Setter<EquipmentStatus>,
    setRemark?: Setter<string>,
    setParkingPosition?: Setter<string>,
    setAddInfo?: Setter<EquipmentAddInfo | undefined>,
  ): void {
    // Without an active unit no setter is called, so the fields keep their content.
    const unit = this.activeData();
    if (!unit) return;
    setId?.(unit.equipmentId);
    setRemark?.(unit.remark);
    setParkingPosition?.(unit.parkingPosition);
    // These values come from lookups for the unit, not directly from its members. Except for the
    // status, the setters must accept undefined.
    setType?.(this.getMasterEquipmentType(unit));
    setAction?.(this.getMasterAction(unit));
    setStatus?.(this.getMasterStatus(unit));
    setPosition?.(this.getMasterPosition(unit));
    setAddInfo?.(this.getMasterAddInfo(unit));
  },

  // Passes on only the number, for screens that do not need the other fields; without an active
  // unit nothing happens.
  setTruckId(setId: (id: string) => unknown): void {
    const unit = this.activeData();
    if (unit) setId(unit.equipmentId);
  },

  setImages(images?: Image[] | null): void {
    // Null or undefined keeps the present images, while an empty list replaces them.
    if (images) this.images(images);
  },
} satisfies ThisType<LoadingUnitVm>;

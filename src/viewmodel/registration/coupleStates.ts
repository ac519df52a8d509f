import type { Observable } from 'knockout';
import { ignoreError } from '../../core/ignoreError';
import { CoupleState } from '../../model/data/coupleState';
import type { LoadingUnit } from '../../model/data/loadingUnit';
import type { VehicleCoupleChange } from '../../model/registration/vehicleRegistration';
import type { RegistrationVm } from '../registrationVm';

/** The checkpoint of loading units that belong to no stop. */
const CHECKPOINT = 'NEUTRAL';

/** The loading unit on the vehicle (1) or on the trailer (2), as pages show it. */
interface Slot {
  unit: 'loadingUnit1' | 'loadingUnit2';
  coupled: Observable<string>;
  selected: Observable<LoadingUnit | null | undefined>;
  searchText: Observable<string | undefined>;
}

/**
 * Returns the loading unit that a coupling puts into a slot: its number, an empty text if the slot is cleared, or
 * undefined if it stays the same.
 */
export function getSlotNo({ action, toTime }: CoupleState, loadingUnitNo: string): string | undefined {
  if (!loadingUnitNo) return action ? undefined : '';
  if (action === 'ADD') return loadingUnitNo;
  if (action) return action === 'REMOVE' ? '' : undefined;
  return toTime ? '' : loadingUnitNo;
}

/** The trailer and the loading units that are coupled with the vehicle. */
export const coupleStates = {
  getEmptyCoupleState(): CoupleState {
    return new CoupleState();
  },

  /**
   * Applies couplings from the device or the back-end. With `isStored`, the registration stores the result. With
   * `isFromServer`, each state contains all couplings of the vehicle. Returns false if there are none.
   */
  setCurrentCouple(states?: CoupleState[] | null, isStored?: boolean, isFromServer?: boolean): boolean {
    if (!states) return false;
    const { loadingUnit } = this.baseVm;
    if (loadingUnit.data().loadingUnits().length === 0)
      loadingUnit.getData([], [], [], [], CHECKPOINT, undefined, undefined, true).catch(ignoreError);
    for (const state of states)
      if (isFromServer) this._applyServerState(state);
      else this._applyState(state);
    if (isStored) this.registration.setCurrentCouple(this.currentCouple(), true);
    return true;
  },

  /** Applies the present state of all couplings, as the back-end knows it. */
  _applyServerState({ loadingUnit1, loadingUnit2, trailerNo }: CoupleState): void {
    this._setCoupleValues(loadingUnit1.loadingUnitNo, true);
    this._setCoupleValues(loadingUnit2.loadingUnitNo, false, true);
    if (!trailerNo) {
      this.currentCouple().trailerNo = '';
      this._changeTrailer('decoupleTrailer');
    } else if (trailerNo !== this.trailerNo()) {
      this._coupleTrailer(trailerNo);
      this.currentCouple().trailerNo = trailerNo;
    }
  },

  /** Applies one coupling: a new one, one that has ended, or the last known one of a vehicle. */
  _applyState(state: CoupleState): void {
    const { action, toTime, vehicleNo, trailerNo } = state;
    const couple = this.currentCouple();
    const unitNo1 = getSlotNo(state, state.loadingUnit1.loadingUnitNo);
    const unitNo2 = getSlotNo(state, state.loadingUnit2.loadingUnitNo);
    if (unitNo1 !== undefined) this._setCoupleValues(unitNo1, true);
    if (unitNo2 !== undefined) this._setCoupleValues(unitNo2, false, true);
    if (vehicleNo) {
      couple.vehicleNo = vehicleNo;
      couple.loadingUnit1.loadingUnitNo = this.coupledLoadingUnit1();
    }
    if (trailerNo) {
      if (trailerNo !== this.trailerNo() && !action && !toTime) this._coupleTrailer(trailerNo);
      couple.trailerNo = action === 'REMOVE' || toTime ? '' : trailerNo;
      couple.loadingUnit2.loadingUnitNo = this.coupledLoadingUnit2();
    }
    if (!vehicleNo && !trailerNo) {
      couple.vehicleNo = '';
      couple.trailerNo = '';
      this._changeTrailer('decoupleTrailer');
    }
  },

  _coupleTrailer(trailerNo: string): void {
    this.trailerNo(trailerNo);
    this._changeTrailer('coupleTrailer');
  },

  _changeTrailer(action: VehicleCoupleChange['event'], key = 'No'): void {
    // Otherwise, `setTrailer` would couple the trailer that is still selected in the list, not the new one.
    this.selectedTrailer(undefined);
    this.setTrailer(action, key).catch(ignoreError);
  },

  /** Puts a loading unit into a slot. An empty number clears the slot. */
  _setCoupleValues(unitNo: string, isSlot1?: boolean, isSlot2?: boolean): void {
    if (!isSlot1 && !isSlot2) return;
    const { unit, coupled, selected, searchText } = this._getSlot(!!isSlot1);
    // The text that the driver is typing stays if the number is the same.
    if (coupled() !== unitNo || !unitNo) searchText(unitNo);
    coupled(unitNo);
    if (!unitNo) selected(null);
    else if (selected()?.equipmentId !== unitNo)
      selected(this.baseVm.loadingUnit.data().findByEquipmentId(unitNo, CHECKPOINT));
    this.currentCouple()[unit].loadingUnitNo = unitNo;
  },

  _getSlot(isSlot1: boolean): Slot {
    if (isSlot1)
      return {
        unit: 'loadingUnit1',
        coupled: this.coupledLoadingUnit1,
        selected: this.viewSelectedLoadingUnit1,
        searchText: this.viewSearchTextLoadingUnit1,
      };
    return {
      unit: 'loadingUnit2',
      coupled: this.coupledLoadingUnit2,
      selected: this.viewSelectedLoadingUnit2,
      searchText: this.viewSearchTextLoadingUnit2,
    };
  },

  /**
   * Applies the last couplings of the vehicle that the back-end knows, unless the trailer has changed on the device
   * meanwhile.
   */
  async getLastCoupleState(vehicleNo: string): Promise<void> {
    const trailer = this.registration.getTrailer();
    const last = await this.model.getLastCoupleState(vehicleNo);
    this.lastCouple(last);
    if (trailer === this.registration.getTrailer())
      this.setCurrentCouple([Object.assign(last.clone(), { action: '' })], true);
    this.model.savePersistantData('lastCoupleState', JSON.stringify(last)).catch(ignoreError);
  },

  /**
   * Sends couplings and applies them. Resolves when they are stored for the back-end. If that fails, it rejects and
   * applies nothing.
   */
  async setCoupleState(states: CoupleState[]): Promise<void> {
    await this.model.sendCoupleState(states);
    this.setCurrentCouple(states, true);
  },

  _onCoupleStateChanged(states: CoupleState[]): void {
    this.setCurrentCouple(states, false, true);
  },

  _onVehicleCoupleChanged({ event, dataType }: VehicleCoupleChange): void {
    this.trailerNo(this.registration.getTrailerNo());
    this._changeTrailer(event, dataType);
    this.baseVm.vehicleCheck.searchForLoadingUnit(
      undefined,
      this.viewLoadingUnitList2,
      this.viewSelectedLoadingUnit2,
      'trailer',
    );
  },
} satisfies ThisType<RegistrationVm>;

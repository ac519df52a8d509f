import type { ObservableArray } from 'knockout';
import { WebServiceError } from '../../core/errors';
import type { MasterDataEntry } from '../../masterData/mdArrayManager';
import { toText } from '../../model/registration/registrationItems';
import { toPlate } from '../../model/registration/vehicleNames';
import { VehicleLogon } from '../../model/utils/appConstants';
import type { RegistrationVm } from '../registrationVm';
import { toSearchText } from './listTexts';
import { read, type Selected, type Selection } from './selectedEntry';

/** The selection, the list and the settings for the vehicle, or those for the trailer. */
interface VehicleField {
  selected: Selection;
  searchText: string | undefined;
  list: ObservableArray<MasterDataEntry>;
  isListShown: boolean;
  /** Whether only vehicles of the master data may be registered. */
  isChecked: unknown;
}

/** Modes in which the driver may type a vehicle. */
const typedModes: number[] = [
  VehicleLogon.BOTH_DRAVIK_DIALOG,
  VehicleLogon.DIALOG,
  VehicleLogon.DRAVIK_DRAVIK_GPS_DIALOG,
  VehicleLogon.DRAVIK_GPS_DIALOG,
];
/** Modes in which the driver has to select a vehicle in the list. */
const listModes: number[] = [
  VehicleLogon.DRAVIK,
  VehicleLogon.HYBRID_DRAVIK,
  VehicleLogon.DRAVIK_GPS,
  VehicleLogon.BOTH_DRAVIK,
];

const isOutdated = (selected: Selected, offered: Selected, plate: string): boolean =>
  !!selected &&
  selected === offered &&
  !!plate &&
  toPlate(toText(read(selected, 'RegistrationNo'))) !== toPlate(plate);

/**
 * The lists of vehicles and trailers, and the texts that are typed instead. The kind "TRAILER" stands for the trailer,
 * any other value for the vehicle.
 */
export const vehicleLists = {
  _getField(kind?: string): VehicleField {
    if (kind === 'TRAILER')
      return {
        selected: this.selectedTrailer,
        searchText: this.searchTextTrailer(),
        list: this.viewTrailerList,
        isListShown: this.showMasterDataTrailerList,
        isChecked: this.checkTrailerMasterData,
      };
    return {
      selected: this.selectedVehicle,
      searchText: this.searchTextVehicle(),
      list: this.viewVehicleList,
      isListShown: this.showMasterDataVehicleList,
      isChecked: this.checkVehicleMasterData,
    };
  },

  /** Fills the list. Returns whether the registered vehicle was selected in it. */
  setVehicleForListView(keepsSelection?: boolean): boolean {
    if (!this.useVehicleMasterData) return false;
    const sortedBy = this.mdSettings.getSettings('core.registration.vehicle.sortMasterDataVehicleListBy');
    this.viewVehicleList(this.getVehicle(sortedBy));
    const No = this.vehicleNo();
    if (!No || keepsSelection) return false;
    this._offeredVehicle = this.viewVehicleList().find((entry) => toText(entry.No) === No) ?? {
      No,
      SymbolicName: No,
    };
    this.selectedVehicle(this._offeredVehicle);
    return true;
  },

  setTrailerForListView(keepsSelection?: boolean): boolean {
    const sortedBy = this.mdSettings.getSettings('core.registration.trailer.sortMasterDataTrailerListBy');
    this.viewTrailerList(this.mdVehicle.getTrailer(sortedBy));
    const trailerNo = this.trailerNo();
    if (!trailerNo || keepsSelection) return false;
    this._offeredTrailer = this.viewTrailerList().find(({ No }) => toText(No) === trailerNo);
    this.selectedTrailer(this._offeredTrailer);
    return true;
  },

  /**
   * Called when the vehicles in the master data have changed. Fills the open lists again, even if a search had reduced
   * them.
   */
  _onVehiclesChanged(): void {
    this.vehicleList(this.mdVehicle.getVehicle());
    this.trailerList(this.mdVehicle.getTrailer());
    if (this.showMasterDataVehicleList) this.setVehicleForListView(true);
    if (this.showMasterDataTrailerList) this.setTrailerForListView(true);
  },

  /**
   * Deselects vehicles that a list has selected by itself, if the fields have other plates. The page may not even show
   * the list.
   */
  dropOffers(): void {
    if (isOutdated(this.selectedVehicle(), this._offeredVehicle, this.vehicleRegNo()))
      this.selectedVehicle(undefined);
    if (isOutdated(this.selectedTrailer(), this._offeredTrailer, this.trailerRegNo()))
      this.selectedTrailer(undefined);
  },

  /**
   * Removes a trailer that the list has selected by itself and that no page shows. Called if the driver checks another
   * vehicle than the registered one, because the trailer belongs to the registered one.
   */
  dropHiddenTrailer(): void {
    const isSeen = !!this.searchTextTrailer() || this.selectedTrailer() !== this._offeredTrailer;
    if (this.showMasterDataTrailerList && !isSeen) this._clearTrailer();
  },

  getVehicle(sortedBy?: string): MasterDataEntry[] {
    return this.mdVehicle.getVehicle(sortedBy);
  },

  /** Finds vehicles by a value. The text "7" also finds the number 7. */
  getMasterDataVehicleByKeyValue(key: string, value: unknown): MasterDataEntry[] {
    return this.mdVehicle.filterByKeyValue(key, value, true);
  },

  /** Returns the types of loading units that a vehicle can carry, or null if they are unknown. */
  getCompatibleLoadingUnits(vehicleSubType: string): string[] | null {
    return this.mdVehicleType.getCompatibleLoadingUnits(vehicleSubType);
  },

  /**
   * Whether the page of the vehicle or trailer may be confirmed.
   *
   * @param value the typed text, if the page has no list
   * @param key "No" if the value is the number of a trailer, not its plate
   */
  checkViewAllowVehicleRegistration(kind?: string, value?: unknown, key?: string): boolean {
    const isTrailer = kind === 'TRAILER';
    const mode = this.vehicleLogonMode;
    if (listModes.includes(mode)) return !!this.selectedVehicle() && (!isTrailer || !!this.selectedTrailer());
    if (!typedModes.includes(mode)) return false;
    const { selected, searchText, list, isChecked } = this._getField(kind);
    const matchText = toSearchText(searchText, selected());
    const valueKey = isTrailer && key !== 'No' ? 'RegistrationNo' : 'No';
    const isKnown = matchText
      ? !!this.searchItemBySearchText(kind, list, matchText)
      : !!value && this.getMasterDataVehicleByKeyValue(valueKey, value).length > 0;
    return isKnown || (!isChecked && !!(matchText || value));
  },

  /**
   * Whether the driver has typed a vehicle that the back-end does not know. The driver is then asked whether it is
   * right. Returns "notAllowed" if only known vehicles may be registered.
   */
  checkRegisterNewVehicle(kind?: string, value?: unknown): boolean | 'notAllowed' {
    const { selected, searchText, list, isListShown, isChecked } = this._getField(kind);
    const matchText = toSearchText(searchText, selected());
    if (!matchText && !value) return false;
    const key = kind === 'TRAILER' ? 'RegistrationNo' : 'No';
    const entry =
      !isListShown && value
        ? this.getMasterDataVehicleByKeyValue(key, value)[0]
        : this.searchItemBySearchText(kind, list, matchText);
    if (!entry) return isChecked ? 'notAllowed' : true;
    if (!selected() && (isChecked || entry.masterData === false)) selected(entry);
    return false;
  },

  /** Whether the back-end knows the vehicle. If the device does not find it, the master data are updated first. */
  async checkMasterDataVehicle(): Promise<boolean> {
    const isKnown = (): boolean =>
      !!read(this.selectedVehicle(), 'No') ||
      this.getMasterDataVehicleByKeyValue('No', this.vehicleNo()).length > 0;
    if (isKnown()) return true;
    try {
      await this.baseVm.software.requestVehicleMasterData();
    } catch (error) {
      if (error instanceof WebServiceError) return false;
      throw error;
    }
    return isKnown();
  },
} satisfies ThisType<RegistrationVm>;

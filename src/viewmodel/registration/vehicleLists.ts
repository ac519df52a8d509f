import type { ObservableArray } from 'knockout';
import { WebServiceError } from '../../core/errors';
import type { MasterDataEntry } from '../../masterData/mdArrayManager';
import { toText } from '../../model/registration/items';
import { toPlate } from '../../model/registration/vehicleNames';
import { VehicleLogon } from '../../model/utils/appConstants';
import type { RegistrationVm } from '../registrationVm';
import { read, type Selected, type Selection } from './entries';
import { getMatchText } from './listTexts';

/** What the pages of the vehicle and of the trailer have alike. */
interface VehicleField {
  selected: Selection;
  searchText: string | undefined;
  list: ObservableArray<MasterDataEntry>;
  isListShown: boolean;
  /** Only vehicles of the master data may be registered. */
  isChecked: unknown;
}

/** In these modes the driver may type a vehicle. */
const typedModes: number[] = [
  VehicleLogon.BOTH_DRAVIK_DIALOG,
  VehicleLogon.DIALOG,
  VehicleLogon.DRAVIK_DRAVIK_GPS_DIALOG,
  VehicleLogon.DRAVIK_GPS_DIALOG,
];
/** In these he takes one of the list. */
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

/** The vehicles and trailers that the back-end knows, and what was typed instead. A kind but "TRAILER" is the vehicle. */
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

  /** Fills the list. Gives whether the registered vehicle was selected in it. */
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

  /** The back-end has named others: the open lists have them, too, also where a search had narrowed them. */
  _onVehiclesChanged(): void {
    this.vehicleList(this.mdVehicle.getVehicle());
    this.trailerList(this.mdVehicle.getTrailer());
    if (this.showMasterDataVehicleList) this.setVehicleForListView(true);
    if (this.showMasterDataTrailerList) this.setTrailerForListView(true);
  },

  /** The plates in the fields count more than what a list has offered, which the page may not even show. */
  dropOffers(): void {
    if (isOutdated(this.selectedVehicle(), this._offeredVehicle, this.vehicleRegNo()))
      this.selectedVehicle(undefined);
    if (isOutdated(this.selectedTrailer(), this._offeredTrailer, this.trailerRegNo()))
      this.selectedTrailer(undefined);
  },

  /** Another vehicle does not pull the trailer of this device because a list has offered it, and no page shows that. */
  dropHiddenTrailer(): void {
    const isSeen = !!this.searchTextTrailer() || this.selectedTrailer() !== this._offeredTrailer;
    if (this.showMasterDataTrailerList && !isSeen) this._clearTrailer();
  },

  getVehicle(sortedBy?: string): MasterDataEntry[] {
    return this.mdVehicle.getVehicle(sortedBy);
  },

  /** A number equals its text. */
  getMasterDataVehicleByKeyValue(key: string, value: unknown): MasterDataEntry[] {
    return this.mdVehicle.filterByKeyValue(key, value, true);
  },

  /** The types of loading units that a vehicle can carry; null when nobody knows. */
  getCompatibleLoadingUnits(vehicleSubType: string): string[] | null {
    return this.mdVehicleType.getCompatibleLoadingUnits(vehicleSubType);
  },

  /**
   * Whether the page of the vehicle or trailer may be confirmed.
   *
   * @param value what was typed where there is no list
   * @param key "No" when that is a number, else it is a plate
   */
  checkViewAllowVehicleRegistration(kind?: string, value?: unknown, key?: string): boolean {
    const isTrailer = kind === 'TRAILER';
    const mode = this.vehicleLogonMode;
    if (listModes.includes(mode)) return !!this.selectedVehicle() && (!isTrailer || !!this.selectedTrailer());
    if (!typedModes.includes(mode)) return false;
    const { selected, searchText, list, isChecked } = this._getField(kind);
    const matchText = getMatchText(searchText, selected());
    const valueKey = isTrailer && key !== 'No' ? 'RegistrationNo' : 'No';
    const isKnown = matchText
      ? !!this.searchItemBySearchText(kind, list, matchText)
      : !!value && this.getMasterDataVehicleByKeyValue(valueKey, value).length > 0;
    return isKnown || (!isChecked && !!(matchText || value));
  },

  /**
   * Whether what was typed is a vehicle that the back-end does not know: the driver is asked then. "notAllowed" where
   * only known ones may be registered.
   */
  checkRegisterNewVehicle(kind?: string, value?: unknown): boolean | 'notAllowed' {
    const { selected, searchText, list, isListShown, isChecked } = this._getField(kind);
    const matchText = getMatchText(searchText, selected());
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

  /** Whether the back-end knows the vehicle. What the device does not find is asked for. */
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

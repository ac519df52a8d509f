import { ignoreError } from '../../core/ignoreError';
import type { MasterDataEntry } from '../../masterData/mdArrayManager';
import { CoupleState } from '../../model/data/coupleState';
import { toText } from '../../model/registration/registrationItems';
import { isSamePlate, toPlate } from '../../model/registration/vehicleNames';
import { RegistrationType } from '../../model/utils/appConstants';
import { mapVehicleMasterDataFleetData } from '../../model/webservice/task/registrationAnswer';
import type { RegistrationVm } from '../registrationVm';
import { read, type Selected } from './selectedEntry';

/** The trailer that the vehicle pulls. */
export const trailers = {
  /**
   * Couples the trailer that was selected or typed, or uncouples the present one.
   *
   * @param action "coupleTrailer" or "decoupleTrailer"
   * @param key "No" if the trailer was typed by its number, otherwise by its plate
   * @param isReported sends the couple state to the back-end
   */
  async setTrailer(action: string, key?: string, isReported?: boolean): Promise<void> {
    const isCoupled = action === 'coupleTrailer';
    const formerNo = this.trailerNo();
    if (isCoupled) this.takeTrailer(key);
    else if (action === 'decoupleTrailer') this._clearTrailer();
    this.trailerSearchOn(false);

    const plate = this.trailerRegNo();
    // While a trailer is being stored, only the registration has its plate. So both plates are compared.
    const isKept = plate === this.registeredTrailerRegNo() && plate === this.registration.getTrailerRegNo();
    // A trailer without a plate is recognised by its number.
    const isRemoved = !plate && !this.trailerNo() && !!this.registration.getTrailerNo();
    if (isKept && !isRemoved) return;
    if (isReported) {
      const state = Object.assign(new CoupleState(), {
        action: isCoupled ? 'ADD' : 'REMOVE',
        vehicleNo: this.vehicleNo(),
        trailerNo: isCoupled ? this.trailerNo() : formerNo,
      });
      this.setCoupleState([state]).catch(ignoreError);
    }
    const { MASTER_DATA, MANUALLY } = RegistrationType;
    await this._storeTrailer(this.showMasterDataTrailerList ? MASTER_DATA : MANUALLY);
  },

  /**
   * Stores the trailer whose number and plate are in the fields. It is only stored on the device, not sent to the
   * back-end.
   */
  async saveTrailerRegNo(registrationType?: string): Promise<void> {
    this._forgetFormerTrailer();
    await this._storeTrailer(registrationType);
  },

  async _storeTrailer(registrationType?: string): Promise<void> {
    await this.registration.setTrailer(
      this.trailerRegNo(),
      this.trailerNo(),
      registrationType,
      this.trailerSubType(),
      this.trailerFleets(),
    );
    this.registeredTrailerRegNo(this.registration.getTrailerRegNo());
  },

  /** Fills the fields with the selected trailer, or with the details of the typed one. */
  takeTrailer(key?: string): void {
    const selected = this.selectedTrailer();
    if (selected) {
      if (read(selected, 'RegistrationNo')) this._fillTrailer(selected);
      return;
    }
    const isByNo = key === 'No';
    const typed = isByNo ? this.trailerNo() : this.trailerRegNo();
    if (!typed) return;
    const entry = this.findTypedTrailer(typed, isByNo);
    this._fillTrailer(entry ?? { No: typed });
    if (entry && this.showMasterDataTrailerList) this.selectedTrailer(entry);
  },

  /**
   * Finds a typed trailer in the master data. A number may also be a plate, because the field shows the plate once a
   * trailer is coupled. If it is the plate of the lorry, it was typed by mistake, and the lorry is not returned.
   */
  findTypedTrailer(typed: string, isByNo: boolean): MasterDataEntry | undefined {
    const byPlate = this.getMasterDataVehicleByKeyValue('RegistrationNo', typed);
    if (!isByNo) return byPlate[0];
    const [byNo] = this.getMasterDataVehicleByKeyValue('No', typed);
    const isOfLorry = isSamePlate(typed, this.vehicleRegNo());
    return byNo ?? byPlate.find(({ Group }) => !isOfLorry || Group !== 'TRUCK');
  },

  /** Fills the fields with a trailer. If only its number or its plate is known, both fields get it. */
  _fillTrailer(entry: Selected): void {
    const number = toText(read(entry, 'No'));
    const plate = toText(read(entry, 'RegistrationNo'));
    this.trailerNo(number || plate);
    this.trailerRegNo(plate || number);
    this._forgetFormerTrailer();
    const Type = read(entry, 'Type');
    const Fleets = read(entry, 'Fleets');
    if (Type) this.trailerSubType(toText(Type));
    if (Fleets) this.trailerFleets(mapVehicleMasterDataFleetData(Fleets as object[]));
  },

  /** Clears the details of the coupled trailer, so that another one does not get them. */
  _forgetFormerTrailer(): void {
    if (toPlate(this.trailerRegNo()) === this.registration.getTrailerRegNo()) return;
    this.trailerSubType('');
    this.trailerFleets([]);
  },

  _clearTrailer(): void {
    this.trailerNo('');
    this.trailerRegNo('');
    this.trailerFleets([]);
    this.selectedTrailer(undefined);
    this.searchTextTrailer('');
    this.setTrailerForListView();
  },
} satisfies ThisType<RegistrationVm>;

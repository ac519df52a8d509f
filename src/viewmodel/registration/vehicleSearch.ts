import { ignoreError } from '../../core/ignoreError';
import { startLongTimer } from '../../core/longTimer';
import type { FoundDevice } from '../../device/bluetooth/transition';
import { ReportingLevel } from '../../device/reporting';
import type { MasterDataEntry } from '../../masterData/mdArrayManager';
import { VehicleLogon } from '../../model/utils/appConstants';
import type { RegistrationVm } from '../registrationVm';
import { addNearbyBoxes } from './nearbyBoxes';

const MINUTE = 60_000;

/**
 * The searches for vehicles and for trailers: the members with their timers, the settings for their intervals, and
 * their texts in the log.
 */
const searches = {
  vehicle: {
    timer: 'searchVehicleDataTimer',
    interval: 'core.registration.vehicle.reduceMasterDataList.intervalForGPRS',
    startText: 'startSearchVehicleDataTimer : ',
    stopText: 'stopSearchVehicleDataTimer',
  },
  trailer: {
    timer: 'searchTrailerDataTimer',
    interval: 'core.registration.trailer.reduceMasterDataList.intervalForGPRS',
    startText: 'startSearchTrailerDataTimer: ',
    stopText: 'stopSearchTrailerDataTimer',
  },
} as const;

const isTrailer = (kind?: string): boolean => kind === 'TRAILER';
const searchOf = (kind?: string) => searches[isTrailer(kind) ? 'trailer' : 'vehicle'];

/** Modes in which the boxes of vehicles are searched. */
const boxModes: number[] = [
  VehicleLogon.BOTH_DRAVIK_DIALOG,
  VehicleLogon.DRAVIK,
  VehicleLogon.HYBRID_DRAVIK,
  VehicleLogon.BOTH_DRAVIK,
  VehicleLogon.DRAVIK_DRAVIK_GPS_DIALOG,
];

/**
 * Reduces the lists to vehicles near the device. The kind "TRAILER" stands for trailers, any other value for vehicles.
 */
export const vehicleSearch = {
  /** Starts a search. Trailers are always searched by their positions, vehicles only in some modes. */
  searchVehicles(kind?: string): void {
    if (isTrailer(kind)) {
      this.trailerSearchOn(true);
      this._startSearch(kind);
      return;
    }
    const byPosition = this._findsByPosition();
    const byBox = boxModes.includes(this.vehicleLogonMode) && this.baseVm.periphery.isBluetoothAvailable();
    if (byPosition) this._startSearch(kind);
    if (byBox) this._searchBoxes(byPosition);
    if (byPosition || byBox) this.typeOfRadiusSearch(byPosition && byBox ? 'both' : byBox ? 'bt' : 'gprs');
  },

  /** @param keepsList adds the found vehicles to those that are shown */
  _searchBoxes(keepsList: boolean): void {
    this.baseVm.periphery.startBluetoothDeviceSearch();
    if (!keepsList) this.viewVehicleList([]);
  },

  _findsByPosition(): boolean {
    return this.gpsLogonMode.includes(this.vehicleLogonMode);
  },

  _startSearch(kind?: string): void {
    this.getVehiclesInProximity(kind).catch(ignoreError);
  },

  _showNearbyBoxes(found: FoundDevice[]): void {
    const list = this.viewVehicleList.peek();
    const shown = addNearbyBoxes(list, found, this.vehicleList.peek());
    if (shown.every((entry, index) => entry === list[index])) return;
    const selected = this.selectedVehicle.peek();
    const index = list.indexOf(selected as MasterDataEntry);
    if (index >= 0) this.selectedVehicle(shown[index]);
    this.viewVehicleList(shown);
  },

  /**
   * Reduces the list to vehicles near the device. If the back-end cannot find them, it rejects and the list stays the
   * same.
   */
  async getVehiclesInProximity(kind?: string): Promise<void> {
    const { list } = this._getField(kind);
    const searched = list();
    const found = await this.baseVm.software.requestVehicleIdsInProximity(searched, kind);
    // If the list was filled again meanwhile, the result does not belong to it.
    if (list() === searched) list(found);
  },

  /** Fills the list and reduces it, if the settings say so. Returns whether a search was started. */
  reduceMasterDataVehicleList(kind?: string): boolean {
    const { vehicle, trailer } = this.mdSettings.getSettings('core.registration');
    const isReduced = isTrailer(kind)
      ? trailer.reduceMasterDataList.reduce
      : vehicle.reduceMasterDataList.reduce.includes('proximity');
    if (!isReduced || !this._findsByPosition()) {
      const byBox = vehicle.reduceMasterDataList.reduce.includes('bluetooth');
      if (byBox && this.baseVm.periphery.isBluetoothAvailable()) {
        this._searchBoxes(false);
        return true;
      }
      if (!isTrailer(kind)) this.setVehicleForListView();
      return false;
    }
    if (isTrailer(kind)) this.setTrailerForListView();
    else this.setVehicleForListView();
    this._startSearch(kind);
    this.stopSearchVehicleDataTimer(kind);
    this.startSearchVehicleDataTimer(kind);
    return true;
  },

  /** Searches again after the interval of the settings, if there is one. */
  startSearchVehicleDataTimer(kind?: string): true {
    const { timer, interval, startText } = searchOf(kind);
    const minutes = this.mdSettings.getSettings(interval);
    if (minutes > 0)
      this[timer] = startLongTimer(() => {
        this._logSearch('_startSearchVehicleDataTimer', `${startText}${minutes} min`);
        this.resetSearchVehicles(kind);
        this._startSearch(kind);
      }, minutes * MINUTE);
    return true;
  },

  stopSearchVehicleDataTimer(kind?: string): true {
    const { timer, stopText } = searchOf(kind);
    if (this[timer]) {
      this[timer].cancel();
      this[timer] = undefined;
      this._logSearch('_stopSearchVehicleDataTimer', stopText);
    }
    return true;
  },

  /**
   * Ends a search and shows the complete list again. The end of a search for trailers also ends the search for
   * vehicles.
   */
  resetSearchVehicles(kind?: string): true {
    if (isTrailer(kind)) {
      this.setTrailerForListView();
      this.trailerSearchOn(false);
      this.stopSearchVehicleDataTimer('TRAILER');
    }
    if (['bt', 'both'].includes(this.typeOfRadiusSearch())) this.baseVm.periphery.stopBluetoothDeviceSearch();
    // After a search for trailers, the vehicle that the driver has selected stays selected.
    this.setVehicleForListView(isTrailer(kind));
    this.typeOfRadiusSearch('');
    return this.stopSearchVehicleDataTimer();
  },

  _logSearch(functionName: string, text: string): void {
    this.reporting.report(
      ReportingLevel.NORMAL,
      ['registration'],
      'viewmodel/registrationVm',
      functionName,
      text,
    );
  },
} satisfies ThisType<RegistrationVm>;

import { moment } from '../../core/date';
import { writtenValue } from '../../core/defineProps';
import { ignoreError } from '../../core/ignoreError';
import { waitAtMost } from '../../core/waitAtMost';
import { Address } from '../../model/data/address';
import { GeoPosition } from '../../model/data/geoPosition';
import type { Image } from '../../model/data/image';
import { LoadingUnit, LoadingUnitMeta } from '../../model/data/loadingUnit';
import type { Registration } from '../../model/data/registrationRecord';
import type { LoadingUnitVm } from '../loadingUnitVm';
import { endProgress } from '../tracked/itemStatuses';
import { fillOrigin } from '../tracked/origin';

/** The longest wait for the name of a place, in milliseconds. */
const PLACE_SEARCH_TIMEOUT = 3000;

/** An entry of the master data that was chosen on a screen, or its id. */
type Chosen = { id?: string } | string | null | undefined;

const idOf = (entry: Chosen): string => (typeof entry === 'string' ? entry : entry?.id) || '';

const isSomewhere = (position?: GeoPosition | null): boolean =>
  !!position?.coord.latitude && !!position.coord.longitude;

/** Returns copies of the images with a common series id. */
function makeSeries(images: readonly Image[] | null | undefined, newId: string): Image[] {
  const seriesId = images?.[0]?.seriesId || newId;
  return (images ?? []).map((image) => Object.assign(image.clone(), { seriesId }));
}

/** Stores, sends and deletes entries of the driver about units. */
export const saving = {
  async saveTruckData(
    equipmentId: string,
    truckType?: Chosen,
    position?: Chosen,
    action?: Chosen,
    status?: { code?: string } | null,
    remark = '',
    parkingPosition = '',
    addInfo?: Chosen,
    images?: readonly Image[] | null,
    resetKeyValuePairs = false,
  ): Promise<void> {
    const set = this.data();
    const newId = this.model.generateUniqueId();
    const unit =
      set.findByEquipmentId(equipmentId, this.checkpoint) ??
      Object.assign(new LoadingUnit(), { meta: new LoadingUnitMeta() });
    const isNews = !!action || (!!status && (status.code ?? '') !== unit.currentStatus);
    if (truckType) unit.truckType = idOf(truckType);
    if (status) unit.currentStatus = status.code ?? '';
    if (position) unit.swapBodyPosition = idOf(position);
    if (addInfo) unit.infoText = idOf(addInfo);
    if (action) unit.action = idOf(action);
    Object.assign(unit, {
      equipmentId,
      addrId: this.parentAddressId,
      remark,
      parkingPosition,
      sealList: [],
      equipmentList: [],
      taskIdsPro: [...set.proTaskIds()],
      taskIdsJob: [...set.jobTaskIds()],
      checkpoint: this.checkpoint,
      resetKeyValuePairs,
      images: makeSeries(images, newId),
    });
    this._getOriginForNewLoadingUnit(unit.origin);
    if (isNews || !writtenValue(unit, 'dateTime')?.isValid()) unit.dateTime = moment();
    if (isNews || !isSomewhere(unit.geoPos)) {
      unit.geoPos = this.geoModule.currentPosition() ?? new GeoPosition();
      // An address without an id only contains the name of the former place, so it is removed.
      if (unit.addr && !unit.addr.id) Object.assign(unit, { addr: null, locationName: '' });
    }
    if (this.fullAddress) unit.addr = this.fullAddress;
    const { geoPos } = unit;
    const search = this.fullAddress ? '' : this._findPlace(geoPos);
    unit.currentStatusValidTimeCountdown = this.getCurrentStatusValidTimeCountDownString(
      unit,
      this.checkpointSettings.timerFormat ?? '',
    );
    this.data().addLoadingUnit(unit, this.checkpoint);
    // If an update is running, its answer must not replace this entry, because the back-end does not know the entry
    // yet. The next update sends the entry before it asks for changes.
    unit.meta?.wasInProgressDuringUpdate(true);
    this.setActiveEntry(unit);
    this.sortLoadingUnits();
    await this.model.saveLoadingUnit(unit, false);
    const name1 = await search;
    // While the name was requested, the unit may have been deleted, read again, or entered at another place.
    if (!name1 || unit.geoPos !== geoPos || !this.data().loadingUnits().includes(unit)) return;
    unit.addr = Object.assign(new Address(), { geoPosition: geoPos, name1 });
    this.setLocationName(unit);
    await this.model.saveLoadingUnitAddress(unit);
  },

  /**
   * Returns the name of a place, or an empty text if it is not found in time. The driver's entry does not depend on it.
   */
  async _findPlace(position: GeoPosition): Promise<string> {
    if (!isSomewhere(position)) return '';
    try {
      return await waitAtMost(PLACE_SEARCH_TIMEOUT, this.getLocationNameByGeoPos(position), '');
    } catch (error) {
      ignoreError(error);
      return '';
    }
  },

  _getOriginForNewLoadingUnit(origin: Registration): boolean {
    return fillOrigin(origin, this.baseVm.registration);
  },

  async sendUnsentLoadingUnits(): Promise<void> {
    await this.model.sendUnsentLoadingUnits();
    const describe = ({ equipmentId }: LoadingUnit) => `loadingUnit in progress: ${equipmentId}`;
    endProgress(this.data().loadingUnits(), this.reporting, 'sendUnsentLoadingUnits', describe);
  },

  /** Deletes the active unit unless another one is given. */
  async deleteSingleLoadingUnit(given?: LoadingUnit): Promise<void> {
    const unit = given ?? this.activeData();
    if (!unit) return;
    const { checkpoint, addrId, equipmentId } = unit;
    await this.model.deleteLoadingUnits(checkpoint, addrId, unit);
    const { loadingUnits } = this.data();
    const shown = loadingUnits().find(
      (other) =>
        other.equipmentId === equipmentId && other.addrId === addrId && other.checkpoint === checkpoint,
    );
    if (shown) loadingUnits.remove(shown);
  },

  /** Deletes the units that match all given arguments. Entries of the driver are put into the queue before. */
  async deleteLoadingUnitsForProcess(
    checkpoint?: string,
    addressId?: string,
    unit?: LoadingUnit,
  ): Promise<void> {
    await this.model.sendUnsentLoadingUnits();
    await this.model.deleteLoadingUnits(checkpoint, addressId, unit);
    this.data().loadingUnits([]);
  },

  deleteAllLoadingUnits(): Promise<void> {
    return this.deleteLoadingUnitsForProcess();
  },

  /** Returns an expression that determines what a workflow has to delete. */
  checkDeleteData(): string | undefined {
    return this.checkpointSettings.deleteDataAfterProcess;
  },
} satisfies ThisType<LoadingUnitVm>;

import type { DateTime } from '../../core/date';
import { WebServiceError } from '../../core/errors';
import type { OneOrMore } from '../../core/oneOrMore';
import type { Address } from '../../model/data/address';
import type { GeoPosition } from '../../model/data/geoPosition';
import type { LoadingUnit } from '../../model/data/loadingUnit';
import type { LoadingUnitVm } from '../loadingUnitVm';
import { countStatuses } from '../tracked/itemStatuses';
import { formatCountdown, getTimeSinceStatus } from '../tracked/times';

const getFullName = ({ name1, name2, name3 }: Address): string => [name1, name2, name3].join(' ');

/** Texts that pages show for a unit: its place, its owner, and the time since its status. */
export const display = {
  setLocationName(unit: LoadingUnit): string {
    if (!unit.addr) return '';
    unit.locationName = getFullName(unit.addr);
    return unit.locationName;
  },

  setOwnerName(unit: LoadingUnit): string {
    if (!unit.owner?.addr) return '';
    unit.ownerName = getFullName(unit.owner.addr);
    return unit.ownerName;
  },

  /**
   * Returns the name of the place at a position. Returns an empty text if the place has no name, or if the back-end
   * cannot be asked.
   */
  async getLocationNameByGeoPos(position?: GeoPosition | null): Promise<string> {
    if (!position) return '';
    try {
      const [place] = await this.model.getGeoFencesByGeoCoordinate(position);
      return place?.name ?? '';
    } catch (error) {
      if (error instanceof WebServiceError) return '';
      throw error;
    }
  },

  countLoadingUnitStatus(values?: OneOrMore<string>): number {
    return countStatuses(this.data().loadingUnits(), values);
  },

  getCountDownString(time: DateTime, format: string): string {
    return formatCountdown(time, this.baseVm.currentDateTime(), format);
  },

  getStatusTimeDiff(unit?: LoadingUnit | null, timeUnit: 'minutes' | 'hours' | 'days' = 'minutes'): number {
    return getTimeSinceStatus(unit, timeUnit, true);
  },

  getKeyValuePairByKey(unit: LoadingUnit, key: string, fromAddInfo = false) {
    return (fromAddInfo ? unit.addInfoKeyValuePairs : unit.keyValuePairs)?.[key]?.value;
  },
} satisfies ThisType<LoadingUnitVm>;

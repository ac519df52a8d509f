import { Address } from '../../model/data/address';
import type { GroupageSet } from '../../model/data/groupage/groupageSet';
import { PositionInfo } from '../../model/data/positionInfo';
import type { Unit } from '../../model/data/task/unit';
import type { GroupageVm } from '../groupageVm';

type Groupage = Parameters<GroupageVm['groupageWs']['mapGroupageData']>[0];

/** A storage point, as the back-end sends it. */
interface HostStoragePoint {
  No?: unknown;
  Id?: unknown;
  VideoZone?: unknown;
  Description?: unknown;
}

/** Creates records for new data of the driver and from answers of the back-end. */
export const newRecords = {
  /** Returns an address at the present position of the device. */
  createNewAddress(name: string): Address {
    const address = new Address();
    Object.assign(address, { name1: name, valid: true, matchcode: this.model.generateUniqueId() });
    const coord = this.geoModule.currentPosition()?.coord;
    if (coord) Object.assign(address, { latitude: coord.latitude, longitude: coord.longitude });
    return address;
  },

  createNewPositionInfo(
    id: string,
    content: string,
    signum: string,
    numberOfTransportUnits: number,
    packagingType: string,
    numberOfPackaging: number,
  ): PositionInfo {
    const values = { id, content, signum, numberOfTransportUnits, packagingType, numberOfPackaging };
    return Object.assign(new PositionInfo(), values);
  },

  /** Returns the line item of the consignment to which the package belongs. */
  getPositionInfoFromUnit({ target, job }: Unit): PositionInfo | undefined {
    const { positionInfoId } = target;
    return positionInfoId ? job()[0]?.target.positionInfo.find(({ id }) => id === positionInfoId) : undefined;
  },

  mapStoragePointObject({ No, Id, VideoZone, Description }: HostStoragePoint) {
    return {
      no: No,
      id: Id ?? undefined,
      videozone: VideoZone ?? undefined,
      description: Description ?? undefined,
    };
  },

  createRepOrderGroupageData({ GroupageServiceData }: { GroupageServiceData?: unknown }): GroupageSet {
    return this.groupageWs.mapGroupageData(GroupageServiceData as Groupage, { notExtended: true });
  },
} satisfies ThisType<GroupageVm>;

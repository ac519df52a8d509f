import { Address } from '../../model/data/address';
import type { GroupageSet } from '../../model/data/groupage/groupageSet';
import { PositionInfo } from '../../model/data/positionInfo';
import type { Unit } from '../../model/data/task/unit';
import type { GroupageVm } from '../groupageVm';

type Groupage = Parameters<GroupageVm['groupageWs']['mapGroupageData']>[0];

/** Where goods are put, as the back-end has it. */
interface HostStoragePoint {
  No?: unknown;
  Id?: unknown;
  VideoZone?: unknown;
  Description?: unknown;
}

/** Records for what the driver adds, and for what comes with other data. */
export const newRecords = {
  /** Where the device is now. */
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

  /** The line item of the consignment that the package belongs to. */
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

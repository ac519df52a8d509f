import type { DeviceInfo, MdmDeviceInfo } from '../../platform/plugins';

export interface DeviceIds {
  typeId: number;
  manufacturerId: number;
  uniqueDeviceId: string;
  serialNumber: string;
}

/**
 * Returns the ids of the device. Ids from the agent take precedence over ids that the device itself reports.
 *
 * @param manualId the id from a login, which takes precedence over all others
 */
export function findDeviceIds(device: DeviceInfo, agent: MdmDeviceInfo, manualId: string): DeviceIds {
  return {
    typeId: agent.typeId > 0 ? agent.typeId : (device.typeId ?? -1),
    manufacturerId: agent.manufacturerId > 0 ? agent.manufacturerId : (device.manufacturerId ?? -1),
    uniqueDeviceId:
      manualId ||
      agent.uniqueDeviceNo ||
      device.uniqueDeviceNo ||
      device.alternativeUniqueDeviceNo ||
      '<unique ID not available>',
    serialNumber: agent.serialNo || device.serialNo || '',
  };
}

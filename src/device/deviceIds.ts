import type { DeviceInfo, MdmDeviceInfo } from '../../platform/plugins';

export interface DeviceIds {
  typeId: number;
  manufacturerId: number;
  uniqueDeviceId: string;
  serialNumber: string;
}

/**
 * What the agent that manages the device knows goes before what the device tells itself.
 *
 * @param manualId the id that a login gave; it goes before all others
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

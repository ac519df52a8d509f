import type { FoundDevice } from '../../device/bluetooth/transition';
import type { MasterDataEntry } from '../../masterData/mdArrayManager';
import { readPlate } from '../periphery/deviceName';

/**
 * Returns the list, completed by the vehicles whose boxes were found. Their entries have the name and the address of
 * the box, because the vehicle is then registered by its box. The order of the list stays the same, and the entries of
 * the master data are not changed.
 *
 * @param vehicles all vehicles that the back-end knows
 */
export function addNearbyBoxes(
  list: readonly MasterDataEntry[],
  found: readonly FoundDevice[],
  vehicles: readonly MasterDataEntry[],
): MasterDataEntry[] {
  const result = [...list];
  for (const { address, name } of found) {
    const plate = readPlate(name);
    if (!plate) continue;
    const vehicle = vehicles.find(({ RegistrationNo }) => RegistrationNo === plate);
    const entry = { No: plate, RegistrationNo: plate, ...vehicle, address, name };
    const index = result.findIndex((known) =>
      vehicle ? known.RegistrationNo === plate : known.name === name,
    );
    if (index < 0) result.push(entry);
    else if (result[index]!.address !== address) result[index] = entry;
  }
  return result;
}

import type { FoundDevice } from '../../device/bluetooth/turn';
import type { MasterDataEntry } from '../../masterData/mdArrayManager';
import { readPlate } from '../periphery/deviceName';

/**
 * The list of vehicles with those whose boxes are around. Their entries name the box, by which the vehicle is registered
 * then. What the list has stays where it is, and the entries of the master data stay as they are.
 *
 * @param vehicles all that the back-end knows
 */
export function addBoxesAround(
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

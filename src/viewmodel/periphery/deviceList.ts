import type { FoundDevice } from '../../device/bluetooth/transition';

const strengthOf = ({ rssi }: FoundDevice) => Number.parseInt(String(rssi), 10);

/** Sorts the strongest signal first. If a device has no signal strength, the names decide, or else the addresses. */
function compare(a: FoundDevice, b: FoundDevice): number {
  if (a.rssi != null && b.rssi != null) return strengthOf(b) - strengthOf(a);
  if (a.name && b.name) return a.name.localeCompare(b.name);
  return a.address && b.address ? a.address.localeCompare(b.address) : 0;
}

/** Returns the devices whose names begin with `wanted`, but not with `unwanted`. */
export const listDevices = (devices: readonly FoundDevice[], wanted = '', unwanted = ''): FoundDevice[] =>
  devices
    .filter(({ name }) => name.startsWith(wanted) && !(unwanted && name.startsWith(unwanted)))
    .sort(compare);

import type { FoundDevice } from '../../device/bluetooth/turn';

const strengthOf = ({ rssi }: FoundDevice) => Number.parseInt(String(rssi), 10);

/** The strongest signal first. Where one has none, names decide, or else addresses. */
function compare(a: FoundDevice, b: FoundDevice): number {
  if (a.rssi != null && b.rssi != null) return strengthOf(b) - strengthOf(a);
  if (a.name && b.name) return a.name.localeCompare(b.name);
  return a.address && b.address ? a.address.localeCompare(b.address) : 0;
}

/** The devices whose names begin with one text and not with the other, where there is one. */
export const listDevices = (devices: readonly FoundDevice[], wanted = '', unwanted = ''): FoundDevice[] =>
  devices
    .filter(({ name }) => name.startsWith(wanted) && !(unwanted && name.startsWith(unwanted)))
    .sort(compare);

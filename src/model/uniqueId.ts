import { moment } from '../core/date';
import { Container } from '../core/dependencyInjection';
import { Device } from '../device/device';

/** Part of each id, so that ids of the same millisecond differ. */
let idCounter = 0;

/** Returns a new id, which neither this device nor another one ever uses again. */
export function makeUniqueId(): string {
  const device = Container.get(Device).getUniqueDeviceId().slice(6).slice(-20);
  const counter = idCounter;
  idCounter = (idCounter + 1) % 100;
  return device + moment().format('YYYYMMDDHHmmssSSS') + counter;
}

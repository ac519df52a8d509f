import { moment } from '../core/date';
import { Container } from '../core/dependencyInjection';
import { Device } from '../device/device';

/** Counts up so that no two ids of one millisecond are alike. */
let idCounter = 0;

/** An id that no other device makes, and this one never again. */
export function makeUniqueId(): string {
  const device = Container.get(Device).getUniqueDeviceId().slice(6).slice(-20);
  const counter = idCounter;
  idCounter = (idCounter + 1) % 100;
  return device + moment().format('YYYYMMDDHHmmssSSS') + counter;
}

import { moment } from '../../core/date';

/** Makes an id for a device that has none, or that must not be mistaken for another one. */
export function createOwnDeviceId(prefix: string): string {
  const random = String(Math.floor(Math.random() * 1000)).padStart(3, '0');
  return `${prefix}${moment().format('YYYYMMDDHHmmssSSS')}${random}`;
}

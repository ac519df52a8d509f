import { moment } from '../../core/date';

/**
 * Makes up an id for a device that has none, or for the preview of the settings, which must not be mistaken for a real
 * device.
 */
export function makeDeviceId(prefix: string): string {
  const random = String(Math.floor(Math.random() * 1000)).padStart(3, '0');
  return `${prefix}${moment().format('YYYYMMDDHHmmssSSS')}${random}`;
}

/*
 * Checks that `followTimeZone` changes how a date is formatted even if the date was created before
 * the zone was reported.
 */
import { expect, test } from 'vitest';
import { LanguageModule } from '../contracts/languageModule';
import { moment } from '../core/date';
import { Container } from '../core/dependencyInjection';
import { TypedEventEmitter } from '../core/events';
import { Device } from '../device/device';
import { followTimeZone } from './followTimeZone';

test('dates are shown in the time zone of the device, except for dates in UTC', () => {
  const zones = new TypedEventEmitter<string>();
  // Only the event of the device is replaced, so that the test can report a zone itself.
  Object.assign(Container.get(Device), { onTimeZoneChanged: zones.event });
  Container.provide(LanguageModule, () => ({ addListener: () => undefined }) as unknown as LanguageModule);
  followTimeZone();
  const earlier = moment('2026-01-15T12:00:00Z');

  zones.emit('Europe/Helsinki');
  const format = 'DD.MM. HH:mm Z';
  expect(earlier.format(format)).toBe('15.01. 14:00 +02:00');
  // Helsinki is two hours ahead of UTC in January, so 12:00 becomes 14:00, even for a clone with
  // another zone.
  expect(earlier.clone().tz('America/Lima').format(format)).toBe('15.01. 14:00 +02:00');
  expect(earlier.clone().utc().format(format)).toBe('15.01. 12:00 +00:00');
  expect(moment.utc('2026-01-15T12:00:00Z').format(format)).toBe('15.01. 12:00 +00:00');
});

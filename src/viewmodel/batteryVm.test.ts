/*
 * Feeds battery states to the view model and compares the resulting texts, first for whole states
 * and then at the limits of the charge levels.
 */
import { expect, test } from 'vitest';
import type { BatteryState } from '../../platform/plugins';
import { BatteryVm } from './batteryVm';

const charged: BatteryState = {
  present: true,
  level: 80,
  status: 'charging',
  plugged: 'usb',
  health: 'over-voltage',
  temperature: 21,
  voltage: 4,
};

test('pages show the battery in words, but no temperature and voltage without one', () => {
  const battery = new BatteryVm({ subscriptions: [] });
  const texts = () => [
    battery.level(),
    battery.stateText(),
    battery.healthText(),
    battery.temperatureText(),
    battery.voltageText(),
  ];
  // Nothing has been pushed yet, so these texts come from the state that the constructor reads.
  expect(texts()).toEqual(['empty', 'unknown', 'unknown', '', '']);
  battery.onBatteryStateChanged(charged);
  expect(texts()).toEqual(['full', 'usb_charging', 'overvoltage', '21', '4']);
  // Temperature and voltage are still 21 and 4 here, but `present: false` blanks them.
  battery.onBatteryStateChanged({ ...charged, plugged: 'unknown', health: 'good', present: false });
  expect(texts()).toEqual(['full', 'charging', 'good', '', '']);
});

// Both sides of each limit are covered, and 101 counts as out of range.
test.each([
  [101, 'empty'],
  [50, 'full'],
  [49, 'half'],
  [21, 'half'],
  [20, 'empty'],
])('a charge of %d per cent is "%s"', (level, text) => {
  const battery = new BatteryVm({ subscriptions: [] });
  battery.onBatteryStateChanged({ ...charged, level });
  expect(battery.level()).toBe(text);
});

/*
 * Checks that a listener hears of a transponder once per change, with the data read at the start
 * counting as the first change.
 */
import { expect, test, vi } from 'vitest';
import { createTestPlatform } from '../../platform/testing/plugins';
import { Transponder } from './transponder';

test('listeners are called when the transponder is another one', async () => {
  const info = {
    deviceName: 'usb1',
    vendorId: 1,
    productId: 2,
    manufacturerName: 'M',
    productName: 'P',
    serialNumber: '1',
  };
  const { platform, plugins } = createTestPlatform({ Transponder: { getInfo: info } });
  const transponder = new Transponder();
  const onChange = vi.fn(() => transponder.getInfo().serialNumber);
  transponder.onInfoChanged(onChange);
  await transponder.initialize(platform._transponder);
  // The read at the start has already delivered "1", so the events "1", "2", "2" add just one
  // call, for the first "2".
  for (const serialNumber of ['1', '2', '2']) plugins.Transponder.emit('info', { ...info, serialNumber });
  expect(onChange.mock.results.map(({ value }) => value)).toEqual(['1', '2']);
});

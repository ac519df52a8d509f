// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
import { WebServiceError } from '../../core/errors';
import { modelWith } from '../testing/modelWith';

beforeEach(() => {
  vi.useFakeTimers();
  return () => vi.useRealTimers();
});

/**
 * Must be at least the delay of the lookup in WifiPositions, or connect would disconnect before
 * the lookup runs.
 */
const LOOKUP_TIME = 1000;

test('a device without a position gets the position of its access point from the back-end', async () => {
  const request = {
    httpMethod: 'POST',
    serviceName: 'GeoData/json',
    methodName: 'GetAccessPointGeoPosition',
  };
  // The answers in order: the first request for a fails, the second finds a position, and later
  // ones find none.
  const ask = vi
    .fn()
    .mockRejectedValueOnce(WebServiceError.createAjaxError(request, {}, {}))
    .mockResolvedValueOnce('depot')
    .mockResolvedValue(null);
  const positions: unknown[] = [];
  const model = modelWith({
    mdSettings: { getSettings: () => true },
    webService: { getGeoPositionByAccessPoint: ask },
    geoModule: {
      // Without a position of its own, the device only asks and never reports one.
      currentPosition: () => null,
      putWifiPosition: (position: unknown) => positions.push(position),
    },
  });
  const connect = async (bssid: string) => {
    model.wifiPositions.onWifiConnectionChanged({ state: 'connected', bssid });
    await vi.advanceTimersByTimeAsync(LOOKUP_TIME);
    // Some connections do not report their access point for a moment.
    model.wifiPositions.onWifiConnectionChanged({ state: 'connected', bssid: '' });
    model.wifiPositions.onWifiConnectionChanged({ state: 'disconnected', bssid: '' });
    // Empties the list, so each expectation sees only the positions of its own connection. The
    // last null comes from disconnecting.
    return positions.splice(0);
  };

  expect(await connect('a'), 'no network yet').toEqual([null, null]);
  expect(await connect('a')).toEqual(['depot', null]);
  expect(await connect('a'), 'known by now').toEqual(['depot', null]);
  expect(await connect('b'), 'nobody knows it').toEqual([null, null]);
  await connect('b');
  // Twice for a, whose failed lookup was not remembered, and once for b, whose null answer was.
  expect(ask).toHaveBeenCalledTimes(3);
});

/*
 * Checks which addresses `fixConnection` uses while it requests the settings, and that the stored
 * ones are back after the request has failed.
 */
import { expect, test, vi } from 'vitest';
import { Container } from '../core/dependencyInjection';
import { MdSettings } from '../masterData/mdSettings';
import { fixConnection } from './fixConnection';

test('the configuration is fetched without the addresses for single networks, which are restored afterwards', async () => {
  const settings = Container.get(MdSettings);
  const stored = {
    core: {
      backendCommunication: { backendUrl: 'https://a', requestTimeout: 7, wifi: { backendUrl: 'https://b' } },
    },
  };
  // Lets a revert lead back to the stored values of this test.
  vi.spyOn(settings, 'revertTemporarySettings').mockImplementation(() =>
    settings.setTemporarySettings(stored),
  );
  settings.revertTemporarySettings();
  const read = () => {
    const { backendUrl, requestTimeout, wifi } = settings.getSettings('core.backendCommunication');
    return [backendUrl, requestTimeout, wifi.backendUrl];
  };
  const asked: unknown[] = [];
  // Notes the settings at the moment of the request, then fails, so that the restoring is tested
  // in the error case.
  vi.spyOn(settings, 'requestSettings').mockImplementation(async () => {
    asked.push(read());
    throw new Error('no network');
  });
  // Without an address the general one stays; a given address replaces it for the request. The
  // timeout of 7 shows that other settings are kept.
  for (const url of [undefined, 'https://c']) await expect(fixConnection(url)).rejects.toThrow('no network');
  expect(asked).toEqual([
    ['https://a', 7, ''],
    ['https://c', 7, ''],
  ]);
  expect(read()).toEqual(['https://a', 7, 'https://b']);
});

import { expect, test, vi } from 'vitest';
import { createTestPlatform } from '../../platform/testing/plugins';
import { NFC } from './nfc';

test('the caller that switched the reader on gets everything that is read until it is off', async () => {
  const { platform, plugins } = createTestPlatform({ Nfc: {} });
  const nfc = new NFC();
  nfc.initialize(platform.nfc);
  expect(plugins.Nfc.calls.map(({ operation }) => operation)).toEqual(['disableReader', 'disableHCE']);

  const card = { type: 'tag', id: '04A1', data: null };
  const [onRead, onLateRead] = [vi.fn(), vi.fn()];
  await nfc.enableReader({ type: 'tag' }, onRead);
  plugins.Nfc.emit('read', card);
  nfc.disableReader();
  plugins.Nfc.emit('read', card);
  expect(onRead.mock.calls).toEqual([[card]]);

  plugins.Nfc.answers.enableReader = () => {
    throw { message: 'switched off' };
  };
  await expect(nfc.enableReader({ type: 'tag' }, onLateRead)).rejects.toThrow('switched off');
  plugins.Nfc.emit('read', card);
  expect(onLateRead).not.toHaveBeenCalled();
});

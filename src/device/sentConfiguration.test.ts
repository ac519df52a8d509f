/*
 * Runs SentConfiguration with fake senders to check when a configuration is sent, skipped or sent
 * again.
 */
import { expect, test, vi } from 'vitest';
import { PromiseHolder } from '../core/promiseHolder';
import { SentConfiguration } from './sentConfiguration';

test('only changed configurations are sent, and one that failed is sent again', async () => {
  const sent = new SentConfiguration();
  const send = vi.fn(async (_: object) => {});
  await sent.sendIfChanged({ quality: 70 }, send);
  expect(sent.sendIfChanged({ quality: 70 }, send)).toBeUndefined();
  // The rejection holds for one call, so the next sending of quality 80 succeeds and the call list
  // shows it twice.
  send.mockRejectedValueOnce('busy');
  await expect(sent.sendIfChanged({ quality: 80 }, send)).rejects.toBe('busy');
  await sent.sendIfChanged({ quality: 80 }, send);
  expect(send.mock.calls).toEqual([[{ quality: 70 }], [{ quality: 80 }], [{ quality: 80 }]]);
});

test('a late failure does not affect a newer configuration', async () => {
  const sent = new SentConfiguration();
  const first = new PromiseHolder();
  const failing = sent.sendIfChanged('old', () => first.promise);
  await sent.sendIfChanged('new', async () => {});
  // The remembered text is now that of 'new'. If this rejection cleared it, the last call would
  // return a promise instead of undefined.
  first.reject('busy');
  await expect(failing).rejects.toBe('busy');
  expect(sent.sendIfChanged('new', async () => {})).toBeUndefined();
});

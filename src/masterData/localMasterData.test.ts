// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { moment } from '../core/date';
import { localMasterData } from './localMasterData';

const save = (active: 0 | 1, mdType: string, content: unknown) =>
  localMasterData.saveMasterData('2.1', 'A', content, null, moment('2024-01-01T10:00:00Z'), active, mdType);

test('local storage keeps the active version of each type', async () => {
  // Neither record may turn up below: the first is not valid JSON, and the key of the second lacks
  // the colon of the prefix, although its type would match "translation.%".
  localStorage.setItem('md:broken', '{');
  localStorage.setItem('mdBranding', '{"mdType":"translation.xx","active":1,"content":1}');
  await save(1, 'translation.de', { yes: 'Ja' });
  await save(1, 'translation.fr', { yes: 'Oui' });
  // An inactive version is not stored, so it must not replace "Ja" under the same key.
  await save(0, 'translation.de', { yes: 'Jawohl' });
  await save(1, 'vehicle', []);

  const [german] = await localMasterData.loadMasterData({ mdType: 'translation.de', softwareVersion: '2.1' });
  expect(german.content).toEqual({ yes: 'Ja' });
  expect(german.activationDate?.toISOString()).toBe('2024-01-01T10:00:00.000Z');
  // The vehicle record was saved for software version 2.1, and versions are compared exactly.
  expect(await localMasterData.loadMasterData({ mdType: 'vehicle', softwareVersion: '2.2' })).toEqual([]);

  const listed = await localMasterData.loadMasterData({ active: 1, mdType: 'translation.%' }, true);
  expect(listed.map(({ mdType }) => mdType).sort()).toEqual(['translation.de', 'translation.fr']);
  expect(listed[0]).not.toHaveProperty('content');
});

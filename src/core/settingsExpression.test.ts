import { expect, test } from 'vitest';
import { Reporting } from '../device/reporting';
import { Container } from './dependencyInjection';
import { evaluateSetting } from './settingsExpression';

const reader = { tags: 'application', module: 'viewmodel/paymentVm', functionName: 'getRecTypes' };

test('a failing expression is logged with the name of its setting and gives the fallback', async () => {
  expect(evaluateSetting('self.a', { self: { a: 1 } }, reader, 'none')).toBe(1);
  expect(evaluateSetting('self.a.b.c', { self: {} }, { ...reader, setting: 'recType' }, 'none')).toBe('none');
  expect(evaluateSetting('a b', {}, reader)).toBeUndefined();
  const records = await Container.get(Reporting).getReportEntries();
  expect(records.map(({ level, text }) => [level, text])).toEqual([
    [8, expect.stringMatching(/^recType Syntax: .*undefined/)],
    [8, expect.stringMatching(/^Syntax: ./)],
  ]);
});

/*
 * Evaluates one working and three failing expressions, then reads the log to check what each
 * failure has left there. The working one adds no record, so four calls give three.
 */
import { expect, test } from 'vitest';
import { Reporting } from '../device/reporting';
import { Container } from './dependencyInjection';
import { evaluateSetting } from './settingsExpression';

const reader = { tags: 'application', module: 'viewmodel/paymentVm', functionName: 'getRecTypes' };

test('a failing expression is logged with the name of its setting and returns the fallback', async () => {
  expect(evaluateSetting('self.a', { self: { a: 1 } }, reader, 'none')).toBe(1);
  // `self.b` is undefined, so reading `c` from it throws. The setting's name comes before "Syntax:
  // " in the logged text.
  expect(evaluateSetting('self.a.b.c', { self: {} }, { ...reader, setting: 'recType' }, 'none')).toBe('none');
  expect(evaluateSetting('a b', {}, reader)).toBeUndefined();
  // Only this call asks for the stack, so the values of the other two records stay an empty list.
  expect(evaluateSetting('a', {}, { ...reader, withStack: true })).toBeUndefined();
  const records = await Container.get(Reporting).getReportEntries();
  expect(records.map(({ level, text, values }) => [level, text, values])).toEqual([
    [8, expect.stringMatching(/^recType Syntax: .*undefined/), '[]'],
    [8, expect.stringMatching(/^Syntax: ./), '[]'],
    [8, 'Syntax: a is not defined', expect.stringMatching(/"message","a is not defined".*"stack","/)],
  ]);
});

import { expect, test } from 'vitest';
import { findNewerSyntax } from './syntaxCheck.mjs';

test.each([
  ['(async () => { const { a } = await f(); return a ** 2; })();', undefined],
  ['x = RegExp("(\\\\d+)/", "gu")', undefined],
  ['x = new RegExp("//.*\\n|\\\\/")', undefined],
  ['x = { ...y }', 'Unexpected token'],
  ['x = y?.z', 'Unexpected token'],
  ['x = /(?<year>\\d+)/', 'Invalid regular expression'],
  // What the bundler makes of such a literal.
  ['f(() => RegExp("(?<=a)b"))', 'regular expression /(?<=a)b/'],
  ['x = new RegExp(`a.b`, `s`)', 'regular expression /a.b/s'],
])('%s', (code, fault) => {
  if (fault) expect(findNewerSyntax(code)).toContain(fault);
  else expect(findNewerSyntax(code)).toBeUndefined();
});

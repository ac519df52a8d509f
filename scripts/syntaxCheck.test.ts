/*
 * Feeds short scripts and styles to the two finders, and expects either the first part that is too
 * new or undefined.
 */
import { expect, test } from 'vitest';
import { findNewerStyles, findNewerSyntax } from './syntaxCheck.mjs';

test.each([
  ['(async () => { const { a } = await f(); return a ** 2; })();', undefined],
  ['x = RegExp("(\\\\d+)/", "gu")', undefined],
  ['x = new RegExp("//.*\\n|\\\\/")', undefined],
  ['x = { ...y }', 'Unexpected token'],
  ['x = y?.z', 'Unexpected token'],
  ['x = /(?<year>\\d+)/', 'Invalid regular expression'],
  // The bundler turns such a literal into this call.
  ['f(() => RegExp("(?<=a)b"))', 'regular expression /(?<=a)b/'],
  ['x = new RegExp(`a.b`, `s`)', 'regular expression /a.b/s'],
])('%s', (code, fault) => {
  // Only a part of the message is compared, because the finder adds the code near the fault.
  if (fault) expect(findNewerSyntax(code)).toContain(fault);
  else expect(findNewerSyntax(code)).toBeUndefined();
});

test('styles that the oldest web view would ignore are found', () => {
  const faults = {
    'a{color:red;display:grid}': 'display:grid',
    'a{display:flex;gap:4px}': 'gap:4px',
    '.b{width:min(50%,20px)}': 'width:min(50%,20px)',
    '.b{height:100dvh}': 'height:100dvh',
    'a{color:red}.b:focus-visible{color:red}': '.b:focus-visible',
  };
  expect(Object.keys(faults).map(findNewerStyles)).toEqual(Object.values(faults));
  // Looks like newer styles but is none: a class named "gap", `min-width`, a class "is" within
  // `:not`, and an address whose content is removed before the search.
  const known =
    '.gap{min-width:1px;background:url("x.svg?display:grid;max(1)")}.b:not(.is)::before{margin:0}';
  expect(findNewerStyles(known)).toBeUndefined();
});

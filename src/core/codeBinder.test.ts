/*
 * Checks how expression texts become functions, through the standalone functions and through one
 * `CodeBinder` that the tests share. Each binding brings its own context and scope.
 */
import { expect, test } from 'vitest';
import { CodeBinder, compileExpression, evaluateExpression } from './codeBinder';

const binder = new CodeBinder();

test('an expression reads its context again at each call', () => {
  const registration = { tourNo: 'T1', branch: 'B' };
  const addressee = binder.createBinding("{'tourNo': tourNo, 'branch': branch}", registration);
  expect(addressee()).toEqual({ tourNo: 'T1', branch: 'B' });
  registration.tourNo = 'T2';
  // `with` looks up `tourNo` in the live object at each call. Copying the members when binding
  // would still give 'T1'.
  expect(addressee().tourNo).toBe('T2');
});

test('parameters hide scope members, these hide context members, these hide globals', () => {
  // The member `scope` is a trap: if the generated code named its scope objects instead of using
  // `this[1]`, `b` would be 'wrong'.
  const context = { a: 'context', b: 'context', c: 'context', scope: { b: 'wrong' }, isNaN: 'context' };
  const evaluate = binder.createBinding('[a, b, c, isNaN, typeof parseInt]', context, { a: 0, b: 'scope' }, [
    'a',
  ]);
  expect(evaluate('parameter')).toEqual(['parameter', 'scope', 'context', 'context', 'function']);
});

test('statements are executed and return nothing', () => {
  const scope = { item: { count: 1 } };
  // With `true`, the body would start with `return item.count = 5;`, so `done` would never be set.
  const run = binder.createBinding('item.count = 5; item.done = true', null, scope, [], false);
  expect(run()).toBeUndefined();
  expect(scope.item).toEqual({ count: 5, done: true });
});

// Without the removal of leading blanks and comments, the second text would return undefined,
// because `return` ends at the line break.
test.each([
  ['1 + 1;', 2],
  ['\n  // the count\n  2', 2],
  ['/* first\n line */\n{ n: 2 }.n // last line', 2],
  ['', undefined],
])('the text %j returns its value', (text, value) => {
  expect(compileExpression(text)()).toBe(value);
  expect(binder.createBinding(text)()).toBe(value);
});

test.each([true, false, 60])('%j instead of a text is the value itself', (value) => {
  expect(compileExpression(value as never)()).toBe(value);
  expect(binder.createBinding(value as never)()).toBe(value);
});

test('an expression can use its inputs by name', () => {
  expect(evaluateExpression('self.no + item', { self: { no: 1 }, item: 2 })).toBe(3);
  // The keys are in another order than in the expression, so 'ba' shows that inputs are matched by
  // name.
  expect(evaluateExpression('self + item', { item: 'a', self: 'b' })).toBe('ba');
});

test('the error for a text that does not compile contains the text', () => {
  expect(() => binder.createBinding('a +')).toThrow(
    /^CodeBinder: Unable to parse binding: \{a \+\}; - Message: "/,
  );
});

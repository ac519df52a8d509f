// @vitest-environment jsdom
import { applyBindingsToNode, observable, options } from 'knockout';
import { beforeEach, expect, test } from 'vitest';
import { showPage } from './testing/testPage';

beforeEach(() => {
  // Otherwise, the error would be thrown later by a timer.
  options.deferUpdates = false;
});

// `beforeEach` turns off deferred updates, so writing to the observable runs the failing binding
// at once and the error reaches `expect`. The quoted function is the accessor's source text.
test('the error of an update names its binding', () => {
  const vehicle = observable<object | null>({ plate: 'A' });
  showPage('<p data-bind="text: vehicle().plate"></p>', { vehicle });
  expect(() => vehicle(null)).toThrow(
    /^Unable to process binding update "text: function\(\)\{return vehicle\(\)\.plate \}"\nMessage: .*null/,
  );
});

test('the error of a binding that is in no markup contains no expression', () => {
  const value = observable<unknown>('A');
  const { find, viewmodel } = showPage('<p></p>');
  // These bindings are passed in directly and the `<p>` has no `data-bind`, so looking up the
  // accessor by element finds nothing and the message falls back to `<unknown>`.
  applyBindingsToNode(find('p'), () => ({ text: (value() as string).trim() }), viewmodel);
  expect(() => value(null)).toThrow('Unable to process binding update "text: <unknown>"\nMessage: ');
});

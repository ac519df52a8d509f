// @vitest-environment jsdom
import { applyBindingsToNode, observable, options } from 'knockout';
import { beforeEach, expect, test } from 'vitest';
import { showPage } from './testing/testPage';

beforeEach(() => {
  // Else the error comes on a timer.
  options.deferUpdates = false;
});

test('the error of an update names its binding', () => {
  const vehicle = observable<object | null>({ plate: 'A' });
  showPage('<p data-bind="text: vehicle().plate"></p>', { vehicle });
  expect(() => vehicle(null)).toThrow(
    /^Unable to process binding update "text: function\(\)\{return vehicle\(\)\.plate \}"\nMessage: .*null/,
  );
});

test('a binding that stands in no markup has no expression to show', () => {
  const value = observable<unknown>('A');
  const { find, viewmodel } = showPage('<p></p>');
  applyBindingsToNode(find('p'), () => ({ text: (value() as string).trim() }), viewmodel);
  expect(() => value(null)).toThrow('Unable to process binding update "text: <unknown>"\nMessage: ');
});

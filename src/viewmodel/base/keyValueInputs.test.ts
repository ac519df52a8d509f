// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { moment } from '../../core/date';
import type { Image } from '../../model/data/image';
import { clearPages, openPage } from '../testing/openPage';

beforeEach(clearPages);
// Only the timer test fakes the clock, but resetting it here also works when that test fails
// halfway.
afterEach(() => void vi.useRealTimers());

/** Opens a page whose view model has the target "trip" with the given values. */
function startPairs(pairs: Record<string, { type: string; value: unknown }> = {}) {
  const { vm } = openPage('');
  // The target has to exist even without values, because writes to an unknown target are dropped.
  vm.initKeyValuePairs([{ target: 'trip', keyValuePairs: pairs }]);
  // Each call makes a new observable, so whatever two calls share must come from the stored pair.
  const edit = (key: string, type: string, options: object = { transformer: type }) =>
    vm.getKeyValuePairObservable('trip', key, type, options);
  return { vm, edit, stored: (key: string) => vm.getKeyValuePairs('trip')[key]?.value };
}

// Texts that cannot be converted, such as 31 February, are stored as undefined but are still
// shown. The expected `dateTime` is computed, because its ISO text depends on the time zone of the
// machine.
test.each([
  ['date', '05.02.2024', '2024-02-05'],
  ['date', '5.2.2024', '2024-02-05'],
  ['date', '31.02.2024', undefined],
  ['time', '14:30', '14:30:00'],
  ['dateTime', '05.02.2024 14:30', moment('2024-02-05T14:30').toISOString()],
  ['duration', '01:05', 'PT1H5M'],
  ['duration', '25:00', 'PT25H'],
  ['duration', 'an hour', undefined],
  ['decimal', '12,5', 12.5],
  ['decimal', '8 412,50', 8412.5],
  ['decimal', '12 or 13', undefined],
  ['decimal', '', undefined],
])('a %s typed as "%s" is stored as %s and stays as it was typed', (type, shown, expected) => {
  const { edit, stored } = startPairs();
  edit('key', type)(shown);
  // The second observable finds the typed text through the pair object, as its transformer and
  // format are the same as when the text was written.
  expect([stored('key'), edit('key', type)()]).toEqual([expected, shown]);
});

// These values were never typed, so the converter formats them. Durations do not wrap at the
// largest unit of the format: 25 hours stay 25, and 1 h 5 min 9 s as "m:ss" is 60 + 5 minutes,
// "65:09".
test.each([
  ['time', '14:30:45', { format: 'HH:mm:ss' }, '14:30:45'],
  ['time', '14:30:75', {}, '14:30'],
  ['date', 'yesterday', {}, ''],
  ['dateTime', '2024-02-05T13:30:00+01:00', {}, moment('2024-02-05T12:30:00Z').format('DD.MM.YYYY HH:mm')],
  ['duration', 'PT25H30M', {}, '25:30'],
  ['duration', 'PT1H5M9S', { format: 'm:ss' }, '65:09'],
])('a stored %s %s is shown with %o as "%s"', (type, value, format, shown) => {
  const { edit } = startPairs({ key: { type, value } });
  expect(edit('key', type, { transformer: type, ...format })()).toBe(shown);
});

test('a value has a type, may begin with a default, and can be hidden from an input until it is written', () => {
  const { vm, edit, stored } = startPairs({ weight: { type: 'text', value: '12 t' } });
  // The stored pair has the type "text", so an input for a decimal reads undefined instead of "12
  // t".
  expect(edit('weight', 'decimal', {})()).toBeUndefined();
  edit('count', 'decimal', { initialValue: 3 });
  // A default is used only while the key has no pair, so this 4 is ignored.
  edit('count', 'decimal', { initialValue: 4 });
  expect(stored('count')).toBe(3);
  // The boolean is a short form of `ignoreCurrentValue`. The first write through this observable
  // switches it off, after which the 5 can be read.
  const fresh = vm.getKeyValuePairObservable('trip', 'count', 'decimal', true);
  expect(fresh()).toBeUndefined();
  fresh(5);
  expect([fresh(), stored('count')]).toEqual([5, 5]);
  // Deleting by key removes the value but leaves the pair with its type. Deleting without a key,
  // as below, removes the whole target.
  vm.deleteKeyValuePairs([{ target: 'trip', key: 'count' }]);
  expect(vm.getAllKeyValuePairs()).toEqual({
    trip: { weight: { type: 'text', value: '12 t' }, count: { type: 'decimal' } },
  });
  vm.initKeyValuePairs([{ target: 'stop', keyValuePairs: {} }], true);
  vm.deleteKeyValuePairs([{ target: 'trip' }]);
  // The target is gone by now, so this write must neither fail nor create it again.
  vm.getKeyValuePairObservable('trip', 'lost', 'text')('nowhere');
  expect(vm.getAllKeyValuePairs()).toEqual({ stop: {} });
});

test('a drawing is stored as a new picture', () => {
  const { edit, stored } = startPairs();
  const drawing = edit('sketch', 'imageList', { transformer: 'imageUri' });
  drawing('data:image/png;base64,AA==');
  const [image] = stored('sketch') as Image[];
  expect([image.content, image.contentType, image.seriesId]).toEqual([
    'data:image/png;base64,AA==',
    'UNSPECIFIED',
    image.id,
  ]);
  // An empty drawing clears the value instead of storing a picture without content.
  drawing('');
  expect(stored('sketch')).toBeUndefined();
});

test('a timer continues from the stored duration, and ends with its module', () => {
  // The clock must be faked before `startTimer`, or the timer would run on real time.
  vi.useFakeTimers();
  const { vm, edit, stored } = startPairs({ waiting: { type: 'duration', value: 'PT1H' } });
  vm.startTimer('wait', edit('waiting', 'duration', {}));
  vi.advanceTimersByTime(60_000);
  expect([stored('waiting'), vm.isTimerActive('wait')]).toEqual(['PT1H1M', true]);
  vi.advanceTimersByTime(200);
  // Destroying the module stores the time up to this moment, so the last 200 ms appear as "0.2S",
  // and no timer is left behind.
  vm.module.destroy();
  expect([stored('waiting'), vm.isTimerActive('wait'), vi.getTimerCount()]).toEqual(['PT1H1M0.2S', false, 0]);
});

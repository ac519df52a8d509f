/*
 * Checks the wording of a stamp without any picture: filling the template, writing times and
 * breaking lines.
 */
import { expect, test } from 'vitest';
import { moment } from '../../core/date';
import { breakLines, describeTimes, fillStamp } from './stamp';

test('a stamp replaces every known placeholder, even repeated ones', () => {
  const values = { DEVICE_ID: '4711', IMG_NR: 1, EMPLOYEE_NAME: "$& O'Hara $DEVICE_ID$" };
  // OTHER is not a known name, so it stays, and the dollar sign after it opens the next
  // placeholder. Inserted values are neither scanned again nor read as replacement patterns.
  expect(fillStamp('$DEVICE_ID$/$DEVICE_ID$ $IMG_NR$ $OTHER$DEVICE_ID$ $EMPLOYEE_NAME$', values)).toBe(
    "4711/4711 1 $OTHER4711 $& O'Hara $DEVICE_ID$",
  );
});

test('a time is written in UTC and in local time', () => {
  const time = moment.tz('2024-05-17T23:30:05', 'Europe/Berlin');
  expect(describeTimes('T', time)).toEqual({ T_UTC: '20240517213005+0000', T_LOC: '20240517233005+0200' });
  expect(describeTimes('T', time, 'DD.MM.')).toEqual({ T_UTC: '17.05.', T_LOC: '17.05.' });
});

test('lines break at blanks, and a word that is too long gets a line of its own', () => {
  const fits = (line: string) => line.length <= 7;
  // The limit is 7: "ab cd efg" would have 9 characters, so "efg" starts a new line.
  expect(breakLines('ab cd efg hijklmnop qr', fits)).toEqual(['ab cd', 'efg', 'hijklmnop', 'qr']);
});

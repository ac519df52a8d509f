import { expect, test } from 'vitest';
import { toNavigationTarget } from './navigationTarget';

test.each([
  ['Lange Straße 12a', '', 'Lange Straße', '12a'],
  ['Lange Straße 12 - 14 b', '', 'Lange Straße', '12 - 14 b'],
  ['Straße des 17. Juni 135', '', 'Straße des 17. Juni', '135'],
  ['12 Main Street', '', 'Main Street', '12'],
  ['1234', '', '1234', ''],
  ['Am Markt', '', 'Am Markt', ''],
  ['Lange Straße 12', ' 14 ', 'Lange Straße 12', '14'],
])('"%s" and number "%s" become "%s" and "%s"', (street, houseNo, expectedStreet, expectedHouseNo) => {
  expect(toNavigationTarget({ street, houseNo }, 'DE', false)).toMatchObject({
    street: expectedStreet,
    houseNo: expectedHouseNo,
  });
});

test.each([
  ['GER', 'DE', 'DEU'],
  ['43', 'AT', 'AUT'],
  ['AT', 'AT', 'AUT'],
  ['GR', 'GR', 'GRC'],
  ['de', 'DE', 'DE'],
  ['CZ', 'CZ', 'CZ'],
  ['', 'DE', 'DEU'],
])('the country "%s" becomes "%s" and "%s"', (countryCode, countryCodeIsoAlpha2, countryCodeIsoAlpha3) => {
  expect(toNavigationTarget({ countryCode }, 'DE', false)).toMatchObject({
    countryCodeIsoAlpha2,
    countryCodeIsoAlpha3,
  });
});

test('the position is left out if only the address is wanted', () => {
  const address = { name: ' Depot ', latitude: 51.5, longitude: 7.4 };
  expect(toNavigationTarget(address, 'DE', false)).toMatchObject({ name: 'Depot', latitude: 51.5 });
  expect(toNavigationTarget(address, 'DE', true)).not.toHaveProperty('latitude');
});

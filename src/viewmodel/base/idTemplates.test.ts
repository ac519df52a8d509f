// @vitest-environment jsdom
import { observable } from 'knockout';
import { beforeEach, expect, test, vi } from 'vitest';
import { clearPages, openPage } from '../testing/openPage';

beforeEach(() => {
  clearPages();
  // Only `Date` is faked, so real timers keep running. Months count from 0, so 4 is May and the
  // templates see 06.05.2024 07:08:09.
  vi.useFakeTimers({ now: new Date(2024, 4, 6, 7, 8, 9), toFake: ['Date'] });
  return () => vi.useRealTimers();
});

/** Opens a page on a device that is registered as "D7". */
const open = () =>
  openPage('', { members: { registration: { deviceId: observable('D7'), vehicleNo: observable('12') } } }).vm;

// The label "$&" would be expanded by `replace` if it were given as a text. No barcode is passed,
// so `barcode.output.id` is the label. What cannot be filled or evaluated stays as it is: a date
// format without its closing "$", a plate that was not found, or "1 +", which does not parse.
test.each([
  ['$DEVICEID$-$LABEL$', 'D7-$&'],
  ["self.registration.deviceId() + '/' + barcode.output.id", 'D7/$&'],
  ['$DATE$ $TIME$ $DATE$', '06052024 070809 $DATE$'],
  ['$DATETIMEFORMAT(YY)$-$DATETIMEFORMAT( MM )$', '24-05'],
  ['$DATETIMEFORMAT(YY', '$DATETIMEFORMAT(YY'],
  ['$DRAVIKLICENCE$', '$DRAVIKLICENCE$'],
  ['1 +', '1 +'],
  ['', ''],
])('the template %s becomes "%s"', (template, text) => {
  expect(open().generateIdFromTemplate(template, '$&')).toBe(text);
});

test('null instead of a label or a scan counts as a missing one', () => {
  const vm = open();
  const consignee = { output: { id: 'S1' } };
  const template = "barcode.output.id + '/$CONSIGNEE_SHIPMENTNO$'";
  // A barcode made from the label stands in for null, so the expression gives
  // "4711/$CONSIGNEE_SHIPMENTNO$" before the consignee's id is filled in.
  expect(vm.generateIdFromTemplate(template, '4711', null, consignee)).toBe('4711/S1');
  expect(vm.generateIdFromTemplate('$LABEL$', null)).toBe('$LABEL$');
});

test('the plate of the registered vehicle is padded with blanks', () => {
  const vm = open();
  // The plate has 6 characters and is padded to 13, so 7 blanks come before the "|".
  vi.spyOn(vm.mdVehicle, 'filterByKeyValue').mockReturnValue([{ No: '12', RegistrationNo: 'AB-C 1' }]);
  expect(vm.generateIdFromTemplate('$DRAVIKLICENCE$|')).toBe('AB-C 1       |');
});

test('rules can add text to a scan, which is itself never evaluated', () => {
  const output = { id: '$DEVICEID$-%s' };
  const dataDefinition = [
    { type: ['unit'], validateRules: [{ type: 'own', check: { match: '^(.*)$', output } }] },
  ];
  const vm = open();
  vm.inputProcessor.setData(dataDefinition);
  // The scan takes the place of "%s" first. `_fillOutput` then fills "$DEVICEID$" but evaluates
  // nothing, so the quotes and the plus sign survive.
  expect(vm.checkScannerInput("'a' + 'b'", 'unit').output).toEqual({ id: "D7-'a' + 'b'" });
  expect(vm.checkedBarcode()?.valid).toBe(true);
  expect(vm.getBarcodeFromInput('1', 'unit', ['other']).valid).toBe(false);

  // Only the first of two equal placeholders is filled, in scanned and in typed texts.
  output.id = '$DEVICEID$ $DEVICEID$';
  vm.inputProcessor.setData(dataDefinition);
  const results = [vm.checkScannerInput('1', 'unit'), vm.checkKeyboardInput('1', 'unit')];
  expect(results.map((result) => result.output.id)).toEqual(['D7 $DEVICEID$', 'D7 $DEVICEID$']);
});

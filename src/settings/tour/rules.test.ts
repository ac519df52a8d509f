/*
 * Evaluates the rule texts from `defaultSettings` with small hand-made scopes and compares the
 * results, so that a typing error in a text shows up here and not first in the app. The scopes
 * contain just the names that a rule reads, so a rule that starts to use another name needs it
 * added here. The tests share one set of tasks built from `dayTour`, and some of them change its
 * tour or job. A new test should therefore not count on the untouched state of either.
 */
import { observable } from 'knockout';
import { expect, test } from 'vitest';
import { dayTour } from '../../../backend/tours';
import { evaluateExpression } from '../../core/codeBinder';
import { moment } from '../../core/date';
import { formatPayment } from '../../core/numbers';
import { Packing } from '../../model/data/packing';
import { TachoArchiveInstruction } from '../../model/data/tachoArchiveInstruction';
import { makeTourTasks } from '../../model/data/testing/tourTasks';
import { Vehicle } from '../../model/data/vehicle';
import { isLoadingCheckpoint } from '../../model/utils/groupage';
import { defaultSettings } from '../defaultSettings';

/**
 * Built once for the whole file, so changes to its tour, stops and jobs stay visible to later
 * tests.
 */
const set = makeTourTasks([dayTour]);
/**
 * The set holds exactly one tour, which is why the rules for several tours expect a list with one
 * id below.
 */
const [tour] = set.process();
/**
 * Rules call `data()` like an observable, so a plain function that returns the set is enough.
 */
const groupage = { data: () => set };

test('a tour is confirmed for its first vehicle, if it has one', () => {
  const { vehicleRegNoForSignature, vehicleSymbolicNameForSignature } = defaultSettings.processConfirm;
  // Evaluates both rules anew at each call, so that the change of the vehicle list between the two
  // calls is seen.
  const read = () =>
    [vehicleRegNoForSignature, vehicleSymbolicNameForSignature].map((rule) =>
      evaluateExpression(rule, { self: { groupage } }),
    );
  // Must come before the list is filled: a tour without a vehicle has to give empty texts, not
  // undefined or an exception.
  expect(read()).toEqual(['', '']);
  const vehicle = Object.assign(new Vehicle(), { vehicleRegNo: 'M-X 1', vehicleSymbolicName: 'Blue' });
  // The second vehicle has no data of its own, so a rule that took the last one would fail.
  tour!.target.vehicleList = [vehicle, new Vehicle()];
  expect(read()).toEqual(['M-X 1', 'Blue']);
});

test('the papers of a tour are printed after the code of the printer was scanned', () => {
  const { keyValuePairs, mappingQRCode } = defaultSettings.tourSignature.tourSignaturePreProcessInfo;
  const self = { registration: { driverId: () => '7' } };
  // Runs the mapping first, because its result is what the next rule receives as `QRCode`.
  const QRCode = evaluateExpression(mappingQRCode, { QR: { buID: 'B', printerID: 'P' } });
  // Without a scanned code there is no print job at all, rather than one with empty fields.
  expect(evaluateExpression(keyValuePairs, { QRCode: null, process: tour, self })).toBeNull();
  // Compares only the listed fields, so `docID` may change without breaking the test. The `fileID`
  // comes from the label of the tour, which is the number in `dayTour`.
  expect(evaluateExpression(keyValuePairs, { QRCode, process: tour, self })).toMatchObject({
    buID: { type: 'text', value: 'B' },
    printerID: { value: 'P' },
    userID: { value: '7' },
    fileID: { value: dayTour.no },
  });
});

test('the status of the tour contains the measured load and its photos', () => {
  const photos = [{}];
  // The measured value is a text with a decimal comma: '12,5' has to arrive in the status as the
  // number 12.5.
  const self = {
    viewMeasuredValue: () => '12,5',
    payment: { formatPayment },
    image: { nextElement: () => ({ images: () => photos }) },
  };
  // The result of the call is ignored, because the rule writes into the current status of `item`.
  evaluateExpression(defaultSettings.cargoCapacityManagement.enrichProStatus, { self, item: tour });
  expect(tour!.currentStatus).toMatchObject({ storingPosition: 12.5, image: photos });
});

// An appointment of today reads as a time, and `timeTwo` wins over `timeOne` if both are there.
// Another day reads as a date, and no appointment as an empty text. The second row leaves the
// minutes of `timeOne` as they are now, which does no harm since that time is not shown.
test.each([
  [{ timeOne: moment().hour(9).minute(5) }, '9:05 AM'],
  [{ timeOne: moment().hour(9), timeTwo: moment().hour(11).minute(0) }, '11:00 AM'],
  [{ timeOne: moment('2027-03-05T09:00') }, '03/05/2027'],
  [undefined, ''],
])('the appointment %j of a stop reads %s', (appointment, text) => {
  // The rule is found by its position, so an entry inserted before the fifth one makes this test
  // read another rule.
  const { text: rule } = defaultSettings.transactionList.iconList.entries[4];
  const $root = { getAppointmentObject: () => appointment };
  expect(evaluateExpression(rule, { $root, $parent: {} })).toBe(text);
});

test('the driver can leave an instruction only by signing it, but other entries of the archive at once', () => {
  // The gap skips the cancel entry, the third of the footer.
  const [back, reset, , ok] = defaultSettings.tachoArchiveLog.footerEntriesInstructionView;
  const enabled = (entry: object, signatureLength = 0, driver = '7') => {
    const $root = {
      tachoArchiveLog: {
        activeData: () => entry,
        isInstruction: (data: object) => data instanceof TachoArchiveInstruction,
      },
      registration: { driverId: () => driver },
      groupage: { signatureLength: () => signatureLength },
    };
    return [back, reset, ok].map(({ enable }) => evaluateExpression(enable, { $root }));
  };
  const instruction = new TachoArchiveInstruction();
  // An unsigned, unprocessed instruction locks both ways out and leaves only the reset of the
  // signature.
  expect(enabled(instruction)).toEqual([false, true, false]);
  expect(enabled(instruction, 20)).toEqual([false, true, true]);
  // A signature alone is not enough: without a driver id the OK entry stays disabled.
  expect(enabled(instruction, 20, '')).toEqual([false, true, false]);
  // An empty object is no instruction, so the rules must not reach for its `processedTimestamp`,
  // which would throw here.
  expect(enabled({})).toEqual([true, false, true]);
  // Once processed, the instruction can be left by the back entry, while OK still asks for a
  // signature.
  instruction.processedTimestamp = moment();
  expect(enabled(instruction)).toEqual([true, false, false]);
});

test('the icon of the archive is red while there are unread instructions', () => {
  const { iconCss, iconStyle } = defaultSettings.tachoArchiveLog;
  const read = (unread: unknown[]) => {
    const $root = { tachoArchiveLog: { tachoArchiveUnreadInstructionList: () => unread } };
    return [iconCss, iconStyle].map((rule) => evaluateExpression(rule, { $root }));
  };
  // Only the number of unread entries matters, so any value will do as an entry in the next check.
  expect(read([])).toEqual([{ mox_icons_inspections: true, 'mox-red': false }, { animation: '' }]);
  expect(read([1])[1]).toEqual({ animation: 'pulse 2s linear infinite' });
});

// Only a short number after the last underscore is counted up, and as a number: 9 becomes 10. A
// mixed ending such as 1A gets a new _2. So does the number with 18 digits, which lies above the
// integers that JavaScript represents exactly and would lose digits when counted up.
test.each([
  ['A', 'A_2'],
  ['DE_1A', 'DE_1A_2'],
  ['A7_9', 'A7_10'],
  ['DE_12_5', 'DE_12_6'],
  ['A_B', 'A_B_2'],
  ['NVE_340123456789012345', 'NVE_340123456789012345_2'],
])('the copy of the stop %s is %s', (refIdLabel, copy) => {
  // Starts empty, because the rule fills in the label of the copy here instead of returning it.
  const target = { refIdLabel: '' };
  const { enrichTargetStatus } = defaultSettings.transactionMenu.SERVICE.copyTask;
  evaluateExpression(enrichTargetStatus, { item: { target: { refIdLabel } }, target });
  expect(target.refIdLabel).toBe(copy);
});

test('the tours to sign are the selected ones, or those with a stop at a checkpoint', () => {
  const { processMenu, tourSelect } = defaultSettings;
  const id = tour!.getId();
  const self = {
    callParams: { data: tour },
    getDataSetForWorkflow: () => set,
    groupage: { ...groupage, activeData: () => tour },
  };
  // The rule of the menu reads `buttonConfiguration` and the tour of the call, that of the list
  // reads `params` and the active tour. The loop below checks that both give the same answers.
  const fromMenu = (buttonConfiguration?: object) =>
    evaluateExpression(processMenu.dataForTourSignature, { self, buttonConfiguration });
  const fromList = (params?: object) => evaluateExpression(tourSelect.dataForTourSignature, { self, params });
  for (const find of [fromMenu, fromList]) {
    expect(find()).toEqual([]);
    expect(find({})).toEqual([]);
    expect(find({ process: 'active' })).toEqual([id]);
    expect(find({ process: 'all' })).toEqual([id]);
    expect(find({ checkpoints: ['GROUPAGE_SERVICE_DELIVERY', 'GROUPAGE_SERVICE_PICKUP'] })).toEqual([id]);
    // The tour has no such stop, so the filter has to reject it.
    expect(find({ checkpoints: ['SERVICE'] })).toEqual([]);
  }
  // `checked` must be an observable, because the rule calls it to read the value. Only the list
  // knows 'selected'.
  tour!.meta = { checked: observable(false) };
  expect(fromList({ process: 'selected' })).toEqual([]);
  tour!.meta.checked(true);
  expect(fromList({ process: 'selected' })).toEqual([id]);
});

test('packing that was booked to a driver is taken back where goods are loaded, and delivered elsewhere', () => {
  const { enrichJobStatus, request } = defaultSettings.accountPackingReprocess.NEUTRAL;
  const [job] = set.job();
  const registration = { driverId: () => '7' };
  expect(evaluateExpression(request.requestParameter, { self: { registration } })).toEqual({
    Accounts: { DriverNos: ['7'], ExcludeClosed: true },
  });
  // Writes the booking into the same job each time. Every expected list has one entry, so a
  // repeated booking must not add to the earlier ones.
  const book = (checkpoint: string, masterData: object) => {
    const self = {
      callParams: { checkpoint },
      isCheckpointLoading: isLoadingCheckpoint,
      packing: { getEmptyPacking: () => new Packing() },
    };
    evaluateExpression(enrichJobStatus, { self, item: job, masterData });
    return job!.currentStatus.packing.map(({ packingId, deliver, return: back }) => [
      packingId,
      deliver,
      back,
    ]);
  };
  const booking = { amount: -4, packingNo: 'EP', packing: [{ packingNo: 'EP', amount: -4 }] };
  // The amount of -4 turns into a positive 4, and the checkpoint decides whether it counts as
  // delivered or returned.
  expect(book('GROUPAGE_SERVICE_DELIVERY', booking)).toEqual([['EP', 4, 0]]);
  expect(book('GROUPAGE_SERVICE_PICKUP', booking)).toEqual([['EP', 0, 4]]);
  // With a total of 0 the packing counts as returned even at a delivery.
  expect(book('GROUPAGE_SERVICE_DELIVERY', { ...booking, amount: 0 })).toEqual([['EP', 0, 4]]);
});

test('a key belongs to the first stop at its address, or to none', () => {
  const { barcodeCheck } = defaultSettings.keyManagement;
  const find = (id: string) =>
    evaluateExpression(barcodeCheck, { self: { groupage, checkedBarcode: () => ({ output: { id } }) } });
  // Takes the second stop, so that a rule which simply returned the first stop of the tour would
  // fail.
  const [, stop] = set.transaction();
  expect(find(stop!.target.address.id)).toBe(stop);
  // An unknown id gives exactly false, not undefined or null.
  expect(find('?')).toBe(false);
});

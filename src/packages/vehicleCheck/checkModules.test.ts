// @vitest-environment jsdom
import { observable, tasks } from 'knockout';
import { beforeAll, expect, test, vi } from 'vitest';
import { type as typeText } from '../../core/bindings/testing/testPage';
import { registerTemplate } from '../../core/userPackage';
import { Vehicle } from '../../model/data/vehicle';
import { vehicleCheck as settings } from '../../settings/vehicleCheck';
import { imageCapture } from '../shared/workflows/imageCapture';
import { makeCheck } from './testing/check';
import { makePhotos } from './testing/photos';
import { type Screen, showScreen, startScreens } from './testing/screen';

beforeAll(async () => {
  // jsdom has no canvas, so the signature field needs a substitute.
  const surface = { canvas: {}, clearRect: () => undefined };
  vi.spyOn(HTMLCanvasElement.prototype, 'getContext').mockReturnValue(surface as never);
  await startScreens('en');
});

/**
 * Joins runs of white space, so the line breaks and indents of a template do not matter in
 * comparisons. A missing element gives an empty text.
 */
const textOf = (element?: Element | null) => element?.textContent?.trim().replace(/\s+/g, ' ') ?? '';

/** Opens a page. `getRow` finds a row by its text. */
function open(screen: Screen) {
  const shown = showScreen(screen);
  // Searches the page anew on each call, because rows come and go when observables change.
  const getRows = () => [...shown.page.querySelectorAll<HTMLElement>('.mox-row')];
  return {
    ...shown,
    texts: (selector: string) => [...shown.page.querySelectorAll(selector)].map(textOf),
    // The text must stand at the beginning of the row and is used as a regular expression. The
    // lookahead passes over rows that continue with " operation", so "Brakes" does not find a row
    // "Brakes operation". Without a match the result is undefined despite the cast, and the next
    // access to it fails the test.
    getRow: (text: string) =>
      getRows().find((row) => new RegExp(`^${text}(?! operation)`).test(textOf(row))) as HTMLElement,
    // Knockout may postpone updates of the page to a later task. `runEarly` carries them out at
    // once, so the next line of a test already sees the result of the tap.
    click(element?: Element | null) {
      (element as HTMLElement).click();
      tasks.runEarly();
    },
    // Tells the page that it is visible again, as if the driver came back to it from another page.
    showAgain() {
      shown.page.dispatchEvent(new Event('pageactive'));
      tasks.runEarly();
    },
    /** Taps each enabled cell of the navigation bar. Returns the results. */
    tapCells: () =>
      shown.cells().map((cell) => {
        // The count before the tap marks where new results begin. With two earlier results, a tap
        // adds its own at index 2, and `splice(2)` returns and removes just that one. Earlier
        // results stay, and a test can tap the cells repeatedly. A disabled cell, or one without a
        // result, gives an empty text.
        const { length } = shown.results;
        if (!cell.hasAttribute('disabled')) cell.click();
        return shown.results.splice(length)[0] ?? '';
      }),
  };
}

const LIST = 'masterData/templates/vehicleCheck/checkList';
const PARTS = 'masterData/templates/vehicleCheck/checkListParts';
const DAMAGES = 'masterData/templates/vehicleCheck/checkResultList';

test('the check list has the areas of every vehicle, and each leads to its items', () => {
  const check = makeCheck(
    ['truck', 'trailer'],
    [{ area: 'tyres', item: 'airPressure', position: 'frontLeft' }],
  );
  const page = open({ template: LIST, settings: 'vehicleCheck', members: { vehicleCheck: check } });
  expect(page.texts('header')).toEqual(['Departure checklist']);
  expect(page.texts('.mox-heading-row')).toEqual(['Motor vehic.', 'Trailer']);
  // The truck has 14 areas and the trailer 6. Later tests rely on the same numbers.
  expect(page.texts('.mox-area-row')).toHaveLength(14 + 6);
  // Exactly one area may carry the mark of a defect: the first match is the damaged area, and
  // `others` must be empty.
  const [damaged, ...others] = page.page.querySelectorAll('.mox_icons_cancel_circle');
  expect([textOf(damaged.closest('.mox-row')), others]).toEqual(['Wheels, tyres, suspension', []]);

  // A row has two targets. The tap on its text leads to the items of the area, the tap on its
  // first cell to the description, and both results carry the area itself.
  page.click(page.getRow('Brakes').querySelector('.mox-row-text'));
  const brakes = check.area('brakes');
  expect([check.vehicleType(), check.activeData()]).toEqual(['truck', brakes]);
  page.click(page.getRow('Brakes').firstElementChild);
  expect(page.results).toEqual([
    ['vehicleCheckListParts', brakes],
    ['description', brakes],
  ]);
  // A tap on the heading of a vehicle folds its areas. Of the 20 rows, the 14 of the truck remain.
  page.click(page.getRow('Trailer'));
  expect(page.texts('.mox-area-row')).toHaveLength(14);
});

test('the check list shows a trailer that was coupled in the meantime', () => {
  const check = makeCheck();
  // The check starts without a list for trailers, not even a default one, so the page first knows
  // the areas of the truck only.
  check.listTypes = { truck: 'truck' };
  check.defaultListTypes = {};
  const page = open({ template: LIST, settings: 'vehicleCheck', members: { vehicleCheck: check } });
  check.vehicleTypeList.push('trailer');
  // This is a plain property, whose change Knockout does not notice. The page has to read it again
  // when it becomes active.
  check.listTypes.trailer = 'trailer';
  page.showAgain();
  expect(page.texts('.mox-area-row')).toHaveLength(14 + 6);
});

test('a check without a list can only be left', () => {
  // The new object inherits everything from a complete check and hides only `status`. Defining the
  // property works even if the check has a getter of that name, which a plain assignment could not
  // replace.
  const check = Object.create(makeCheck(), { status: { value: [] } });
  const page = open({ template: LIST, settings: 'vehicleCheck', members: { vehicleCheck: check } });
  expect(page.texts('.mox-dialog')[0]).toContain('The checklist cannot be shown.');
  expect(page.tapCells()).toEqual(['prev', '', 'abort', '']);
});

test.each(['twoPages', 'onePage'])(
  'a damage is marked at its position, and can then be described (%s)',
  (checkListView) => {
    const check = makeCheck();
    const tyres = check.area('tyres');
    // Opens the area beforehand, so that its items have rows that can be tapped.
    tyres.meta?.extended(true);
    const isOnePage = checkListView === 'onePage';
    // With "twoPages", the test begins on the second page, which shows the items of the open area. With "onePage", a
    // tap must open the right area by itself, so the test begins with another area.
    check.vehicleType(isOnePage ? 'trailer' : 'truck');
    check.activeData(check.area(isOnePage ? 'brakes' : 'tyres'));
    const template = isOnePage ? LIST : PARTS;
    const page = open({
      template,
      settings: { ...settings, checkListView },
      members: { vehicleCheck: check },
    });
    // The cells of a row are counted from 0: remark, photo, state. `splice(0)` empties the
    // results, so each tap reports only its own. A tap without effect gives undefined.
    const tap = (row: string, cell: number) => {
      page.click([...page.getRow(row).querySelectorAll('a.mox-mark')][cell]);
      const [tapped] = page.results.splice(0) as [string, { name: string }][];
      return tapped && [tapped[0], tapped[1].name];
    };

    page.click(page.getRow('Air pressure'));
    // Remark and photo belong to a damage. As long as none is recorded at this position, their
    // cells do nothing.
    expect([tap('Front left', 0), tap('Front left', 1)]).toEqual([undefined, undefined]);
    expect(tap('Front left', 2)).toEqual(['reasonCode', 'frontLeft']);
    // The tap must set the whole path to the position: vehicle, area and item. With "onePage" the
    // check stood at the brakes of the trailer before, so all three values come from the tap.
    const place = [check.vehicleType(), check.activeData()?.name, check.parentData()?.name];
    expect(place).toEqual(['truck', 'tyres', 'airPressure']);
    // The page only returns a result and records nothing itself. The test therefore adds the
    // damage, after which cells 0 and 1 react.
    check.record({ area: 'tyres', item: 'airPressure', position: 'frontLeft', remark: 'flat' });
    tasks.runEarly();
    expect([0, 1].map((cell) => tap('Front left', cell))).toEqual([
      ['getRemarkReasonCode', 'frontLeft'],
      ['getImageReasonCode', 'frontLeft'],
    ]);
    expect(page.getRow('Front left').querySelectorAll('.mox-green')).toHaveLength(1);
  },
);

test('an item offers only the entries that the catalogue and the settings allow', () => {
  const check = makeCheck(['truck'], [{ area: 'brakes', item: 'leaks' }]);
  const brakes = check.area('brakes');
  check.activeData(brakes);
  const [leaks] = brakes.entries as { entries: Record<string, unknown> }[];
  // The catalogue rules out a remark and permits a photo. Of the three cells, only those for photo
  // and state remain, and `showImage: false` then removes the photo as well.
  leaks.entries['.flags'] = { remark: 'no', image: { acquire: 'optional' } };
  // The changes replace single settings of the check, and the page is opened anew, so the results
  // of the first call do not appear in the second.
  const show = (changed: object) =>
    open({ template: PARTS, settings: { ...settings, ...changed }, members: { vehicleCheck: check } });
  const tapAll = (page: ReturnType<typeof open>) => {
    for (const cell of page.getRow('Leaks').querySelectorAll('a')) page.click(cell);
    return page.results.map((result) => (result as string[])[0]);
  };
  expect(tapAll(show({}))).toEqual(['getImage', 'entryStatus']);
  expect(tapAll(show({ showImage: false }))).toEqual(['entryStatus']);
});

test.each([PARTS, LIST])('an area without a list of items shows no items (%s)', (template) => {
  const check = makeCheck();
  const brakes = check.area('brakes');
  // Here the entries are not an array of items but an object with possible answers, as for an area
  // that is itself a question. The page must not take the keys of this object for items.
  Object.assign(brakes, { entries: { '.status': 'BR', yes: { '.status': '00' } } });
  brakes.meta?.extended(true);
  check.activeData(brakes);
  const members = { vehicleCheck: check };
  const page = open({ template, settings: { ...settings, checkListView: 'onePage' }, members });
  // The info cell is left out of the search, because it does not belong to an item. Without any
  // items the driver can still go on.
  expect(page.texts('a.mox-mark:not(.mox_icons_info_circle)')).toEqual([]);
  expect(page.tapCells()[3]).toBe('next');
});

test('questions about a loading unit have descriptions, like the areas of vehicles', () => {
  const check = makeCheck();
  check.vehicleCheckType('LOADING_CHECK');
  // A bare object with a name and entries is enough for the description page. The kind of check
  // stays the same for both calls, so the text has to follow from the area.
  const describe = (area: object) => {
    check.activeData(area as ReturnType<typeof check.activeData>);
    const members = { vehicleCheck: check };
    return open({ template: 'modules/vehicleCheckDescription', members }).texts('.mox-text-box strong')[0];
  };
  expect(describe({ name: 'loadingSequence', entries: { yes: {} } })).toBe('Loading sequence:');
  expect(describe({ name: 'brakes', entries: [] })).toContain('Brake');
});

test('the damages of all vehicles are listed, and can be changed if the settings allow it', () => {
  // The two damages differ on purpose: the first has a position, the second belongs directly to an
  // item. Their cells therefore return different results, such as "getRemarkReasonCodeResultList"
  // for the first and "getRemarkResultList" for the second.
  const check = makeCheck(
    ['truck', 'trailer'],
    [
      { area: 'tyres', item: 'airPressure', position: 'frontLeft', remark: 'flat' },
      { vehicle: 'trailer', area: 'lightingDeviceRearMiddle', item: 'licencePlateLight', photos: 1 },
    ],
  );
  const show = (changed: object) =>
    open({ template: DAMAGES, settings: { ...settings, ...changed }, members: { vehicleCheck: check } });
  // The vehicle is noted right after each tap, because the next tap can change it. Vehicles and
  // results are then joined by their index, which works only if each tap gives exactly one result.
  const tapAll = (page: ReturnType<typeof open>) => {
    const vehicles = [...page.page.querySelectorAll('a.mox-mark')].map((cell) => {
      page.click(cell);
      return check.vehicleType();
    });
    return page.results.map((result, index) => `${vehicles[index]} ${(result as string[])[0]}`);
  };
  const page = show({});
  expect(page.texts('.mox-heading-row')).toEqual(['Defects found (2)']);
  expect(page.getRow('Wheels').textContent).toContain('Front left');
  // With the settings as they are, the list is only for reading, and no cell leads anywhere.
  expect(tapAll(page)).toEqual([]);

  const block = { ...settings.vehicleCheckResultList, remarkEditable: true, imageEditable: true };
  expect(tapAll(show({ vehicleCheckResultList: block, toggleDamageStatus: true }))).toEqual([
    'truck getRemarkReasonCodeResultList',
    'truck getImageReasonCodeResultList',
    'truck switchResultReasonCode',
    'trailer getRemarkResultList',
    'trailer getImageResultList',
    'trailer switchResultStatus',
  ]);
});

test('no page has a cancel button if a check must not be cancelled', () => {
  const members = {
    vehicleCheck: makeCheck(),
    registration: { vehicleRegNo: observable('AB-CD 123'), trailerRegNo: observable('') },
    savedVehicleRegNos: [],
    savedTrailerRegNos: [],
    removeVehicleRegNo: () => undefined,
    removeTrailerRegNo: () => undefined,
    showSigner: observable(true),
    showCoSignature: observable(false),
    signatureEnabled: observable(true),
  };
  // The expected first and last cell of each page. The vehicle data has no way back, and the
  // signature page has no "next", because nobody has signed yet.
  const cases: [template: string, back: string, next: string][] = [
    [LIST, 'prev', 'next'],
    [DAMAGES, 'prev', 'next'],
    ['masterData/templates/vehicleCheck/checkDamageReportList', 'prevVehicleData', 'next'],
    ['modules/vehicleData', '', 'next'],
    ['modules/vehicleCheckSignature', 'prev', ''],
  ];
  for (const [template, back, next] of cases) {
    // Only the third cell may depend on `allowCancel`. The other cells must be the same in both
    // calls.
    const tap = (allowCancel: boolean) =>
      open({ template, settings: 'vehicleCheck', viewParams: { allowCancel }, members }).tapCells();
    expect(tap(true), template).toEqual([back, '', 'abort', next]);
    expect(tap(false), template).toEqual([back, '', '', next]);
  }
  // A registration number of blanks counts as missing, so the driver cannot go on.
  members.registration.vehicleRegNo(' ');
  expect(open({ template: 'modules/vehicleData', settings: 'vehicleCheck', members }).tapCells()[3]).toBe('');
});

test('buttons of a check can call members of the view model', () => {
  // The values are binding expressions in text form. This is why the icon has quotes inside the
  // quotes, while "prev" and "next" are names that the page looks up.
  const button = (click: string, enable = 'true') => ({ enable, icon: "'mox_icons_ok'", click });
  const buttons = { footerBtn1: button('prev'), footerBtn3: button('abort'), footerBtn4: button('next') };
  const show = (vehicleCheckList: object) =>
    open({
      template: LIST,
      settings: { ...settings, vehicleCheckList },
      members: { vehicleCheck: makeCheck() },
    });
  expect(show(buttons).tapCells()).toEqual(['prev', '', 'abort', 'next']);
  // Before, the page allowed "next". The negated call must therefore disable the cell, which shows
  // that the expression reaches the member and uses its answer.
  const footerBtn4 = button('next', '!viewAllowNext($element)');
  expect(show({ ...buttons, footerBtn4 }).tapCells()).toEqual(['prev', '', 'abort', '']);
});

test('a check of trailers cannot be confirmed without a trailer', () => {
  // The check begins without a vehicle. After a trailer is added and the page is active again,
  // "next" becomes available.
  const check = makeCheck([]);
  check.onlyForTrailer(true);
  const page = open({ template: LIST, settings: 'vehicleCheck', members: { vehicleCheck: check } });
  expect(page.tapCells()).toEqual(['prev', '', 'abort', '']);
  check.vehicleTypeList.push('trailer');
  page.showAgain();
  expect(page.tapCells()).toEqual(['prev', '', 'abort', 'next']);
});

test('a mandatory mileage must be entered, and operating hours are shown only if the check uses them', () => {
  const check = makeCheck();
  // A mileage of 0 counts as not entered.
  check.mileage(0);
  const members = {
    vehicleCheck: check,
    registration: { vehicleRegNo: observable('AB-CD 123'), trailerRegNo: observable('') },
    savedVehicleRegNos: [],
    savedTrailerRegNos: [],
    removeVehicleRegNo: () => undefined,
    removeTrailerRegNo: () => undefined,
    showSigner: observable(true),
    showCoSignature: observable(false),
    signatureEnabled: observable(true),
  };
  // Without the signature field, a missing signature cannot block "next" on the second page. Only
  // the mileage decides there.
  const needed = { editMileage: 'mandatory', editOperatingHours: 'optional', showSignatureField: false };
  const vehicleData = { ...settings.vehicleData, ...needed };
  const vehicleCheckSignature = { ...settings.vehicleCheckSignature, ...needed };
  const show = (template: string) =>
    open({ template, settings: { ...settings, vehicleData, vehicleCheckSignature }, members });
  for (const template of ['modules/vehicleData', 'modules/vehicleCheckSignature']) {
    // The first round leaves 120000 in the check that both pages share, so each round has to begin
    // with 0 again.
    check.mileage(0);
    const page = show(template);
    const go = () => page.tapCells()[3];
    expect(go(), template).toBe('');
    check.mileage(120_000);
    tasks.runEarly();
    expect(go(), template).toBe('next');
  }
  // Opens the page anew for each question. The setting is "optional" both times, so the label
  // depends on `editOperatingHours` of the check.
  const askedFor = () => show('modules/vehicleCheckSignature').texts('label');
  expect(askedFor()).not.toContain('Operating hours');
  check.editOperatingHours(true);
  expect(askedFor()).toContain('Operating hours');
});

test('the driver chooses a result, and signs with a name', () => {
  const check = makeCheck();
  const members = {
    vehicleCheck: check,
    showSigner: observable(true),
    showCoSignature: observable(false),
    signatureEnabled: observable(true),
  };
  const page = open({ template: 'modules/vehicleCheckSignature', settings: 'vehicleCheck', members });
  // Returns the state after the tap, whether or not the tap was accepted. Without a damage, "Not
  // ready" is refused and the state stays "OK".
  const choose = (text: string) => {
    page.click(page.getRow(text));
    return check._statusFlag();
  };
  expect(page.texts('.mox-choice')).toEqual([
    'Ready for travel',
    'Not ready for travel (Please record defects first)',
  ]);
  expect(choose('Not ready')).toBe('OK');
  check.record({ area: 'brakes', item: 'leaks' });
  tasks.runEarly();
  expect(page.texts('.mox-choice')).toEqual(['Ready for travel', 'Not ready for travel']);
  expect(choose('Not ready')).toBe('NOK');
  // After the page becomes active again, the data of the check must hold the chosen result.
  page.showAgain();
  expect(check.data().value).toBe('NOK');
  // The driver goes back and removes the damage.
  check.data().vehicleTypeList()[0].status([]);
  // Without a damage, "NOK" has lost its reason, and the page must go back to "OK" when it is
  // shown again.
  page.showAgain();
  expect(check.data().value).toBe('OK');

  // Returns the last cell of the navigation bar and the elements marked as invalid: "input" stands
  // for the name, "canvas" for the signature.
  const sign = (name: string, length: number) => {
    check.signerName(name);
    check.signatureLength(length);
    tasks.runEarly();
    const missing = [...page.page.querySelectorAll('.data-invalid')].map(({ localName }) => localName);
    return [page.tapCells()[3], ...missing];
  };
  // One letter is too short for a name, and blanks do not count. A signature of length 1 is too
  // short, while 2 is enough, so only the last case gives "next" without a marked element.
  const cases = [sign('K', 9), sign('   ', 9), sign('Kim', 1), sign('Kim', 2)];
  expect(cases).toEqual([['', 'input'], ['', 'input'], ['', 'canvas'], ['next']]);

  members.showSigner(false);
  members.showCoSignature(true);
  tasks.runEarly();
  expect(page.texts('label')).toEqual(['Co-driver name']);
  const coSign = (name: string, signature: string) => {
    check.coSignerName(name);
    check.coSignature(signature);
    tasks.runEarly();
    return [page.tapCells()[3], page.page.querySelectorAll('.data-invalid').length];
  };
  // The co-driver may leave out both name and signature. Once there is a signature, a name of
  // blanks is marked and blocks "next", and a real name releases it.
  expect([coSign('', ''), coSign(' ', 'data:,'), coSign('Jo', 'data:,')]).toEqual([
    ['next', 0],
    ['', 1],
    ['next', 0],
  ]);
});

// The comma begins the decimals, while point and apostrophe only group the digits. "12.345,6" thus
// loses its point and becomes 12345.6.
test.each([
  ['12345,6', 12345.6],
  ['12.345,6', 12345.6],
  ["412'350", 412350],
])('meter values are read as they were typed: %s', (typed, number) => {
  const check = makeCheck();
  check.editOperatingHours(true);
  const page = open({
    template: 'modules/vehicleCheckSignature',
    settings: {
      ...settings,
      vehicleCheckSignature: {
        ...settings.vehicleCheckSignature,
        editMileage: 'mandatory',
        editOperatingHours: 'mandatory',
      },
    },
    members: {
      vehicleCheck: check,
      showSigner: observable(true),
      showCoSignature: observable(false),
      signatureEnabled: observable(true),
    },
  });
  const [mileage, hours] = page.page.querySelectorAll('input');
  // Types one character after the other, so the field passes through unfinished values such as
  // "12345,". If the page rewrote the text at such a moment, the next characters would give
  // another number.
  for (const field of [mileage, hours])
    for (let length = 1; length <= typed.length; length++) typeText(field, typed.slice(0, length));
  expect([check.mileage(), check.operatingHours()]).toEqual([number, number]);
});

test('a check list without results offers the fixed ones', () => {
  const check = makeCheck();
  // Without results from the list, the page has to offer its own three choices, the middle one
  // because of `showStatusHOK`.
  check.getResultStatus = () => [];
  const members = {
    vehicleCheck: check,
    showSigner: observable(true),
    showCoSignature: observable(false),
    signatureEnabled: observable(true),
  };
  const vehicleCheckSignature = {
    ...settings.vehicleCheckSignature,
    showStatusHOK: true,
    showStatusHOKHint: true,
  };
  const page = open({
    template: 'modules/vehicleCheckSignature',
    settings: { ...settings, vehicleCheckSignature },
    members,
  });
  const [ready, limited, notReady] = page.page.querySelectorAll('.mox-choice');
  const choose = (choice: Element) => {
    page.click(choice);
    return check.data().value;
  };
  // The order of the taps matters. "NOK" is chosen first, and the limited choice leaves it
  // unchanged, because no damage is recorded. After the damage is added, the same tap gives "HOK".
  expect([choose(notReady), choose(limited), choose(ready)]).toEqual(['NOK', 'NOK', 'OK']);
  check.record({ area: 'brakes', item: 'leaks' });
  expect(choose(limited)).toBe('HOK');
});

test('a mandatory remark must have at least four characters', () => {
  const check = makeCheck();
  const area = check.area('brakes');
  check.activeData(area);
  check.parentData((area.entries as (typeof area)[])[0]);
  const page = open({ template: 'modules/vehicleCheckRemark', members: { vehicleCheck: check } });
  expect(page.texts('.mox-info')).toEqual(['Brakes Leaks']);
  // No damage is selected yet, so no remark is required and the empty field does not block "next".
  expect(page.tapCells()[3]).toBe('next');
  const leak = check.record({ area: 'brakes', item: 'leaks' });
  // The flag belongs to the damage, not to the page. From here on the remark is mandatory, so
  // "oil" with three characters is refused and "oils" with four is accepted.
  check.currentStatus(Object.assign(leak, { flags: { remark: 'mandatory' } }));
  const field = page.page.querySelector('textarea') as unknown as HTMLInputElement;
  const tryRemark = (text: string) => {
    typeText(field, text);
    tasks.runEarly();
    return { isMarked: field.matches('.data-invalid'), isEnough: page.tapCells()[3] === 'next' };
  };
  expect(tryRemark('oil')).toEqual({ isMarked: true, isEnough: false });
  expect(tryRemark('oils')).toEqual({ isMarked: false, isEnough: true });
  expect(check.statusRemark()).toBe('oils');
});

test('a question shows entered values unchanged, and its texts in the language of the driver', () => {
  const check = makeCheck();
  // The number looks like the key of a translation and contains a tag. It must appear letter by
  // letter, neither translated nor read as HTML, whereas the question itself is passed as a key.
  check.unregisteredVehicle(Object.assign(new Vehicle(), { vehicleNo: 'menu.theme<b>' }));
  const show = (resultViewAddInfo: string, resultViewText: string) =>
    open({
      template: 'modules/vehicleCheckConfirmView',
      settings: 'vehicleCheck',
      viewParams: { resultViewAddInfo, resultViewText },
      members: { vehicleCheck: check },
    });
  const question = show('confirmRegisterVehicle', 'vehicleCheck.registerVehicleText');
  expect(question.texts('.mox-pairs b')).toEqual(['menu.theme<b>', '']);
  // The two questions offer different ways out: this one can be cancelled, while the one about
  // operating hours leads back to the input.
  expect(question.tapCells()).toEqual(['', '', 'abort', 'next']);
  const hours = show('operatingHours', 'vehicleCheck.vehicleData.confirmOperatingHoursText');
  expect(hours.texts('.mox-pairs > div')).toEqual([
    'Operating hours entered: 2350',
    'Previous operating hours: 2410',
  ]);
  expect(hours.tapCells()).toEqual(['prev', '', '', 'next']);
});

// `allowAbort` decides about the first cell and `mayAbort` about the third. Without a photo "next"
// is missing, and with two photos the camera is no longer offered. The trigger is what the keys of
// the device must do in each case.
test.each([
  { taken: 0, allowAbort: true, mayAbort: true, cells: ['prev', 'camera', 'abort', ''], trigger: 'camera' },
  { taken: 1, allowAbort: false, mayAbort: false, cells: ['', 'camera', '', 'next'], trigger: 'next' },
  { taken: 1, allowAbort: false, mayAbort: true, cells: ['', 'camera', 'abort', 'next'], trigger: 'next' },
  { taken: 2, allowAbort: true, mayAbort: true, cells: ['prev', '', 'abort', 'next'], trigger: 'next' },
])('the rule decides which buttons a photo list has: %j', ({ taken, cells, trigger, ...allowed }) => {
  const image = makePhotos(taken);
  image.allowAbort(allowed.allowAbort);
  const members = { image, mayAbort: () => allowed.mayAbort };
  const page = open({ template: 'modules/imageCaptureList', members });
  expect(page.tapCells()).toEqual(cells);
  // Both keys are sent, but together they may give only one result. The earlier taps do not count
  // here, because `tapCells` removes its results.
  for (const symbolicKeyName of ['F1', 'Enter'])
    page.page.dispatchEvent(new CustomEvent('hwkeydown', { detail: { symbolicKeyName } }));
  expect(page.results).toEqual([trigger]);
  expect(page.texts('.mox-row')).toHaveLength(taken);
});

test('the camera names the next photo, and can be left if there is a photo', () => {
  const show = (taken: number) => {
    // `mayAbort` is false in both cases, so the third cell in the second case can only come from
    // the photo that exists.
    const members = { image: makePhotos(taken), mayAbort: () => false, onTakePicture: () => undefined };
    const page = open({ template: 'modules/camera', members });
    return [...page.texts('h2'), page.tapCells()];
  };
  expect([0, 1].map(show)).toEqual([
    ['Take picture: 1/1', ['', '', '', 'next']],
    ['Take picture: 1/1', ['', '', 'abort', 'next']],
  ]);
});

test.each(['List', 'Guided'])('a header from the settings is shown above the photos: %s', (mode) => {
  const page = open({
    template: `modules/imageCapture${mode}`,
    includes: { header: 'masterData/templates/infoHeader/cameraInfoHeader' },
    members: { image: makePhotos(1), mayAbort: () => true },
  });
  expect(page.texts('#cameraInfoHeader h2')).toEqual(['Take picture: 1/1']);
  expect(page.texts('.mox-picture-actions')).toEqual(['Rotate left Rotate right']);
});

test('a photo is shown as the driver has rotated it', async () => {
  const image = makePhotos(1);
  // Appends the angle to the content instead of turning a picture, so the address of the image
  // shows which rotation was asked for.
  image.rotatePicture = async (content, degrees) => `${content}#${degrees}`;
  // The members come from the real capture, whose `rotatePicture` writes the new content into the
  // photo. The test therefore covers the path from the tap to the displayed image.
  const members = { image, ...imageCapture.extendViewmodel!({ image } as never, {}) };
  const page = open({ template: 'modules/imageCaptureGuided', members });
  const [left] = page.page.querySelectorAll('.mox-picture-actions a');
  page.click(left);
  // The rotation is asynchronous, so the test repeats the query until the new address appears.
  // Left means -90 degrees.
  await expect.poll(() => page.page.querySelector('img')?.src).toMatch(/#-90$/);
});

test('the header above a single photo can show data of this photo', () => {
  // Inside the header, `subject` is found in the photo itself, and `$parent` leads to the view
  // model around it.
  registerTemplate('parts/photoHeader', '<h3 data-bind="text: subject + $parent.image.data().length"></h3>');
  const page = open({
    template: 'modules/imageCaptureGuided',
    includes: { header: 'parts/photoHeader' },
    members: { image: makePhotos(1) },
  });
  // The subject is followed by the length of `image.data()`, which is 2 here, although only one
  // photo was taken.
  expect(page.texts('h3')).toEqual(['VEHICLE_DAMAGE2']);
});

/*
 * These tests evaluate the expression strings of `defaultSettings` against small hand-made view
 * models and check the results, so they cover the rules without a page. They all work on one
 * shared `job`. The signature test gives it a code, and the wheel loader tests replace its ordered
 * position, its cargo weight and its status positions, so a test sees what earlier ones left
 * behind. Each test therefore sets the fields it depends on before it evaluates a rule.
 */
import { observable } from 'knockout';
import { describe, expect, test } from 'vitest';
import { dayTour } from '../../../backend/tours';
import { evaluateExpression } from '../../core/codeBinder';
import { moment } from '../../core/date';
import { MiscItem } from '../../model/data/miscItem';
import { PositionInfo } from '../../model/data/positionInfo';
import { makeTourTasks } from '../../model/data/testing/tourTasks';
import { defaultSettings } from '../defaultSettings';

const [job] = makeTourTasks([dayTour]).job();

test('a device requests the items of its branch, or all items if it has none', () => {
  const { filter } = defaultSettings.core.masterData.miscItems;
  // The filter is given nothing but `getBranch`, so it fails here as soon as it calls another
  // member of the registration.
  const branchFilterOf = (branch: string) =>
    evaluateExpression(filter, { self: { registration: { getBranch: () => branch } } }).branchFilter;
  expect([branchFilterOf('12'), branchFilterOf('')]).toEqual([['12'], undefined]);
});

test('a legitimation code is only valid for its consignment', () => {
  const { mappingQRBarcode, validationQRCode } =
    defaultSettings.signature.GROUPAGE_SERVICE_DELIVERY.legitimationControl;
  // Mirrors the path `groupage.data().job()[0].target` that the validation rule follows to reach
  // the consignment.
  const self = { groupage: { data: () => ({ job: () => [job] }) } };
  // Runs both rules in sequence: the first turns the raw code into an object with null for missing
  // fields, the second reads that object. The input must be spelled `mappedLegimitationQRCode`,
  // because the rule uses exactly that name.
  const isValid = (QRCode: object | null) =>
    evaluateExpression(validationQRCode, {
      self,
      mappedLegimitationQRCode: evaluateExpression(mappingQRBarcode, { QRCode }),
    });
  // If the consignment has no code, none is valid.
  expect(isValid(null)).toBe(false);
  job!.target.authorizationCode = '42';
  expect(isValid({ B: '42', S: job!.target.refIdLabel })).toBe(true);
  // The code is right but the label differs. Both have to match, so a code can't be used for
  // another consignment.
  expect(isValid({ B: '42', S: 'another' })).toBe(false);
  expect(isValid({ B: '43', S: job!.target.refIdLabel })).toBe(false);
});

describe('a wheel loader', () => {
  const {
    checkResetScale,
    CARGO_PRECARRIER_LOAD: load,
    CARGO_PRECARRIER_UNLOAD: unload,
  } = defaultSettings.wheelLoader;

  /** Returns a view model with the members that the wheel loader's page adds. */
  const makePage = (values: Record<string, unknown> = {}) => {
    // A rule calls these members as functions, so a rule that uses a further member needs its name
    // in this list. Members without a value in `values` become observables that hold undefined.
    const names =
      'selectedGranulation viewSelectedMiscItem completeVolume remainingLoad currentLoad weighingAmount scaleWeighingAmount scaleCurrentLoad scaleLastLiftWeight scaleLoadingShovel scaleWeighingUnit scaleWeightingError scaleErrorMessage scaleStatusMessage mdMiscItems scaleStatus setTimerActive orderInProgress';
    const members = names.split(' ').map((name) => [name, observable(values[name])]);
    // Records each call of `resetStatusTimer`, so that a test can count them.
    const resets: string[] = [];
    return {
      ...Object.fromEntries(members),
      initialGranulation: '',
      resets,
      resetStatusTimer: () => resets.push('reset'),
      groupage: {
        // Hands out the shared consignment itself, so whatever a rule writes to it can be checked
        // on `job` afterwards.
        activeData: () => job,
        createNewPositionInfo: (id: string) => Object.assign(new PositionInfo(), { id }),
      },
      network: { isOnline: () => values.isOnline !== false },
      registration: { userName: () => 'Ada' },
      // Returns the key itself, which keeps the expected texts independent of the translations.
      i18nTranslate: (key: string) => key,
    };
  };

  const order = (pairs: Record<string, string>) => {
    const info = new PositionInfo();
    for (const [key, value] of Object.entries(pairs)) info.keyValuePairs[key] = { type: 'text', value };
    // Replaces the list instead of adding to it, because the rules read only its first entry.
    job!.target.positionInfo = [info];
  };

  // The limit is 30 minutes: 29 keeps the scale as it is, 31 resets it. An unknown time does not
  // count as old, but another user than Ada leads to a reset whatever the time is.
  test.each([
    ['Ada', 29, false],
    ['Ada', 31, true],
    ['Ada', undefined, false],
    ['Bob', undefined, true],
  ])('has its scale reset for %s after %s minutes: %s', (userName, minutes, expected) => {
    const dateTime = minutes && moment().subtract(minutes, 'minutes');
    // `toBe` demands a real boolean. Without the `!!` in the rule, the row with Ada and no time
    // would give undefined.
    expect(evaluateExpression(checkResetScale, { self: makePage(), userName, dateTime })).toBe(expected);
  });

  test('begins with the ordered weight, and when unloading also with the weight that is already there', () => {
    const gravel = Object.assign(new MiscItem(), { label: '7' });
    gravel.keyValuePairs = { Koernung: { type: 'text', value: '0/16' } };
    order({ Koernung: '0/16', Tagesnummer: '7', NettoZielgewicht: '20' });
    job!.target.cargoWeight = 5;
    // The blank item stands first, so the test would fail if the rule took the first item instead
    // of the one whose label and granulation both match.
    const loading = makePage({ mdMiscItems: [new MiscItem(), gravel] });
    evaluateExpression(load.initializeData, { self: loading });
    // `currentLoad` stays undefined although 5 is already loaded, because the rule for loading
    // doesn't read `cargoWeight`.
    expect([loading.completeVolume(), loading.remainingLoad(), loading.currentLoad()]).toEqual([
      20,
      20,
      undefined,
    ]);
    expect([loading.initialGranulation, loading.viewSelectedMiscItem()]).toEqual(['0/16', gravel]);
    const unloading = makePage({ mdMiscItems: [] });
    evaluateExpression(unload.initializeData, { self: unloading });
    // 20 ordered minus 5 already there leaves 15, and the 5 becomes the current load.
    expect([unloading.completeVolume(), unloading.remainingLoad(), unloading.currentLoad()]).toEqual([
      20, 15, 5,
    ]);
    unloading.scaleWeighingAmount(3);
    // One more than the 20 ordered, so the remaining load becomes 20 - 21 = -1. That is below
    // zero, which is the condition for the weight-reached view.
    job!.target.cargoWeight = 21;
    evaluateExpression(unload.initOnDataUpdate, { self: unloading });
    expect([unloading.remainingLoad(), unloading.currentLoad(), unloading.weighingAmount()]).toEqual([
      -1, 21, 3,
    ]);
    expect(evaluateExpression(unload.showWeightReachedView, { self: unloading })).toBe(true);
    // Without a position there is no ordered weight, so `completeVolume` stays unset. The 21 from
    // `cargoWeight` is still taken over. The page needs no `mdMiscItems` here, because the item
    // search is skipped without a granulation.
    job!.target.positionInfo = [];
    const unplanned = makePage();
    evaluateExpression(unload.initializeData, { self: unplanned });
    expect([unplanned.completeVolume(), unplanned.currentLoad()]).toEqual([undefined, 21]);
  });

  // The rows show that a lift counts once. Without the timer it counts at F, and the following W
  // adds nothing. With the timer, F doesn't count yet, but the W after it does and also resets the
  // timer.
  test.each([
    ['F', '', false, 'HUB', 0],
    ['F', '', true, '', 0],
    ['W', 'F', true, 'HUB', 1],
    ['W', 'F', false, '', 0],
  ])(
    'counts a lift if the scale reports %s after "%s" (timer: %s): "%s"',
    (scaleStatus, lastScaleStatus, timer, status, resets) => {
      const self = makePage({ setTimerActive: timer });
      expect(evaluateExpression(load.jobStatusCondition, { self, scaleStatus, lastScaleStatus })).toBe(
        status,
      );
      expect(self.resets).toHaveLength(resets);
    },
  );

  test('closes an order that is complete', () => {
    // This base case fulfils the rule for loading: 20 - 20.5 is not above zero. `values` changes
    // the page and `inputs` the arguments. `scaleStatus` exists in both places: the loading rule
    // reads the argument F, the unloading rule the page's MOXOFL.
    const full = { completeVolume: 20, scaleCurrentLoad: 20.5, currentLoad: 20.5, scaleStatus: 'MOXOFL' };
    const closes = (rule: string, values: object, inputs: object) =>
      evaluateExpression(rule, {
        self: makePage({ ...full, ...values }),
        onUpdate: false,
        scaleStatus: 'F',
        lastScaleStatus: '',
        timerActive: true,
        ...inputs,
      });
    expect(closes(load.conditionForAutomaticClose, {}, {})).toBe(true);
    expect(closes(load.conditionForAutomaticClose, {}, { onUpdate: true })).toBe(false);
    // 20 - 19 leaves 1 to load, so the order stays open.
    expect(closes(load.conditionForAutomaticClose, { scaleCurrentLoad: 19 }, {})).toBe(false);
    expect(closes(load.conditionForAutomaticClose, { completeVolume: 0 }, {})).toBe(false);
    expect(closes(unload.conditionForAutomaticClose, {}, { onUpdate: true })).toBe(true);
    expect(closes(unload.conditionForAutomaticClose, {}, {})).toBe(false);
    // The load is sufficient, but F on the page is not one of the two states in which unloading
    // may close.
    expect(closes(unload.conditionForAutomaticClose, { scaleStatus: 'F' }, { onUpdate: true })).toBe(false);
  });

  test('reports another granulation than the ordered one', () => {
    // `initialGranulation` is a plain property, not an observable, so the copy can simply override
    // it.
    const self = { ...makePage({ selectedGranulation: '0/32' }), initialGranulation: '0/16' };
    evaluateExpression(load.enrichStatus, { self, status: 'EDITR', manualShovel: false });
    const [info] = job!.currentStatus.positionInfo;
    expect([
      info!.id,
      info!.getKeyValuePairByKey('KoernungDiff'),
      info!.getKeyValuePairByKey('Koernung'),
    ]).toEqual(['LMS', true, '0/32']);
  });

  test('shows weights and warnings', () => {
    const read = (rule: string, values: Record<string, unknown>) =>
      evaluateExpression(rule, { self: makePage(values) });
    // 20 - 21.5 gives -1.5, which is shown with two decimals and in red. The unit falls back to t,
    // because the page has none.
    expect(read(load.textForLoadingQuantity, { completeVolume: 20, scaleCurrentLoad: 21.5 })).toBe(
      '<font color="red">-1.50t</font>',
    );
    expect(read(unload.textForLoadingQuantity, { remainingLoad: 3, scaleWeighingUnit: 'kg' })).toBe('3.00kg');
    expect(read(load.textForActualShovel, { scaleLoadingShovel: 2, scaleWeighingAmount: 4 })).toBe(
      '2.00t      4#',
    );
    expect(read(load.textForStatus, { orderInProgress: false, isOnline: false })).toBe(
      'Status: wheelLoader.statusStartOrder<font color="red"> (System Offline)</font>',
    );
    // A page without `isOnline` counts as online, so no offline note follows.
    expect(read(load.textForStatus, { orderInProgress: true, scaleStatusMessage: 'Lift' })).toBe(
      'Status: Lift',
    );
    expect(
      ['closeOrder', 'newOrder', 'x'].map((button) => evaluateExpression(load.jobStatusButton, { button })),
    ).toEqual(['DONER', 'DONER', undefined]);
  });
});

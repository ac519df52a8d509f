import { expect, test, vi } from 'vitest';
import captions from '../../backend/captions.json';
import { findNewerSyntax } from '../../scripts/syntaxCheck.mjs';
import { CodeBinder, compileExpression, evaluateExpression } from '../core/codeBinder';
import { findSetting } from '../masterData/settingsTree';
import texts from '../translations/en.json';
import furtherTexts from '../translations/supplement/en.json';
import { defaultSettings } from './defaultSettings';

const { core, imageCapture, masterData, vehicleCheck } = defaultSettings;
const catalogue = evaluateExpression(masterData.statusVehicleCheck);
const inputRules = evaluateExpression(masterData.dataDefinition);

/** Yields every value of a tree with its path. Objects that several members share are visited once. */
function* leaves(value: unknown, path: string[] = [], seen = new Set()): Generator<[string[], unknown]> {
  if (typeof value !== 'object' || value === null) yield [path, value];
  else if (!seen.has(value)) {
    seen.add(value);
    for (const [key, member] of Object.entries(value)) yield* leaves(member, [...path, key], seen);
  }
}

test('every text that can be an expression compiles, even in the oldest web view', () => {
  const plainTexts =
    /(^|\.)(backendUrl|showDataMode|article(Status|Remarks)\..*|canvasSize\.width|functionName|timerFormat|vehicleCheckRemindTime|currencyList\..*|templates\..*)$/;
  const statements = /^core\.groupage\.changeData\..*\.rule$/;
  for (const [keys, text] of leaves(defaultSettings)) {
    const path = keys.join('.');
    if (typeof text !== 'string' || plainTexts.test(path)) continue;
    const compile = () =>
      statements.test(path)
        ? new CodeBinder().createBinding(text, null, null, [], false)
        : compileExpression(text);
    expect(compile, path).not.toThrow();
    const body = statements.test(path) ? text : `return ${text}`;
    expect(findNewerSyntax(`() => { ${body}\n}`), path).toBeUndefined();
  }
});

test('every text that a setting names is in the tables of the app, or comes from the development back-end', () => {
  const conditionsAndCalls = ['enable', 'click'];
  const missing = new Set<string>();
  for (const [keys, value] of leaves(defaultSettings)) {
    const member = keys.at(-1)!;
    if (typeof value !== 'string' || conditionsAndCalls.includes(member)) continue;
    // A few settings contain the name of a text without the quotes of an expression.
    const isName = /^text$|title$|caption$/i.test(member) && /^\w+(\.\w+)+$/.test(value);
    const names = isName
      ? [value]
      : Array.from(value.matchAll(/(['"])([a-z]\w*(?:\.\w+)+)\1/gi), ([, , name]) => name!);
    for (const name of names)
      if (![texts, furtherTexts, captions].some((table) => typeof findSetting(table, name) === 'string'))
        missing.add(name);
  }
  expect([...missing]).toEqual([]);
});

test('the development back-end has a text for each subject that photos can have', () => {
  const subjects = Object.values(imageCapture.rules).flatMap(({ mandatory, optional }) =>
    [...mandatory, optional].map(({ subject }) => subject),
  );
  expect(Object.keys(captions.imageCapture.subjects)).toEqual(
    expect.arrayContaining(subjects.filter(Boolean)),
  );
});

test.each([
  ['C50', ['DEPOSIT_PERMISSION', 'SIGN_ON_SHIPPING_NOTE'], 'C55'],
  ['C50', ['DELIVERY_TO_PRIVATE_ADDRESS', 'DEPOSIT_PERMISSION'], 'S27'],
  ['C55', ['DELIVERY_TO_PRIVATE_ADDRESS'], 'S28'],
  ['S27', [], 'C50'],
  ['S28', ['DELIVERY_TO_PRIVATE_ADDRESS'], undefined],
  ['URG', ['SIGN_ON_SHIPPING_NOTE'], undefined],
])('a consignment with the status %s and the flags %j changes to %s', (value, flags, changed) => {
  const changeStatus = vi.fn();
  const item = { currentStatus: { value, hasFlag: (flag: string) => flags.includes(flag) } };
  const { rule } = core.groupage.changeData.jobStatus;
  new CodeBinder().createBinding(rule, { groupage: { changeStatus } }, { item }, [], false)();
  expect(changeStatus.mock.calls).toEqual(changed ? [[item, changed, null]] : []);
});

test.each([
  ['truck', 'SWAP_BODY', true],
  ['truck', 'TANK', false],
  ['trailer', 'TANK', true],
  ['trailer', 'SWAP_BODY', false],
  ['loadingUnit', 'TANK', false],
])('for the %s the list of loading units shows a %s: %s', (type, truckType, shown) => {
  const types: Record<string, string[]> = { LORRY: ['SWAP_BODY'], DRAWBAR: ['TANK'] };
  const registration = {
    vehicleSubType: () => 'LORRY',
    trailerSubType: () => 'DRAWBAR',
    getCompatibleLoadingUnits: (subType: string) => types[subType] ?? null,
  };
  const inputs = { self: { baseVm: { registration } }, loadingUnit: { truckType }, type };
  const filter = vehicleCheck.useLoadingUnitMasterDataList.filterLoadingUnitData;
  expect(evaluateExpression(filter, inputs)).toBe(shown);
});

test('the main menu starts a departure check of truck and trailer', () => {
  const [first] = defaultSettings.startup.mainpage.entries;
  const attributes = evaluateExpression(first.attr);
  expect(attributes.href).toBe('vehicleCheck');
  expect(JSON.parse(attributes['data-mox-params'])).toEqual({
    startView: 'vehicleData',
    type: 'vehicleCheck',
    trailer: 'yes',
    list: { truck: 'truck', trailer: 'trailer' },
  });
});

test('everything that the check catalogue names exists, and each code occurs once in its list', () => {
  const [{ status: lists }, { addInfos }] = catalogue;
  // The lorry has one code for its front and rear turn indicators. Damage reports come back with it.
  const shared = new Set(['LDFTI']);
  for (const list of ['truck', 'trailer', 'loadingUnit']) {
    const codes: string[] = [];
    for (const [keys, value] of leaves(lists[list])) {
      const [area, item, property, ...rest] = keys;
      if (area === 'resultStatus') continue;
      if (property === '.status') codes.push(value as string);
      if (property === '.addInfos') expect(addInfos, item).toHaveProperty([value as string]);
      if (rest[1] === 'rule') expect(imageCapture.rules, item).toHaveProperty([value as string]);
    }
    const repeated = codes.filter((code, index) => codes.indexOf(code) !== index && !shared.has(code));
    expect(repeated, list).toEqual([]);
  }
});

test('every pattern of the input rules is valid, and every data type is defined once', () => {
  for (const [keys, value] of leaves(inputRules)) {
    const isPattern = keys.at(-1) === 'match' || keys.at(-1) === 'pattern';
    if (isPattern) expect(() => new RegExp(value as string), String(value)).not.toThrow();
  }
  const names = inputRules.flatMap((definition: { type: string[] }) => definition.type);
  expect(new Set(names).size).toBe(names.length);
});

// @vitest-environment jsdom
import { observable } from 'knockout';
import { beforeEach, expect, test } from 'vitest';
import { Container } from '../../core/dependencyInjection';
import { Scanner } from '../../device/scanner';
import { clearPages, openPage } from '../testing/openPage';

beforeEach(clearPages);

const scanned = (data: string) => ({ type: 'code128', data });
const scan = (data: string) => Container.get(Scanner).onScanDone(scanned(data));
const settle = () => new Promise((resolve) => setTimeout(resolve));

test('a scan ends the step, unless a field has enabled the scanner for itself', async () => {
  const plate = observable('');
  const { vm, end } = openPage('');
  vm.addScannerEnableForWfSteps({ page: { resolveStep: 'scandone' } });
  vm.enableScanner({ setResult: plate });
  scan('AB-CD 123');
  vm.disableScanner();
  scan('4711');
  expect([plate(), vm.barcode(), await end]).toEqual([
    'AB-CD 123',
    '4711',
    { result: 'scandone', addInfo: scanned('4711') },
  ]);
});

test('scans reach the module that the driver sees', () => {
  const below = openPage('', { route: 'below' }).vm;
  below.addScannerEnableForWfSteps({ page: { setResult: 'found.below' } });
  const above = openPage('', { route: 'above' }).vm;
  scan('nobody');
  above.addScannerEnableForWfSteps({ page: { setResult: 'found.above' } });
  scan('1');
  above.module.destroy();
  scan('2');
  expect([below, above]).toMatchObject([{ found: { below: '2' } }, { found: { above: '1' } }]);
  below.removeAllScannerEnableForWfSteps();
  below.disableScanner();
  scan('nobody');
  expect(below.barcode()).toBe('2');
});

test('if the camera fails, the field that waited for its scan does not get a later one', async () => {
  const plate = observable('');
  const { vm } = openPage('');
  expect(vm.startCameraScanner({ setResult: plate })).toBe(true);
  await settle();
  scan('4711');
  expect([plate(), vm.barcode()]).toEqual(['', '4711']);
});

test('scans during work behind a page wait until the page is the current step again', async () => {
  const seen: string[] = [];
  const setResult = observable('');
  setResult.subscribe((text) => seen.push(text));
  let endWork = (_result: unknown) => {};
  const func = () =>
    new Promise((resolve) => {
      endWork = resolve;
    });
  const { vm } = openPage('', {
    behind: {
      steps: [{ id: 'work', type: 'functionStep', params: { func } }],
      flow: [
        { steps: 'page', results: 'work', followStep: 'work' },
        { steps: 'work', results: 'every', followStep: 'page' },
      ],
    },
  });
  const work = async (...scans: string[]) => {
    vm.step('work');
    await settle();
    scans.forEach(scan);
    expect(seen).toHaveLength(scans.length ? 0 : 1);
    endWork('done');
    await settle();
  };
  vm.addScannerEnableForWfSteps({ page: { setResult, viewQueue: true } });
  await work('1', '2');
  expect(seen).toEqual(['1']);
  await work();
  expect(seen).toEqual(['1', '2']);
});

test('a scan without parameters is sent to the element with the focus', () => {
  const { vm, find } = openPage('<input>');
  vm.enableScanner();
  const events: unknown[] = [];
  document.addEventListener('scandone', (event) => events.push((event as CustomEvent).detail), {
    once: true,
  });
  scan('1');
  find('input').focus();
  scan('2');
  expect(events).toEqual([scanned('2')]);
});

// @vitest-environment jsdom
import { observable, observableArray, tasks } from 'knockout';
import { beforeAll, expect, test } from 'vitest';
import { type as typeText } from '../../core/bindings/testing/testPage';
import { vehicleCheck as settings } from '../../settings/vehicleCheck';
import { makeCheck } from './testing/check';
import { makePhotos } from './testing/photos';
import { type Screen, showScreen, startScreens } from './testing/screen';

beforeAll(() => startScreens('en'));

const textOf = (element?: Element | null) => element?.textContent?.trim().replace(/\s+/g, ' ') ?? '';

/** A page whose rows are found by their text. */
function open(screen: Screen) {
  const shown = showScreen(screen);
  const { page } = shown;
  const rows = () => [...page.querySelectorAll<HTMLElement>('.mox-row')];
  const row = (text: string) => rows().find((row) => textOf(row) === text) as HTMLElement;
  const click = (element?: Element | null) => {
    (element as HTMLElement).click();
    tasks.runEarly();
  };
  return {
    ...shown,
    rows: () => rows().map(textOf),
    row,
    click,
    header: () => textOf(page.querySelector('header')),
  };
}

const LIST = 'masterData/templates/vehicleCheck/checkList';
const PARTS = 'masterData/templates/vehicleCheck/checkListParts';

test('the check list has the areas of every vehicle, and each leads to its items', () => {
  const check = makeCheck(
    ['truck', 'trailer'],
    [{ area: 'tyres', item: 'airPressure', position: 'frontLeft' }],
  );
  const page = open({ template: LIST, settings: 'vehicleCheck', members: { vehicleCheck: check } });
  expect(page.header()).toBe('Departure checklist');
  expect(page.rows().filter((text) => ['Motor vehic.', 'Trailer'].includes(text))).toHaveLength(2);
  expect(page.rows()).toHaveLength(2 + 14 + 6);
  const marks = [...page.page.querySelectorAll('.mox_icons_cancel_circle')].map((mark) =>
    textOf(mark.closest('.mox-row')),
  );
  expect(marks).toEqual(['Wheels, tyres, suspension']);

  page.click(page.row('Brakes').querySelector('.mox-row-text'));
  expect(check.calls).toEqual(['addAddInfos brakes', 'setVehicleType truck', 'setActiveEntry brakes']);
  page.click(page.row('Brakes').firstElementChild);
  expect(page.results).toEqual([
    ['vehicleCheckListParts', check.area('brakes')],
    ['description', check.area('brakes')],
  ]);
  page.click(page.row('Trailer'));
  expect(page.rows()).toHaveLength(2 + 14);
});

/**
 * Runs in the page: puts hostile texts into everything that the back-end and the driver can fill in, and shows all
 * pages.
 */
import { observable, observableArray, tasks } from 'knockout';
import { Container } from '../../src/core/dependencyInjection';
import { ErrorHandler } from '../../src/core/errorHandler';
import { MdSettings } from '../../src/masterData/mdSettings';
import { Vehicle } from '../../src/model/data/vehicle';
import { makeCheck } from '../../src/packages/vehicleCheck/testing/check';
import { makePhotos } from '../../src/packages/vehicleCheck/testing/photos';
import { type Screen, showScreen, startScreens } from '../../src/packages/vehicleCheck/testing/screen';
import { fieldsOf, itemsOf } from '../../src/viewmodel/check/checkTree';
import { readReportedDamage } from '../../src/viewmodel/vehicleCheck/damageReport';
import { plainTexts, shapedTexts } from './hostileTexts';

/**
 * Only the plain texts must be found word for word on the pages. The shaped ones are filled in as
 * well, but are not asked for.
 */
const texts = [...plainTexts, ...shapedTexts];
/**
 * Filled by the checks below, the replaced error handler and window.ran. showAll returns it, and
 * an empty list means success.
 */
const problems: string[] = [];

/** Returns a check list that contains each hostile text as the name and the code of an area, an item and a position. */
function makeCatalogue(): string {
  const truck: Record<string, unknown> = { resultStatus: { '.status': 'OK' } };
  const positions: Record<string, unknown> = {};
  // An assignment to a name such as __proto__ would change the prototype instead of adding a
  // member. defineProperty adds it in any case, enumerable so that JSON.stringify writes it, and
  // returns the object, which allows the nested call below.
  const define = (of: object, name: string, value: unknown) =>
    Object.defineProperty(of, name, { value, enumerable: true });
  texts.forEach((text, index) => {
    // In a check list, names that begin with a dot are fields, not areas or items.
    const name = text.replace(/^\.+/, '') || `${index}`;
    // For example, '..a' gets the name 'a' but keeps '..a' as its code, and a text of dots alone
    // is named by its index.
    define(positions, name, { '.codeElement': text });
    // The first item alone refers to the positions, because that group already holds one for every
    // text.
    const item = { '.status': text, '.flags': { remark: 'optional' }, '.addInfos': index ? [] : ['all'] };
    define(truck, name, define({ '.status': text, '.info': true }, name, item));
  });
  return JSON.stringify([{ status: { truck } }, { addInfos: { all: positions } }]);
}

const squeeze = (text: string) => text.replace(/\s+/g, ' ').trim();

function expectTexts(where: string, page: Element, expected = plainTexts): void {
  // textContent lacks what stands in input fields, so their values are added.
  const fields = [...page.querySelectorAll<HTMLInputElement>('input, textarea')];
  const shown = squeeze(`${page.textContent} ${fields.map(({ value }) => value).join(' ')}`);
  for (const text of expected) if (!shown.includes(squeeze(text))) problems.push(`${where} lacks ${text}`);
}

function show(name: string, screen: Screen, expected?: string[]): Element {
  const { page, viewmodel } = showScreen(screen);
  // Updates all bindings, because code in the texts must not run the second time either.
  viewmodel.settings.valueHasMutated();
  // Knockout may put updates off; this runs them now, before the page is read.
  tasks.runEarly();
  expectTexts(name, page, expected);
  return page;
}

/**
 * The order matters: the handlers must be in place before anything is shown, and the check list
 * before the check is made, because the areas below come from it.
 */
export async function showAll(): Promise<string[]> {
  Object.assign(window, { ran: () => problems.push('something ran') });
  await startScreens('en');
  Container.get(ErrorHandler).notifyError = (error) => void problems.push(`${error}`.slice(0, 500));
  Container.get(MdSettings).setTemporarySettings({ masterData: { statusVehicleCheck: makeCatalogue() } });

  const check = makeCheck();
  const vehicleCheck = check;
  for (const text of texts) {
    const image = { ImageId: text, SeriesId: text, DateTime: text, Content: text, ContentType: text };
    const reason = { Code: text, DamageStatus: 'ADDED' };
    const AddInfo = { ReasonCodeList: [reason], Remark: text, ImageList: [image] };
    const damage = { DateTime: text, Value: text, DamageStatus: text, AddInfo };
    // A damage that is not accepted would leave its text untested, so this counts as a problem.
    if (!check._defects.addMissing('truck', [readReportedDamage(damage)])) problems.push(`no damage ${text}`);
  }
  const settings = 'vehicleCheck';
  for (const list of ['checkList', 'checkResultList', 'checkDamageReportList'])
    show(list, {
      template: `masterData/templates/vehicleCheck/${list}`,
      settings,
      members: { vehicleCheck },
    });

  const [truck] = check.status[0].entries;
  const areas = (truck.entries as (typeof truck)[]).filter(({ name }) => name !== 'resultStatus');
  // Up to three texts may end up without an area. With 20 texts, 17 areas pass and 16 are
  // reported, since the loop would then test too little.
  if (areas.length < texts.length - 3) problems.push(`${areas.length} areas`);
  for (const area of areas) {
    const [item] = itemsOf(area);
    item.meta!.extended(true);
    check.activeData(area);
    check.parentData(item);
    // Finds the status that the check list gave to this item, by its text, because the remark is
    // requested for a status.
    const status = check
      .data()
      .vehicleTypeList()[0]
      .status()
      .find(({ value }) => value === fieldsOf(item)['.status']);
    if (status) check.getRemark(status, true);
    else problems.push(`no status at ${area.name}`);
    // If the name is not one of the plain texts, for example because it lost its leading dots,
    // nothing has to be found. The area is still shown, to see whether code runs or an error
    // occurs.
    const name = plainTexts.includes(area.name) ? [area.name] : [];
    const members = { vehicleCheck, savedActiveStatusFromResultView: observable(status ?? {}) };
    for (const template of [
      'masterData/templates/vehicleCheck/checkListParts',
      'modules/vehicleCheckDescription',
      'modules/vehicleCheckRemark',
      'modules/vehicleCheckRemarkResultLists',
    ])
      show(template, { template, settings, members }, name);
  }

  show('message', { template: 'modules/confirm', callParams: { title: texts[0], text: texts } });
  for (const text of texts) {
    const expected = plainTexts.includes(text) ? [text] : [];
    const viewParams = { resultViewTitle: text, resultViewText: text };
    show('result', { template: 'modules/resultView', viewParams }, expected);
    check.unregisteredVehicle(Object.assign(new Vehicle(), { vehicleNo: text, vehicleSubType: text }));
    check.signerName(text);
    const resultViewAddInfo = 'confirmRegisterVehicle';
    const template = 'modules/vehicleCheckConfirmView';
    show(
      template,
      { template, settings, viewParams: { resultViewAddInfo }, members: { vehicleCheck } },
      expected,
    );
  }

  // Nothing is expected yet: the saved plates are looked for only after each combobox has been
  // clicked.
  const plates = show(
    'plates',
    {
      template: 'modules/vehicleData',
      settings,
      members: {
        vehicleCheck,
        registration: { vehicleRegNo: observable(''), trailerRegNo: observable('') },
        savedVehicleRegNos: observableArray(texts),
        savedTrailerRegNos: observableArray(texts),
        removeVehicleRegNo: () => undefined,
        removeTrailerRegNo: () => undefined,
      },
    },
    [],
  );
  for (const field of plates.querySelectorAll<HTMLElement>('.mox-combobox-field')) field.click();
  tasks.runEarly();
  expectTexts('plates', plates);

  const image = makePhotos(2);
  for (const photo of image.data()[0].images()) Object.assign(photo, { subject: texts[0], rule: texts[0] });
  show('photos', { template: 'modules/imageCaptureList', members: { image } }, [texts[0]]);

  // Code in elements that cannot be loaded or drawn would run later.
  await new Promise((resolve) => setTimeout(resolve, 200));
  return problems;
}

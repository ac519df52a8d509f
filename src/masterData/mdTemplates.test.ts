/*
 * Checks that templates are read from the settings, that listeners get the names of changed
 * templates, and that the app's own templates stand in for unusable ones. Each test puts templates
 * in effect as temporary settings of the shared MdSettings. The later tests create their own
 * MdTemplates and revert the settings at the end.
 */
import { expect, test, vi } from 'vitest';
import { Container } from '../core/dependencyInjection';
import { MdSettings } from './mdSettings';
import { MdTemplates } from './mdTemplates';

test('templates follow the settings, and pages are notified if their templates change', async () => {
  const mdSettings = Container.get(MdSettings);
  const putInEffect = (templates: object) => mdSettings.setTemporarySettings({ masterData: { templates } });
  const mdTemplates = Container.get(MdTemplates);
  await mdTemplates.initialize();
  const changes: string[][] = [];
  mdTemplates.onTemplatesChanged.add((names) => changes.push(names));

  putInEffect({ check: { list: '<p>1</p>', empty: '', same: 'same' } });
  // Asking for a template matters here: 'check/unasked' is never requested, so its arrival below
  // is not announced.
  const names = ['check/list', 'check/empty', 'check/same', 'check/new', 'check'];
  expect(names.map((name) => mdTemplates.getTemplate(name))).toEqual(['<p>1</p>', '', 'same', null, null]);

  putInEffect({ check: { list: '<p>2</p>', same: 'same', new: '{}', unasked: 'x' } });
  // 'check/list' has new text, 'check/empty' goes from an empty text to missing, and 'check/new'
  // from missing to '{}'. 'check/same' is unchanged and left out.
  expect(changes).toEqual([['check/list', 'check/empty', 'check/new']]);
  expect(mdTemplates.getTemplate('check/list')).toBe('<p>2</p>');

  const read = vi.spyOn(mdSettings, 'getUsable').mockImplementation(() => {
    throw new Error('damaged');
  });
  vi.spyOn(console, 'error').mockImplementation(() => undefined);
  putInEffect({});
  // The failing read has to last until `putInEffect` returns, because the settings are read again
  // during that call. Afterwards each requested name is announced, even 'check/same'.
  read.mockRestore();
  expect(changes[1]).toEqual(['check/list', 'check/empty', 'check/same', 'check/new', 'check']);
  expect(mdTemplates.getTemplate('check/same')).toBeNull();
});

test.each([null, 7, { text: '' }])("the app's own template replaces a faulty one: %j", (checkList) => {
  const mdSettings = Container.get(MdSettings);
  mdSettings.setTemporarySettings({ masterData: { templates: { vehicleCheck: { checkList } } } });
  expect(new MdTemplates().getTemplate('vehicleCheck/checkList')).toContain('mox-check');
  mdSettings.revertTemporarySettings();
});

test("a template that cannot be shown is replaced by the app's own until there is another one", async () => {
  const mdSettings = Container.get(MdSettings);
  const names = ['vehicleCheck/checkList', 'vehicleCheck/checkResultList', 'vehicleCheck/own'];
  const putInEffect = (checkList: string) =>
    mdSettings.setTemporarySettings({
      masterData: { templates: { vehicleCheck: { checkList, own: 'own' } } },
    });
  putInEffect('<p data-bind="text: (">');
  const mdTemplates = new MdTemplates();
  await mdTemplates.initialize();
  // The first call replaces the template with the broken binding; the second finds nothing left to
  // replace.
  expect([mdTemplates.replaceFaulty(names), mdTemplates.replaceFaulty(names)]).toEqual([true, false]);
  expect(mdTemplates.getTemplate(names[0])).toContain('mox-check');
  expect(mdTemplates.getTemplate(names[2])).toBe('own');
  putInEffect('<p></p>');
  expect(mdTemplates.getTemplate(names[0])).toBe('<p></p>');
  mdSettings.revertTemporarySettings();
});

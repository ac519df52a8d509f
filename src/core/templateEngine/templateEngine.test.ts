// @vitest-environment jsdom
import { applyBindings, bindingProvider, contextFor, observable } from 'knockout';
import { expect, test, vi } from 'vitest';
import { Container } from '../dependencyInjection';
import { ErrorHandler } from '../errorHandler';
import { templates } from '../testing/testTemplates';
import { registerTsxTemplate } from '../userPackage';
import type { Attributes, TemplateNode } from './template';
import { TemplateEngine, type TemplateFactory } from './templateEngine';

const engine = Container.get(TemplateEngine);

/** Renders a template and binds it to a view model. */
function show(template: TemplateNode | TemplateFactory, viewmodel: object = {}): HTMLElement {
  const element = engine.render(template, 'shown');
  document.body.replaceChildren(element);
  applyBindings(viewmodel, element);
  return element;
}

/** Returns the values of an element's bindings. */
function getBindings(element: Element): Attributes {
  // biome-ignore lint/suspicious/noExplicitAny: the library's types leave this method out
  return (bindingProvider.instance as any).getBindings(element, contextFor(element));
}

test('templates of the settings are trees or markup, and take precedence over those of the package', () => {
  const factory = vi.fn((create: TemplateEngine['createJSON']) => create('table', { id: 'x' }, 'a "b"'));
  registerTsxTemplate('templates/both', { default: factory });
  const built = engine.getTemplate('both');
  expect(built).toMatchObject({
    content: {
      type: 'mox-html',
      attributes: { type: 'table', attributes: { id: 'x' } },
      slots: { default: [{ type: 'mox-text', attributes: { text: '"a \\"b\\""' } }] },
    },
  });
  expect(engine.getTemplate('both')).toBe(built);

  const tree = ' \n{"type": "mox-hr"}';
  for (const [stored, template] of [
    [tree, { type: 'json', content: { type: 'mox-hr' } }],
    ['{ no tree', { type: 'html', content: '{ no tree' }],
    ['', { type: 'html', content: '' }],
  ] as const) {
    templates.set('both', stored);
    expect(engine.getTemplate('both')).toEqual(template);
  }
  expect(engine.getTemplate('none')).toBeUndefined();
});

test('a package template that fails is reported and tried again', () => {
  const notifyError = vi.spyOn(Container.get(ErrorHandler), 'notifyError').mockReturnValue();
  const factory = vi.fn(() => ({ type: 'mox-hr' }));
  factory.mockImplementationOnce(() => {
    throw new Error('not yet');
  });
  registerTsxTemplate('templates/late', { default: factory });
  expect(engine.getTemplate('late')).toBeUndefined();
  expect(notifyError).toHaveBeenCalledWith(new Error('not yet'));
  expect(engine.getTemplate('late')).toEqual({ type: 'json', content: { type: 'mox-hr' } });
});

test('children in templates written as code get into their slots', () => {
  const page = show((create) =>
    create(
      'mox-page',
      { allowNext: '' },
      create('mox-slot', { slot: 'footer-navbar' }, create('mox-footer-button', { icon: "'ok'" })),
      [1, 2].map((size) => create('mox-hr', { size, valign: 'middle' })),
      null,
    ),
  );
  expect(getBindings(page)).toEqual({ allowNext: undefined });
  const stamps = [...page.querySelectorAll('[data-mox-template-component]')];
  expect(stamps.map((element) => element.getAttribute('data-mox-template-component'))).toEqual([
    'slots/default/0',
    'slots/default/1',
    'slots/footer-navbar/0',
  ]);
});

/** Replaces the function of the view model that returns a key-value pair. Returns its arguments. */
const getKeyValuePairObservable = (...values: unknown[]) => values;
const pair = { keyValuePairTarget: 'T', keyValuePairKey: 'a "K"' };

test.each<[type: string, attributes: Attributes, bindings: Attributes]>([
  [
    'mox-text',
    { text: "'a'", class: "'b'", 'data-bind': { i18n: "'c'", title: "'d'" } },
    { i18n: 'a', class: 'b', title: 'd' },
  ],
  ['mox-button', { click: '$root.next' }, { click: undefined, enable: true }],
  ['mox-input', { placeholder: "name ? 'a' : 'b'", value: 'name' }, { i18n: '[placeholder]a' }],
  ['mox-input', { placeholder: 'undefined', value: 'name' }, { i18n: '[placeholder]' }],
  [
    'mox-input',
    { dataDefinition: 'plate', value: 'name' },
    { checkedTextInput: { dataDefinition: 'plate', validate: true, data: 'Ann' } },
  ],
  ['mox-textarea', { value: 'name' }, { value: 'Ann' }],
  [
    'mox-textarea',
    { value: 'name', dataDefinition: 'plate' },
    { checkedTextInput: { dataDefinition: 'plate', validate: true, data: 'Ann' } },
  ],
  [
    'mox-combobox',
    { value: 'name', 'data-bind': { checkedTextInput: { optional: 'true' } } },
    {
      combobox: {
        placeholder: '',
        inputType: 'text',
        enable: true,
        checkedTextInput: { optional: true, data: 'Ann' },
      },
    },
  ],
  ['mox-kvp-text', pair, { i18n: ['T', 'a "K"', 'text', {}] }],
  [
    'mox-kvp-text',
    { ...pair, keyValuePairType: 'date', initialValue: 'name' },
    { i18n: ['T', 'a "K"', 'date', { transformer: 'date', format: 'DD.MM.YYYY', initialValue: 'Ann' }] },
  ],
  [
    'mox-kvp-input',
    { ...pair, keyValuePairType: 'duration' },
    { checkedTextInput: { data: ['T', 'a "K"', 'duration', { transformer: 'duration', format: 'hh:mm' }] } },
  ],
  ['mox-kvp-select', { ...pair, keyValuePairType: 'decimal' }, { value: ['T', 'a "K"', 'decimal'] }],
  ['mox-kvp-combobox', pair, { combobox: { value: ['T', 'a "K"', 'text', {}] } }],
  ['mox-kvp-checkbox', pair, { component: { params: { value: ['T', 'a "K"', 'boolean'] } } }],
])('%s with %j has the right bindings', (type, attributes, bindings) => {
  const element = engine.render({ type, attributes }, 'x');
  const context = contextFor(show({ type: 'mox-html' }, { name: 'Ann', getKeyValuePairObservable }));
  // biome-ignore lint/suspicious/noExplicitAny: the library's types leave this method out
  expect((bindingProvider.instance as any).getBindings(element, context)).toMatchObject(bindings);
});

test('a button runs the actions that its template lists', () => {
  const executeViewActions = vi.fn();
  // Old web views end a line of code at \u2028.
  const click = [{ type: 'kvpSetText', attributes: { content: 'a\u2028b' } }];
  show({ type: 'mox-button', attributes: { click } }, { executeViewActions }).click();
  expect(executeViewActions).toHaveBeenCalledWith(click);
  expect(document.body.innerHTML).not.toContain('\u2028');
});

test('check boxes and options can only be changed while they are enabled', () => {
  const viewmodel = { ticked: observable(false), chosen: observable('a'), enabled: observable(true) };
  const option = (content: string) => ({
    type: 'mox-option',
    attributes: { value: 'chosen', content: `'${content}'`, enable: 'enabled' },
  });
  const box = { type: 'mox-checkbox', attributes: { value: 'ticked', enable: 'enabled' } };
  const page = show({ type: 'mox-html', slots: { default: [box, option('a'), option('b')] } }, viewmodel);
  const icons = () =>
    [...page.querySelectorAll('i')].map(({ className }) => /mox_icons_(\w+)/.exec(className)?.[1]);
  const tap = (index: number) => page.querySelectorAll('span')[index].click();

  expect(icons()).toEqual(['not_marked', 'marked', 'not_marked']);
  expect(page.querySelectorAll('i.mox-blue')).toHaveLength(3);
  tap(0);
  tap(2);
  expect([viewmodel.ticked(), viewmodel.chosen()]).toEqual([true, 'b']);
  expect(icons()).toEqual(['marked_invers', 'not_marked', 'marked']);
  viewmodel.enabled(false);
  tap(0);
  tap(1);
  expect(icons()).toEqual(['marked_invers', 'not_marked', 'marked']);
});

test('an option is shown as chosen even if its number is stored instead of its text', () => {
  const chosen = observable<unknown>(12.5);
  const option = (content: string) => ({ type: 'mox-option', attributes: { value: 'chosen', content } });
  const page = show(
    { type: 'mox-html', slots: { default: ["'12'", "'12,5'", "''"].map(option) } },
    { chosen },
  );
  const marks = () => [...page.querySelectorAll('i')].map((icon) => icon.matches('.mox_icons_marked'));
  expect(marks()).toEqual([false, true, false]);
  chosen(undefined);
  expect(marks()).toEqual([false, false, false]);
});

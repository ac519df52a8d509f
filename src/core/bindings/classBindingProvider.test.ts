// @vitest-environment jsdom
import { observable } from 'knockout';
import { afterEach, expect, test, vi } from 'vitest';
import { showPage, update } from './testing/testPage';

const errors = vi.spyOn(console, 'error').mockImplementation(() => undefined);
afterEach(() => errors.mockClear());

const footer = { enable: '', click: '$root.next', icon: "'mox_icons_ok'" };

function showButton(classes: string, settings: object, attributes = '') {
  const pressed: unknown[] = [];
  const members = {
    settings: observable(settings),
    label: 'from the page',
    next(this: unknown, data: unknown) {
      pressed.push(this, data);
    },
  };
  const shown = showPage(`<a data-bind-class="${classes}" ${attributes}></a>`, members);
  return { ...shown, pressed, button: shown.find('a') };
}

test('the settings decide what a button does', () => {
  const { button, pressed, viewmodel } = showButton(
    'enable: footerBtn1.enable, footerBtn1.click, css: footerBtn1.icon',
    { footerBtn1: footer },
  );
  expect(button.hasAttribute('disabled')).toBe(false);
  expect(button.className).toBe('mox_icons_ok');
  button.click();
  expect(pressed).toEqual([viewmodel, viewmodel]);
});

test('an entry holds a whole set of bindings; empty texts leave theirs out', () => {
  const { button } = showButton('footerBtn1', {
    footerBtn1: { visible: '', enable: 'false', text: 'label' },
  });
  expect(button.outerHTML).toContain('disabled="true"');
  expect(button.style.display).toBe('');
  expect(button.textContent).toBe('from the page');
});

test('bindings whose names and texts join to the same text are kept apart', () => {
  const settings = observable({ first: { 'attr.a': '12' }, second: { 'attr.a1': '2' } });
  const { page } = showPage('<i data-bind-class="first"></i><b data-bind-class="second"></b>', { settings });
  expect(page.querySelector('i')?.getAttribute('a')).toBe('12');
  expect(page.querySelector('b')?.getAttribute('a1')).toBe('2');
});

test('a page follows changed settings', () => {
  const { button, viewmodel } = showButton('text: caption', { caption: "'old'" });
  viewmodel.settings({ caption: "'new'" });
  update();
  expect(button.textContent).toBe('new');
});

test.each([
  ['a class wins over the page', 'text: caption', { caption: "'class'" }, 'class'],
  ['without classes the page counts', '', {}, 'page'],
  ['a conditional expression may hold colons', "text: caption ? '1 + 1' : ''", { caption: 1 }, '2'],
  ['settings win over the view model', 'text: label', { label: "'settings'" }, 'settings'],
  ['the element has a name', "text: '$element.tagName'", {}, 'A'],
])('%s', (_, classes, settings, expected) => {
  const { button } = showButton(classes, settings, `data-bind="text: 'page'"`);
  expect(button.textContent).toBe(expected);
});

test('a failing class is reported and leaves the others alone', () => {
  const { button } = showButton('enable: missing.enable, text: caption', { caption: 'label' });
  expect(button.textContent).toBe('from the page');
  expect(errors.mock.calls[0][0].message).toMatch(
    /^Unable to execute class bindings\.\nBindings value: missing\.enable\nMessage: .*missing/,
  );
});

test('wrong classes stop the page with an error that shows them', () => {
  expect(() => showButton('caption', { caption: 'label' })).toThrow(
    'Unable to use class bindings.\nBindings value: caption',
  );
  expect(() => showButton('text: caption', { caption: 'a b' })).toThrow(
    'Unable to parse class bindings.\nClass bindings value: text: a b\nRaw class bindings value: text: caption\nMessage: ',
  );
});

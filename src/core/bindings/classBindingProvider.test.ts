// @vitest-environment jsdom
import { observable } from 'knockout';
import { afterEach, expect, test, vi } from 'vitest';
import { showPage, update } from './testing/testPage';

/**
 * Silences the console and records the reports. The record is shared by the tests, and mockClear
 * empties it after each one while the silent replacement stays.
 */
const errors = vi.spyOn(console, 'error').mockImplementation(() => undefined);
afterEach(() => errors.mockClear());

/**
 * The texts are expressions, so a plain string such as the icon needs quotes of its own inside the
 * text.
 */
const footer = { enable: '', click: '$root.next', icon: "'mox_icons_ok'" };

function showButton(classes: string, settings: object, attributes = '') {
  const pressed: unknown[] = [];
  const members = {
    settings: observable(settings),
    label: 'from the page',
    // Adds two entries for each call, `this` and the first argument, so a length of 2 means one
    // call.
    next(this: unknown, data: unknown) {
      pressed.push(this, data);
    },
  };
  const shown = showPage(`<a data-bind-class="${classes}" ${attributes}></a>`, members);
  return { ...shown, pressed, button: shown.find('a') };
}

test('the settings decide what a button does', () => {
  // `footerBtn1.click` stands without a binding name and acts as `click`, the last part of its
  // path. The empty text of `enable` leaves the button enabled.
  const { button, pressed, viewmodel } = showButton(
    'enable: footerBtn1.enable, footerBtn1.click, css: footerBtn1.icon',
    { footerBtn1: footer },
  );
  expect(button.hasAttribute('disabled')).toBe(false);
  expect(button.className).toBe('mox_icons_ok');
  button.click();
  expect(pressed).toEqual([viewmodel, viewmodel]);
});

test('an entry of the settings can contain several bindings, and those with an empty text are left out', () => {
  const { button } = showButton('footerBtn1', {
    footerBtn1: { visible: '', enable: 'false', text: 'label' },
  });
  expect(button.outerHTML).toContain('disabled="true"');
  expect(button.style.display).toBe('');
  expect(button.textContent).toBe('from the page');
});

// Applied with an empty value, bindings such as `if` or `text` would remove the content, so the
// surviving A shows that the binding is left out.
test.each(['if', 'with', 'foreach', 'text', 'i18n', 'component', 'template', 'submit', 'allowNext'])(
  'an element whose settings have no text for "%s" is the same as without this binding',
  (name) => {
    const { page, stepData } = showPage(`<form data-bind-class="${name}: text"><b>A</b></form>`, {
      settings: observable({ text: '' }),
    });
    expect([page.innerHTML.includes('<b>A</b>'), stepData.allowNext()]).toEqual([true, true]);
  },
);

test('bindings whose names and texts join to the same text are kept apart', () => {
  // 'attr.a' with '12' and 'attr.a1' with '2' both join to 'attr.a12'. A lookup by the joined text
  // alone would give the second element the binding of the first.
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

test('a page follows settings that were empty when it opened, and they have no effect before', () => {
  const classes =
    'css: style, attr: attr, visible: visible, enable: enable, click: click, stepClick: stepClick';
  const { button, viewmodel, pressed, results } = showButton(classes, { style: '', click: '' });
  button.click();
  expect([button.className, button.style.display, button.hasAttribute('disabled')]).toEqual(['', '', false]);
  expect([pressed, results]).toEqual([[], []]);
  viewmodel.settings({ style: "'mox-tiles'", visible: 'false', enable: 'false', click: 'next' });
  update();
  button.click();
  expect([button.className, button.style.display, button.hasAttribute('disabled')]).toEqual([
    'mox-tiles',
    'none',
    true,
  ]);
  // An anchor has no disabled state of its own in the DOM, so the click still reaches `next` once.
  // `stepClick` is still without a setting and adds no result.
  expect([pressed.length, results]).toEqual([2, []]);
});

test.each(['hidden', 'disable', 'html', 'event.click'])(
  '"%s" also follows settings that were empty',
  (name) => {
    const { button, viewmodel, pressed } = showButton(`${name}: text`, { text: '' });
    // Evaluating this text calls `next`, so an entry in `pressed` shows that the binding came into
    // effect. The number of entries is left open.
    viewmodel.settings({ text: 'next()' });
    update();
    button.click();
    expect(pressed).not.toEqual([]);
  },
);

// A class value is evaluated against the settings first, and the text it gives is then evaluated
// as the binding's expression. With caption 1, the conditional gives '1 + 1', which becomes 2. In
// the last row the quotes make the text itself the result of the first step.
test.each([
  ['a class overrides the binding of the page', 'text: caption', { caption: "'class'" }, 'class'],
  ['without classes, the binding of the page applies', '', {}, 'page'],
  ['a conditional expression can contain colons', "text: caption ? '1 + 1' : ''", { caption: 1 }, '2'],
  ['settings take precedence over the view model', 'text: label', { label: "'settings'" }, 'settings'],
  ['an expression can use $element', "text: '$element.tagName'", {}, 'A'],
])('%s', (_, classes, settings, expected) => {
  const { button } = showButton(classes, settings, `data-bind="text: 'page'"`);
  expect(button.textContent).toBe(expected);
});

test('a failing class is reported and does not affect the others', () => {
  const { button } = showButton('enable: missing.enable, text: caption', { caption: 'label' });
  expect(button.textContent).toBe('from the page');
  expect(errors.mock.calls[0][0].message).toMatch(
    /^Unable to execute class bindings\.\nBindings value: missing\.enable\nMessage: .*missing/,
  );
});

/**
 * The faults arise at different moments: while parsing, while looking up a name and while running.
 * The last one throws a plain string, which has no `message`.
 */
const faults = {
  'a typing error': "'label' 'label'",
  'an unknown name': 'labl',
  'a failing call': "(function () { throw 'no label'; })()",
};

test.each(Object.entries(faults))('%s only affects its own binding, and is reported once', (_, fault) => {
  const sound = { text: 'label', visible: 'true', enable: 'true', attr: "{ title: 'label' }" };
  const classes = 'text: text, visible: visible, enable: enable, attr: attr';
  const look = ({ textContent, style, title }: HTMLElement, button: Element) => [
    textContent,
    style.display,
    button.hasAttribute('disabled'),
    title,
  ];
  for (const name of Object.keys(sound)) {
    const { button, viewmodel } = showButton(classes, { ...sound, [name]: fault });
    const expected = ['from the page', '', false, 'label'];
    if (name === 'text') expected[0] = '';
    if (name === 'attr') expected[3] = '';
    expect(look(button, button), name).toEqual(expected);
    // splice empties the record while reading it, so the check after the loop sees only reports
    // made by later settings.
    expect(errors.mock.calls.splice(0).map(([{ message }]) => message)).toEqual([
      expect.stringContaining(`Class bindings value: ${name}: ${fault}\nMessage: `),
    ]);

    // The element follows the settings, and the same fault is not reported again.
    for (const settings of [sound, { ...sound, [name]: fault }, { ...sound, [name]: '' }, sound]) {
      viewmodel.settings(settings);
      update();
      if (settings === sound) expect(look(button, button)).toEqual(['from the page', '', false, 'label']);
    }
    expect(errors).not.toHaveBeenCalled();
  }
});

test('a page whose settings contain no text keeps its own one when they change', () => {
  const { button, viewmodel } = showButton(
    'text: text, attr: attr',
    { text: '' },
    `data-bind="text: 'page'"`,
  );
  // The settings object is new but both texts are still empty. If the class binding took over
  // `text` now, it would replace 'page'.
  viewmodel.settings({ text: '', attr: '' });
  update();
  expect(button.textContent).toBe('page');
});

test('an unusable value, or a text instead of a set of bindings, is reported and does not affect the page', () => {
  const { button } = showButton('attr: attr, caption, text: text', {
    attr: "'title'",
    caption: 'label',
    text: 'label',
  });
  expect(button.textContent).toBe('from the page');
  // `caption` is reported before `attr`, though it comes later in the classes, because it fails
  // when the bindings are collected and `attr` only when it is updated.
  expect(errors.mock.calls.map(([{ message }]) => message)).toEqual([
    expect.stringContaining('Unable to use class bindings.\nBindings value: caption'),
    expect.stringMatching(/^Unable to process binding update "attr: /),
  ]);
});

test.each([
  ['data-bind-class="value: first, hasFocus: second"'],
  ['data-bind="hasFocus: isFocused" data-bind-class="value: first"'],
])('an input writes into plain members: %s', (attributes) => {
  // The settings give the names of plain members, which the bindings can change only through
  // property writers. In the second row these come from two attributes, and neither set may
  // displace the other.
  const members = {
    settings: observable({ first: 'typed', second: 'isFocused' }),
    typed: '',
    isFocused: false,
  };
  const { viewmodel, find } = showPage(`<input ${attributes}>`, members);
  const input = find<HTMLInputElement>('input');
  input.focus();
  input.value = 'AB 1';
  input.dispatchEvent(new Event('change'));
  expect(viewmodel).toMatchObject({ typed: 'AB 1', isFocused: true });
});
